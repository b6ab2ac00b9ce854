/*
 * Makes real changes on disk and checks what FolderEvents tells of them. Watched owns a temporary
 * root, takes in each batch of changes and merges the flags by path, so that a test makes a change
 * and then waits for flags. Two tests stop or starve the watcher, which has to happen outside the
 * test's own process: WatchingProcess starts this same program with --print-events, main() then
 * runs printEvents() instead of the tests, and the printed lines come back through a pipe. The
 * waits run the event loop as they poll.
 */
#include "base/FileMover.h"
#include "base/FileWriter.h"
#include "base/FolderEvents.h"

#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QScopeGuard>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QTest>

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <sys/mount.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

// Truncates a file that is there already, so calling it again for the same path is a change again.
// A failure or a short write ends the whole program, since a helper can't make the calling test
// return.
void write(const QString &path, const QByteArray &text = "x")
{
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly) || file.write(text) != text.size())
        qFatal("can't write %s", qPrintable(path));
}

// Milliseconds. The waits end as soon as their condition holds, so the full minute is spent only
// when something doesn't come.
constexpr int patience = 60'000;

/// A watched folder and what was told about it.
class Watched {
public:
    explicit Watched(const QStringList &folders = {})
    {
        QDir().mkpath(root);
        for (const QString &name : folders)
            QDir(root).mkpath(name);
        QTest::qSleep(30); // so that none of this counts as a change
        events = std::make_unique<FolderEvents>(root, QStringList{u".trash"_s});
        // Flags of several batches add up until a test clears them. The key is the path without
        // the root: with the root /tmp/t/root, /tmp/t/root/a/b becomes "/a/b", and the root itself
        // becomes the empty string.
        QObject::connect(events.get(), &FolderEvents::changed, events.get(), [this](const auto &batch) {
            ++batches;
            for (const auto &event : batch)
                flags[event.path.sliced(root.size())] |= event.flags;
        });
        // The watches stand when a change is told.
        const QString probe = at(u"probe"_s);
        // The probe is written anew at each poll, because a single write might come before the
        // watches stand and then never be told.
        const bool stands = QTest::qWaitFor([&] {
            write(probe);
            return flags.contains(u"/probe"_s);
        }, patience);
        // Waiting until the removal is told, and clearing only then, keeps the probe out of the
        // flags and batches that the tests count.
        if (!stands || !QFile::remove(probe) || !tells(u"/probe"_s, FolderEvents::Removed))
            qFatal("nothing is told of the folder");
        flags.clear();
        batches = 0;
    }

    QString at(const QString &name) const { return root + u'/' + name; }

    /// Whether these flags have come for the path after a while.
    bool tells(const QString &path, quint32 wanted)
    {
        // Other flags may have come as well; only the wanted ones must all be there. value() adds
        // no entry for an unknown path, which matters because tests compare the size of the hash.
        return QTest::qWaitFor([&] { return (flags.value(path) & wanted) == wanted; }, patience);
    }

    // Must be declared before root, which is made from its path. The root is a folder inside it,
    // so that tests can move things out of the watched folder or rename the folder above.
    QTemporaryDir outside;
    const QString root = QDir(outside.path()).filePath(u"root"_s);
    std::unique_ptr<FolderEvents> events;
    QHash<QString, quint32> flags;
    int batches = 0;
};

/// This program as a process of its own that prints each event of a folder: for what would disturb the test itself.
class WatchingProcess : public QProcess {
public:
    WatchingProcess(const QString &folder, const QString &shellCommand)
    {
        // The shell takes the arguments after the command as $0 and $1, here this program and the
        // folder. The commands use exec, so that processId() is the watching program and not a
        // shell around it.
        start(u"/bin/sh"_s, {u"-c"_s, shellCommand, QCoreApplication::applicationFilePath(), folder});
    }
    ~WatchingProcess() override
    {
        // SIGKILL also ends a process that is stopped, as it still is when a test fails between
        // SIGSTOP and SIGCONT.
        kill();
        waitForFinished();
    }

    bool prints(const QByteArray &line)
    {
        // Output is gathered over all polls, so a line may come in pieces or have come before. The
        // newline keeps the root's path from matching a longer path that starts with it.
        return QTest::qWaitFor([&] { return (output += readAllStandardOutput()).contains(line + '\n'); }, patience);
    }

    QByteArray output;
};

int printEvents(const QString &folder)
{
    FolderEvents events(folder);
    QObject::connect(&events, &FolderEvents::changed, &events, [](const auto &batch) {
        for (const auto &event : batch)
            std::printf("%x %s\n", event.flags, qPrintable(event.path));
        // Standard output is a pipe here and would be buffered in large blocks, so without the
        // flush the reader would wait for lines already printed.
        std::fflush(stdout);
    });
    return QCoreApplication::exec();
}

} // namespace

class FolderEventsTest : public QObject {
    Q_OBJECT

private slots:
    void diskThatGoesAwayAndComesBack_data()
    {
        QTest::addColumn<QString>("mountPoint");
        QTest::newRow("the folder itself") << QString();
        QTest::newRow("a folder in it") << u"/disk"_s;
    }
    void diskThatGoesAwayAndComesBack()
    {
        QFETCH(QString, mountPoint);
        QTemporaryDir disk;
        const QString folder = QDir(disk.path()).filePath(u"root"_s), place = folder + mountPoint;
        QVERIFY(QDir().mkpath(place));
        // A bind mount stands in for a disk: mounting again shows the same contents folder at the
        // same place.
        const auto mount = [&place, &disk] { return ::mount(qPrintable(disk.filePath(u"contents"_s)), qPrintable(place), nullptr, MS_BIND, nullptr) == 0; };
        QVERIFY(QDir().mkpath(disk.filePath(u"contents"_s)));
        if (!mount())
            QSKIP("only an administrator may mount disks");
        // Declared after the temporary folder and so run before that is deleted, which keeps a
        // mount from standing in the way. The result is ignored, since the place may be unmounted
        // already.
        const auto unmount = qScopeGuard([&place] { ::umount2(qPrintable(place), MNT_DETACH); });
        FolderEvents events(folder);
        quint32 flags = 0;
        connect(&events, &FolderEvents::changed, this, [&flags](const auto &batch) {
            for (const auto &event : batch)
                flags |= event.flags;
        });
        const auto rescans = [&flags] { return QTest::qWaitFor([&flags] { return flags & FolderEvents::rescanMask; }, patience); };
        QTRY_VERIFY_WITH_TIMEOUT((write(place + u"/probe"_s), flags != 0), patience);
        // Lets late events of the probe arrive before the flags are reset, or they could pass for
        // news of the unmount.
        QTest::qWait(600);

        flags = 0;
        QCOMPARE(::umount2(qPrintable(place), MNT_DETACH), 0);
        QVERIFY(rescans());
        // The bare mount point is still a folder that could take a file, so the error must come
        // from noticing that the disk is gone.
        QCOMPARE(FileWriter::create(place + u"/a.md"_s, "a").error().code, ENOMEDIUM);
        QTest::qWait(600);
        flags = 0;
        QVERIFY(mount());
        QVERIFY(rescans());
        QVERIFY(FileWriter::create(place + u"/a.md"_s, "a"));
        QTest::qWait(600);
        flags = 0;
        // A name not used before, written once: Created can come only from watches that stand on
        // the disk mounted again.
        write(place + u"/b.md"_s);
        QTRY_VERIFY_WITH_TIMEOUT(flags & FolderEvents::Created, patience);
    }

    void tellsEachKindOfChange()
    {
        Watched folder({u"a/b"_s, u".trash"_s, u".git"_s});
        QVERIFY(FileWriter::write(folder.at(u"a/b/new.md"_s), "x"));
        write(folder.at(u".trash/old.md"_s));
        write(folder.at(u".git/index"_s));
        QVERIFY(folder.tells(u"/a/b/new.md"_s, FolderEvents::Renamed));
        QVERIFY(folder.tells(u"/.trash/old.md"_s, FolderEvents::Created | FolderEvents::Modified));
        QCOMPARE(folder.flags.size(), 2); // neither temporary files nor other hidden folders

        // A moved folder tells its changes under the new name, one that was moved out none.
        QVERIFY(FileMover::move(folder.at(u"a"_s), folder.at(u"c"_s)));
        QVERIFY(folder.tells(u"/a"_s, FolderEvents::Renamed | FolderEvents::IsFolder));
        QVERIFY(folder.tells(u"/c"_s, FolderEvents::Renamed | FolderEvents::IsFolder));
        QVERIFY(QFile::remove(folder.at(u"c/b/new.md"_s)));
        QVERIFY(folder.tells(u"/c/b/new.md"_s, FolderEvents::Removed));
        // "/c" has had Renamed since the first move, so without clearing, the next wait would
        // succeed at once.
        folder.flags.clear();
        QVERIFY(FileMover::move(folder.at(u"c"_s), folder.outside.filePath(u"c"_s)));
        QVERIFY(folder.tells(u"/c"_s, FolderEvents::Renamed));
        folder.flags.clear();
        // Written before near.md, so that by the time near.md is told, a watch left on the moved
        // folder would have told this one too.
        write(folder.outside.filePath(u"c/b/far.md"_s));
        write(folder.at(u"near.md"_s));
        QVERIFY(folder.tells(u"/near.md"_s, FolderEvents::Modified));
        QCOMPARE(folder.flags.size(), 1);
    }

    void missesNothingInNewFolders()
    {
        Watched folder;
        QElapsedTimer time;
        time.start();
        constexpr int folders = 60;
        constexpr int files = 20;
        for (int i = 0; i < folders; ++i) {
            const QString place = folder.at(u"%1/deep/er"_s.arg(i));
            QVERIFY(QDir().mkpath(place));
            for (int j = 0; j < files; ++j)
                write(place + u"/%1.md"_s.arg(j));
        }
        QVERIFY(QTest::qWaitFor([&] {
            // The keys are unique, so a file told twice counts once, and all 60 * 20 = 1200 must
            // be there.
            return folder.flags.keys().filter(u".md"_s).size() == folders * files;
        }, patience));
        // Changes must come bundled: if all this took 1700 ms, at most 2 + 3 = 5 batches are
        // allowed.
        QVERIFY(folder.batches <= 2 + time.elapsed() / 500);
    }

    void aChangeDuringTheStartIsTold()
    {
        const QTemporaryDir root;
        for (int i = 0; i < 50; ++i)
            write(root.filePath(u"%1.md"_s.arg(i)));
        QTest::qSleep(30);
        QList<FolderEvents::Event> told;
        FolderEvents events(root.path());
        // Made before anything is connected. The event loop first runs in the wait below, so news
        // that waits for it still finds the connection.
        write(root.filePath(u"7.md"_s));
        connect(&events, &FolderEvents::changed, this, [&](const auto &batch) { told += batch; });
        QTRY_VERIFY(!told.isEmpty());
    }

    void aLostRootIsToldAndFoundAgain()
    {
        Watched folder({u"a"_s});
        const QString above = folder.outside.path();
        // Renames the folder above the root, so nothing inside the root changes. The empty path in
        // the waits stands for the root itself.
        QVERIFY(QFile::rename(above, above + u"-moved"_s));
        QVERIFY(folder.tells({}, FolderEvents::RootChanged));
        folder.flags.clear();
        QVERIFY(QFile::rename(above + u"-moved"_s, above));
        QVERIFY(folder.tells({}, FolderEvents::RootChanged));
        write(folder.at(u"a/x.md"_s));
        QVERIFY(folder.tells(u"/a/x.md"_s, FolderEvents::Modified));
    }

    void tooManyEventsEndInARescan()
    {
        QFile limit(u"/proc/sys/fs/inotify/max_queued_events"_s);
        QVERIFY(limit.open(QIODevice::ReadOnly));
        const int queue = limit.readAll().trimmed().toInt();
        if (queue > 50'000)
            QSKIP("This system keeps too many events to make it drop some");
        const QTemporaryDir root;
        QTest::qSleep(30);
        WatchingProcess process(root.path(), u"exec \"$0\" --print-events \"$1\""_s);
        write(root.filePath(u"first"_s));
        QVERIFY(process.waitForStarted());
        QVERIFY(QTest::qWaitFor([&] {
            write(root.filePath(u"first"_s));
            return !(process.output += process.readAllStandardOutput()).isEmpty();
        }, patience));
        // A stopped process reads nothing, so its events pile up in the kernel until the queue is
        // full.
        QCOMPARE(::kill(pid_t(process.processId()), SIGSTOP), 0);
        // Two changes a pass make twice what the queue holds: 32,768 for a limit of 16,384.
        for (int i = 0; i < queue; ++i) { // equal neighbours would count as one
            ::utimensat(AT_FDCWD, qPrintable(root.filePath(u"first"_s)), nullptr, 0);
            ::utimensat(AT_FDCWD, qPrintable(root.path()), nullptr, 0);
        }
        QCOMPARE(::kill(pid_t(process.processId()), SIGCONT), 0);
        QVERIFY(process.prints("5 " + root.path().toUtf8())); // events were dropped, and all is watched anew
    }

    void tooFewWatchesEndInARescan()
    {
        const QTemporaryDir root;
        // inotify needs a watch for each folder, so these and the root would take 21, more than
        // the 10 allowed below.
        for (int i = 0; i < 20; ++i)
            QVERIFY(QDir(root.path()).mkdir(QString::number(i)));
        QTest::qSleep(30);
        // A user of its own gets a limit of its own.
        WatchingProcess process(root.path(), u"exec unshare --user --map-root-user sh -c "
            "'echo 10 >/proc/sys/user/max_inotify_watches && exec \"$0\" --print-events \"$1\"' \"$0\" \"$1\""_s);
        const bool isTold = process.prints("1 " + root.path().toUtf8());
        // If unshare or the echo fails, the && chain ends and the process with it, which is a
        // reason to skip. A program that still runs but has told nothing is a failure.
        if (!isTold && process.state() == QProcess::NotRunning)
            QSKIP("Processes can't have limits of their own here");
        QVERIFY(isTold);
    }
};

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    // Any other arguments go on to QTest, so its usual options keep working.
    if (argc == 3 && argv[1] == QByteArray("--print-events"))
        return printEvents(QString::fromLocal8Bit(argv[2]));
    FolderEventsTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "FolderEventsTest.moc"
