/*
 * Checks that a drawing that can't be finished holds up neither other drawings nor later requests
 * for itself. The harmful one refers to a pipe that nobody writes to. It's asked for in a second
 * thread while this one asks for a sound drawing, and afterwards both are asked for again at
 * another size.
 */
#include "ui/media/ShownFile.h"

#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>

#include <future>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

class HarmfulFilesSlow : public QObject {
    Q_OBJECT

private slots:
    /// One that waits for ever for another file.
    void aDrawingHoldsNobodyUp()
    {
        const QTemporaryDir folder;
        const auto write = [&](const QString &name, const QByteArray &content) {
            QFile file(folder.filePath(name));
            if (!file.open(QFile::WriteOnly) || file.write("<svg xmlns='http://www.w3.org/2000/svg' width='30' height='60'>" + content + "</svg>") < 0)
                qFatal("no test drawing");
            return file.fileName();
        };
        // Opening a pipe to read waits until somebody opens it to write, which nobody does here.
        QCOMPARE(mkfifo(QFile::encodeName(folder.filePath(u"pipe.png"_s)).constData(), 0600), 0);
        const QString harmful = write(u"harmful.svg"_s, "<image width='9' height='9' href='pipe.png'/>"), sound = write(u"sound.svg"_s, "");

        const auto waiting = std::async(std::launch::async, [&] { return ShownFile::picture(harmful, {100, 100}); });
        // 30 by 60 is fitted into the square with its proportions kept, so the height becomes 100
        // and the width 50.
        QCOMPARE(ShownFile::picture(sound, {100, 100}).size(), QSize(50, 100));
        // Looks without waiting: the harmful one must still be busy, or the sound one wouldn't
        // have been drawn beside it.
        QVERIFY(waiting.wait_for(std::chrono::seconds(0)) == std::future_status::timeout);
        QVERIFY(waiting.wait_for(std::chrono::seconds(60)) == std::future_status::ready);
        QElapsedTimer timer;
        timer.start();
        // Another size, so it's the file that is remembered as failed and not just the one
        // picture.
        QVERIFY(ShownFile::picture(harmful, {200, 200}).isNull()); // once is enough
        QCOMPARE(ShownFile::picture(sound, {200, 200}).size(), QSize(100, 200));
        QVERIFY(timer.elapsed() < 9000); // it would be ended after ten seconds
    }
};

QTEST_GUILESS_MAIN(HarmfulFilesSlow)
#include "HarmfulFilesSlow.moc"
