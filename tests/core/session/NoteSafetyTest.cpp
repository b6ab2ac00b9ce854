/*
 * Runs NoteUnderFire again and again with successive seeds until the time is up, or just once when
 * VANTU_SEED is set, and fails with seed and history as soon as a run reports something lost.
 */
#include "tests/core/session/NoteUnderFire.h"

#include <QElapsedTimer>
#include <QLoggingCategory>
#include <QTest>

/// VANTU_SEED repeats one run, VANTU_SECONDS makes the test longer.
class NoteSafetyTest : public QObject {
    Q_OBJECT

private slots:
    void losesNoWord()
    {
        const bool isOne = qEnvironmentVariableIsSet("VANTU_SEED");
        const qint64 duration = 1000 * std::max(1, qEnvironmentVariableIntValue("VANTU_SECONDS"));
        quint64 seed = isOne ? qEnvironmentVariable("VANTU_SEED").toULongLong() : std::random_device()();
        QLoggingCategory::setFilterRules(u"default.warning=false"_s); // failed saves are part of it
        QElapsedTimer timer;
        timer.start();
        int runs = 0;
        do {
            // The first run takes the seed as it is and later ones count up from it, so the seed
            // in a failure message repeats that very run.
            NoteUnderFire note(++runs == 1 ? seed : ++seed);
            const QString lost = note.run(60);
            if (!lost.isEmpty())
                QFAIL(qPrintable(u"VANTU_SEED=%1: %2\n%3"_s.arg(seed).arg(lost, note.history())));
        } while (!isOne && timer.elapsed() < duration);
        qInfo("%d runs, the last with VANTU_SEED=%llu", runs, seed);
    }
};

QTEST_GUILESS_MAIN(NoteSafetyTest)
#include "NoteSafetyTest.moc"
