#include "core/session/FileWork.h"

#include <QtTest>

class FileWorkTest : public QObject {
    Q_OBJECT

private slots:
    /// A note is closed while somebody waits for its file who has borrowed it himself.
    void whoWaitsGivesBackWhatHeHasBorrowed()
    {
        int turns = 0;
        auto work = std::make_unique<FileWork>();
        for (int i = 0; i < 3; ++i)
            work->after([&turns, loan = work->lend()] { ++turns; });
        work.reset();
        QCOMPARE(turns, 0);
    }
};

QTEST_GUILESS_MAIN(FileWorkTest)
#include "FileWorkTest.moc"
