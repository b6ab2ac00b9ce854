#include "tests/core/workspace/NoteUnderFire.h"

#include <QElapsedTimer>
#include <QLoggingCategory>
#include <QTest>

/// VANTU_SEED repeats one run, VANTU_RUNS asks for more of them; more than five minutes need a higher QTEST_FUNCTION_TIMEOUT.
class NoteSafetyTest : public QObject {
    Q_OBJECT

private slots:
    void losesNoWord()
    {
        const bool isOne = qEnvironmentVariableIsSet("VANTU_SEED");
        const int wanted = qEnvironmentVariableIntValue("VANTU_RUNS");
        quint64 seed = isOne ? qEnvironmentVariable("VANTU_SEED").toULongLong() : std::random_device()();
        QLoggingCategory::setFilterRules(u"default.warning=false"_s); // failed saves are part of it
        QElapsedTimer timer;
        timer.start();
        int runs = 0;
        do {
            NoteUnderFire note(++runs == 1 ? seed : ++seed);
            const QString lost = note.run(60);
            if (!lost.isEmpty())
                QFAIL(qPrintable(u"VANTU_SEED=%1: %2\n%3"_s.arg(seed).arg(lost, note.history())));
        } while (!isOne && (wanted > 0 ? runs < wanted : timer.elapsed() < 1000));
        qInfo("%d runs, the last with VANTU_SEED=%llu", runs, seed);
    }
};

QTEST_GUILESS_MAIN(NoteSafetyTest)
#include "NoteSafetyTest.moc"
