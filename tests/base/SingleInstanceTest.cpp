/*
 * Checks that of several processes of one program a single one stays, and that it hears of the
 * others' starts. The test program plays both parts: with --start as its first argument, main()
 * claims the place and either exits with 0 or prints "first" and stays in its event loop;
 * otherwise it runs the tests. These claim in their own process or start rivals, and learn the
 * outcome from signals, exit codes and that printed line. An instance in the test's own process
 * answers while the event loop runs, as it does inside QTRY_COMPARE.
 */
#include "base/SingleInstance.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QDir>
#include <QLocalSocket>
#include <QProcess>
#include <QSignalSpy>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include <algorithm>
#include <memory>
#include <vector>

using namespace std::chrono_literals;

/// Real processes: the program starts itself with arguments, and stays when it was the first.
class SingleInstanceTest : public QObject {
    Q_OBJECT

    static std::unique_ptr<QProcess> start(const QStringList &arguments)
    {
        auto process = std::make_unique<QProcess>();
        process->setWorkingDirectory(QDir::rootPath());
        process->start(QCoreApplication::applicationFilePath(), QStringList("--start") + arguments);
        return process;
    }

private slots:
    void aSecondStartHandsOverItsArguments()
    {
        SingleInstance first;
        QVERIFY(first.claim({}));
        QSignalSpy starts(&first, &SingleInstance::startedAgain);
        // Signs beyond ASCII show that the encoding survives, and 100,000 letters that a message
        // which may need several reads arrives whole.
        const QStringList arguments = {"vantu", "メモ.md", QString(100'000, 'x')};
        // The child takes over the environment as it starts, so the token is removed from this
        // process right afterwards. Finding it here again later shows that the second one sent it.
        qputenv("XDG_ACTIVATION_TOKEN", "of the second");
        const auto second = start(arguments);
        qunsetenv("XDG_ACTIVATION_TOKEN");
        QTRY_COMPARE(starts.size(), 1);
        QCOMPARE(qgetenv("XDG_ACTIVATION_TOKEN"), "of the second"); // for the window that comes to the front now
        QCOMPARE(starts[0][0].toStringList(), arguments);
        QCOMPARE(starts[0][1].toString(), QDir::rootPath());
        QTRY_COMPARE(second->state(), QProcess::NotRunning);
        QCOMPARE(second->exitCode(), 0);
    }

    /// It knows no token.
    void olderVersionsAreAnsweredToo()
    {
        SingleInstance first("vantu-old");
        QVERIFY(first.claim({}));
        QSignalSpy starts(&first, &SingleInstance::startedAgain);
        const QDir folder(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation));
        QLocalSocket older;
        // Sockets are listed only with QDir::System, and the pattern passes over names that end in
        // k.
        older.connectToServer(folder.filePath(folder.entryList({"vantu-old-*[!k]"}, QDir::System).value(0)));
        QDataStream stream(&older);
        stream << QStringList{"vantu", "a.md"} << QString("/");
        QTRY_COMPARE(starts.size(), 1);
        QTRY_COMPARE(older.bytesAvailable(), 1);
    }

    void oneThatMakesRoomIsFollowedByTheOther()
    {
        auto first = std::make_unique<SingleInstance>();
        QVERIFY(first->claim({}));
        bool isAsked = false;
        // The assignment is also the answer: true, so the first one agrees to go.
        first->makesRoom = [&isAsked] { return isAsked = true; };
        const auto second = start({"stay"});
        QTRY_VERIFY(isAsked);
        QVERIFY(!second->waitForReadyRead(200)); // until all is saved
        // Agreeing isn't enough: the place is free once the instance is destroyed.
        first.reset();
        QVERIFY(second->waitForReadyRead());
        QCOMPARE(second->readAll(), "first\n");
        second->kill();
        second->waitForFinished();
    }

    void oneOfManyIsTheFirst()
    {
        // Also after one that was killed and left its socket behind.
        auto killed = start({"stay"});
        QVERIFY(killed->waitForReadyRead(-1));
        killed->kill();
        QVERIFY(killed->waitForFinished(-1));

        std::vector<std::unique_ptr<QProcess>> processes;
        for (int count = 0; count < 6; ++count)
            processes.push_back(start({"stay"}));
        const auto running = [&] { return std::ranges::count(processes, QProcess::Running, [](const auto &process) { return process->state(); }); };
        const auto started = [](const auto &process) { return process->waitForStarted(-1); };
        // Without this wait the count could be 1 while others are still starting, and the check
        // would pass too early.
        QVERIFY(std::ranges::all_of(processes, started));
        QTRY_COMPARE(running(), 1);
    }

    void oneThatAnswersNobodyLosesItsPlace()
    {
        // Outlives the block, so that after the first one's end the last claim finds this process
        // still in its place.
        std::unique_ptr<QProcess> second;
        {
            SingleInstance first;
            QVERIFY(first.claim({}));
            QVERIFY(!first.isAwaited());
            second = start({"impatient"});
            QVERIFY(second->waitForReadyRead(-1)); // no event loop meanwhile, so the first one doesn't hear of it
            QVERIFY(first.isAwaited());
            QSignalSpy starts(&first, &SingleInstance::startedAgain);
            QTest::qWait(100);
            QCOMPARE(starts.size(), 0); // it mustn't show later what another window shows
        }
        // And its end doesn't hide the second.
        QVERIFY(!SingleInstance().claim({}));
    }
};

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    if (argc > 1 && qstrcmp(argv[1], "--start") == 0) {
        SingleInstance instance;
        const auto patience = application.arguments().contains("impatient") ? 100ms : 10s;
        if (!instance.claim(application.arguments().sliced(2), patience))
            return 0;
        puts("first");
        // A pipe is buffered in blocks: unflushed, the line would stay here while exec() runs, and
        // the tests would wait for it in vain.
        fflush(stdout);
        QTimer::singleShot(300'000, &application, &QCoreApplication::quit); // if nobody ends it
        return application.exec();
    }
    SingleInstanceTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "SingleInstanceTest.moc"
