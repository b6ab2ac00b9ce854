/*
 * Checks the order of work on a SerialQueue, its delayed work, its answers on the main thread and
 * its end. The tests first block the queue with a semaphore, so that everything is lined up before
 * any of it runs. The end of the application is tried in a second process, which main() turns into
 * quitWithWorkToDo() when given --quit.
 */
#include "base/SerialQueue.h"

#include <QProcess>
#include <QSemaphore>
#include <QTest>
#include <QThread>

using namespace std::chrono_literals;

class SerialQueueTest : public QObject {
    Q_OBJECT

private slots:
    void worksInOrderAndHoldsDelayedWorkBack()
    {
        // Outlives the queue, whose work writes to it by reference.
        QString log;
        {
            SerialQueue queue("test");
            QSemaphore go;
            queue.async([&] { go.acquire(); });
            queue.after(1h, [&] { log += 'x'; });
            SerialQueue::Work cancelled = queue.after(1ms, [&] { log += 'c'; });
            for (const char letter : {'1', '2', '3'})
                queue.async([&log, letter] { log += letter; });
            // The queue is still blocked, so this work can't have started even if its millisecond
            // is over.
            cancelled.cancel();
            go.release();
            // Runs behind the three letters and reads the log on the queue, so nothing writes to
            // it meanwhile.
            QCOMPARE(queue.sync([&] { return log; }), "123");
            queue.after(2ms, [&] { log += 'd'; }); // due later than what was cancelled
            QTRY_COMPARE(queue.sync([&] { return log; }), "123d");
            queue.async([&] {
                QThread::msleep(20);
                queue.sync([&] { log += '4'; }); // from its own work: no deadlock
            });
        } // joins: what is due is done, what is delayed is dropped
        QCOMPARE(log, "123d4");
    }

    void answersOnTheMainThreadWhileTheOwnerLives()
    {
        SerialQueue queue("test");
        QObject lives;
        auto *dies = new QObject;
        QList<int> answers;
        const auto answer = [&](int value) {
            QCOMPARE(QThread::currentThread(), thread());
            answers.append(value);
        };
        QSemaphore go;
        queue.async([&] { go.acquire(); });
        queue.async([] { return 1; }, dies, answer);
        queue.async([] { return 2; }, &lives, answer);
        queue.async([] {}, &lives, [&] { answers.append(3); });
        queue.async([] { return 4; }, dies, answer);
        go.release();
        // Blocks without running the event loop: all work is done, but no answer can have been
        // delivered yet.
        queue.wait();
        QVERIFY(answers.isEmpty());
        delete dies; // after the work, before its answer
        // Answers 1 and 4 are dropped with their owner, the others keep their order.
        QTRY_COMPARE(answers, (QList{2, 3}));
    }
    void endsBeforeTheApplicationObject()
    {
        // A second process, since an application object goes only once.
        QProcess process;
        process.start(QCoreApplication::applicationFilePath(), {"--quit"});
        QVERIFY(process.waitForFinished(-1));
        QCOMPARE(process.exitStatus(), QProcess::NormalExit);
        QCOMPARE(process.readAllStandardOutput(), "work, more work, late sync");
    }
};

static void quitWithWorkToDo(int argc, char **argv)
{
    // Static, so that it outlives the application object and the lambdas can use it without a
    // capture.
    static SerialQueue queue("static");
    {
        QCoreApplication application(argc, argv);
        queue.async([] {
            QThread::msleep(50);
            fputs("work, ", stdout);
            queue.async([] { fputs("more work, ", stdout); }, QCoreApplication::instance(), [] { fputs("never", stdout); });
        });
    }
    // Work handed in after the application's end is dropped, while sync() below still runs its
    // work.
    queue.async([] { fputs("never", stdout); });
    queue.sync([] { fputs("late sync", stdout); });
}

int main(int argc, char **argv)
{
    if (argc > 1 && qstrcmp(argv[1], "--quit") == 0) {
        quitWithWorkToDo(argc, argv);
        return 0;
    }
    QCoreApplication application(argc, argv);
    SerialQueueTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "SerialQueueTest.moc"
