// How soon the program takes a click on one of 10,000 notes, and whether its window ever stands still.
//
//   WindowBench            starts: a bare window, this program with and without its index, and a `grep -r` to compare with
//   WindowBench --busy     what each event costs the main thread while somebody works and a sync program rewrites notes
//
// Set QT_QPA_PLATFORM=offscreen, or run it on a real desktop to have its painting in the figures.
#include "base/AppIdentity.h"
#include "base/AppSettings.h"
#include "base/LargePages.h"
#include "base/Settings.h"
#include "base/SingleInstance.h"
#include "bench/core/notes/NoteCorpus.h"
#include "core/session/DocumentSession.h"
#include "ui/app/Application.h"
#include "ui/navigation/NoteListColumn.h"
#include "ui/theme/AppStyle.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QDirIterator>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>
#include <QThread>

#include <algorithm>
#include <cstdio>
#include <ctime>

using namespace Qt::StringLiterals;

namespace {

constexpr double frame = 16; // milliseconds

// The processor time of the calling thread. Waiting doesn't add to it, nor does the work of other
// threads.
double threadTime()
{
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return time.tv_sec * 1e3 + time.tv_nsec / 1e6;
}

/// Takes the time of every event.
class WatchedApplication : public QApplication {
public:
    using QApplication::QApplication;

    struct Event {
        double working, passed; ///< in milliseconds: the thread's own time, and the clock's
        QString name;
    };
    // Only the events that worked for longer than a frame; the others just add to the count and
    // the maximum.
    QList<Event> slow;
    // The step that is under way, which becomes part of an event's name. While it is empty nothing
    // is measured.
    QString doing;
    double longest = 0;
    qint64 events = 0;

    bool notify(QObject *receiver, QEvent *event) override
    {
        // An event sent while another is handled is part of that one's time, so only the outermost
        // is measured.
        if (m_depth > 0 || doing.isEmpty())
            return QApplication::notify(receiver, event);
        // Put together beforehand, since the receiver may be deleted while it handles the event.
        // It also keeps this work out of the measured time.
        const QString name = u"%1: %2, event %3"_s.arg(doing, QLatin1String(receiver->metaObject()->className())).arg(event->type());
        ++m_depth;
        QElapsedTimer clock;
        clock.start();
        const double start = threadTime();
        const bool result = QApplication::notify(receiver, event);
        const double working = threadTime() - start;
        --m_depth;
        ++events;
        longest = std::max(longest, working);
        if (working > frame)
            slow.append({working, clock.nsecsElapsed() / 1e6, name});
        return result;
    }

private:
    int m_depth = 0;
};

QAbstractItemView *noteRows(MainWindow &window)
{
    return window.findChild<NoteListColumn *>()->findChild<QAbstractItemView *>();
}

// Tells whether the click has opened another note. It is false for a row that doesn't exist or has
// no place on the screen, and also for the note that is already open.
bool clickNote(Application &program, int row)
{
    QAbstractItemView *rows = noteRows(program.window());
    const QModelIndex index = rows->model()->index(row, 0);
    const QRect place = rows->visualRect(index);
    if (!index.isValid() || place.isEmpty())
        return false;
    const DocumentSession *before = program.workspace().openNotes().active();
    // The viewport takes the mouse events of an item view, and visualRect() is in its coordinates.
    QTest::mouseClick(rows->viewport(), Qt::LeftButton, {}, place.center());
    return program.workspace().openNotes().active() != before;
}

void prepare(QApplication &application)
{
    AppIdentity::migrateUserDefaults();
    AppStyle::install(application);
}

/// One start: ends as soon as a click on a note has opened it, without the work of a proper end.
/// With `writesIndex` it stays until the notes are read and their index is written.
int startProgram(int argc, char **argv, const QString &notes, bool writesIndex)
{
    LargePages::prepare();
    QApplication application(argc, argv);
    prepare(application);
    SingleInstance instance(u"vantu-bench"_s);
    // The program isn't told of the folder in any other way here, so this comes before it is built
    // and run.
    Settings::shared().set(u"workspace.rootPath"_s, notes);
    Application program(instance);
    QTimer poll;
    // std::_Exit() ends the process without destructors, so the clock of the waiting parent stops
    // at the opened note.
    QObject::connect(&poll, &QTimer::timeout, &application, [&] {
        // One of the two isn't the note that was open last time.
        if (program.workspace().list().displayed().noteCount() > 0 && (clickNote(program, 2) || clickNote(program, 3)))
            std::_Exit(0);
    });
    // No clicks in this mode: it stays for six seconds and then leaves the event loop properly.
    if (writesIndex)
        QTimer::singleShot(6000, &application, [] { QApplication::exit(0); });
    else
        poll.start(1);
    // qFatal() ends the process with a failure, which the parent notices by the exit code.
    QTimer::singleShot(30'000, &application, [] { qFatal("No note took a click within half a minute"); });
    return program.run({});
}

// The least that any Qt window needs from the start of its process to a click; compareStarts()
// takes it off the program's own times.
int startBareWindow(int argc, char **argv)
{
    class Window : public QMainWindow {
        void mousePressEvent(QMouseEvent *) override { std::_Exit(0); }
    };
    QApplication application(argc, argv);
    Window window;
    window.resize(1280, 800);
    window.show();
    // Fires when the event loop runs, so the click comes after the start of the loop and not
    // straight after show().
    QTimer::singleShot(0, &window, [&] { QTest::mouseClick(&window, Qt::LeftButton); });
    return application.exec();
}

// The middle one of the sorted times, for 3, 5 or 7 runs here. At least one run is needed.
double medianOf(int runs, const std::function<void()> &run)
{
    QList<double> times;
    for (int i = 0; i < runs; ++i) {
        QElapsedTimer clock;
        clock.start();
        run();
        times.append(clock.nsecsElapsed() / 1e6);
    }
    std::ranges::sort(times);
    return times.at(times.size() / 2);
}

int compareStarts(const QString &notes, const QString &caches)
{
    // Starts this same program in another mode and waits for it. A start that fails or crashes
    // gives a negative code, so it ends the benchmark as well.
    const auto self = [](const QStringList &arguments) {
        if (QProcess::execute(QCoreApplication::applicationFilePath(), arguments) != 0)
            qFatal("The measured program failed");
    };
    // The word isn't in any note, so neither -m1 nor -q lets grep stop early: it has to read all
    // files.
    const double grep = medianOf(5, [&] { QProcess::execute(u"grep"_s, {u"-rc"_s, u"--include=*.md"_s, u"-m1"_s, u"zzz-nowhere"_s, u"-q"_s, notes}); });
    const double bare = medianOf(7, [&] { self({u"--bare"_s}); });
    // The caches go before each run, or the second and third would find what an earlier one had
    // left.
    const double first = medianOf(3, [&] {
        QDir(caches).removeRecursively();
        self({u"--start"_s, notes});
    });
    // A start that ends at the click may not have written its index. This run stays long enough to
    // do so, and has to come before the later starts.
    self({u"--index"_s, notes});
    const double again = medianOf(7, [&] { self({u"--start"_s, notes}); });
    std::printf("grep -r over the notes        %7.0f ms\n"
                "bare window, until a click    %7.0f ms\n"
                "first start, until a click    %7.0f ms (%+.0f ms)\n"
                "later starts, until a click   %7.0f ms (%+.0f ms; no more than the grep is wanted)\n",
                grep, bare, first, first - bare, again, again - bare);
    // What a later start takes beyond the bare window is held against grep. With 200 ms bare, 500
    // ms again and 350 ms for grep, 300 <= 350 passes.
    return again - bare <= grep ? 0 : 1;
}

// Runs the whole program in this process and plays all steps from one timer callback, whose waits
// run the event loop inside it. Ends with 1 if any measured event worked for longer than a frame.
int watchEvents(int argc, char **argv, const QString &notes)
{
    LargePages::prepare();
    WatchedApplication application(argc, argv);
    prepare(application);
    SingleInstance instance(u"vantu-bench"_s);
    Settings::shared().set(u"workspace.rootPath"_s, notes);
    Application program(instance);
    NoteList &list = program.workspace().list();

    // What runs here isn't counted itself: nothing is being done when its event begins.
    QTimer::singleShot(0, &application, [&] {
        // Set only now, inside the timer's event. Had it been set before, that event would count
        // as the outermost one for the whole run, and all those within it would go unmeasured.
        application.doing = u"reading the notes"_s;
        // What a step leaves behind has 800 ms to finish under that step's name before the next
        // name is set.
        const auto settle = [&](const char *next) {
            QTest::qWait(800);
            application.doing = QString::fromLatin1(next);
        };
        if (!QTest::qWaitFor([&] { return !program.workspace().library().isLoading(); }, 60'000))
            qFatal("The notes are not read after a minute");
        settle("selecting");
        for (int row = 1; row < 12; ++row) {
            clickNote(program, row);
            QTest::qWait(60);
        }
        settle("searching");
        // The empty text at the end ends the search, so the next step has all notes again.
        for (const QString &text : {u"p"_s, u"pr"_s, u"project"_s, u"打ち合わせ"_s, QString()}) {
            list.setSearchText(text);
            QTest::qWait(400);
        }
        settle("sorting");
        for (SortKey key : {SortKey::Title, SortKey::Created, SortKey::Modified}) {
            list.setSortKey(key);
            QTest::qWait(400);
        }
        for (const bool isBesideInspector : {false, true}) {
            // Set before settle(), so showing the inspector is charged to the step before and not
            // to the typing.
            AppSettings::showsInspector.set(isBesideInspector);
            settle(isBesideInspector ? "typing beside the inspector" : "typing");
            if (DocumentSession *note = program.workspace().openNotes().active()) {
                note->editor().focusEditor();
                // Processor time of the main thread, so the waits between the letters add nothing,
                // but painting on this thread does.
                const double begun = threadTime();
                for (int letter = 0; letter < 60; ++letter) {
                    // Goes to whatever has the focus, which is why focusEditor() comes first. The
                    // letters run from a to z and begin again.
                    QTest::keyClick(QApplication::focusWidget(), char('a' + letter % 26));
                    QTest::qWait(50);
                }
                std::printf("%s: %.1f ms of work for a letter\n", qPrintable(application.doing), (threadTime() - begun) / 60);
            }
        }
        settle("a sync program rewriting");
        // A thread of its own, so the writing isn't in the main thread's processor time; only the
        // program's answer to it is. The names are collected before the first file is changed.
        std::unique_ptr<QThread> sync(QThread::create([notes] {
            QStringList files;
            QDirIterator found(notes, {u"*.md"_s}, QDir::Files, QDirIterator::Subdirectories);
            while (found.hasNext() && files.size() < 1000)
                files.append(found.next());
            for (const QString &name : files) {
                QFile file(name);
                if (file.open(QIODevice::Append))
                    file.write("\nfrom elsewhere\n");
            }
        }));
        sync->start();
        // Keeps the event loop running while the changes come in. wait() then blocks until the
        // last file is written, as the thread object must not be destroyed before its thread has
        // ended.
        QTest::qWait(6000);
        sync->wait();
        // Closing the program isn't one of the steps, so its events go unmeasured.
        application.doing.clear();
        QApplication::exit(0);
    });
    program.run({});

    std::printf("%lld events, the longest %.1f ms; longer than %.0f ms: %d\n", application.events, application.longest, frame, int(application.slow.size()));
    for (const WatchedApplication::Event &event : std::as_const(application.slow))
        std::printf("  %6.1f ms of work, %6.1f ms in all: %s\n", event.working, event.passed, qPrintable(event.name));
    return application.slow.isEmpty() ? 0 : 1;
}

} // namespace

int main(int argc, char **argv)
{
    const QString mode = argc > 1 ? QString::fromLocal8Bit(argv[1]) : QString();
    // The modes of the child processes come before the folders below are made: a child inherits
    // the variables its parent has set and must not replace them.
    if (mode == "--bare"_L1)
        return startBareWindow(argc, argv);
    if (mode == "--start"_L1 || mode == "--index"_L1)
        return startProgram(argc, argv, QString::fromLocal8Bit(argv[2]), mode == "--index"_L1);

    // Nobody's settings or notes are touched.
    QTemporaryDir home;
    for (const char *variable : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_RUNTIME_DIR"}) {
        const QString folder = home.filePath(QString::fromLatin1(variable));
        QDir().mkpath(folder);
        // The runtime folder has to be open to its owner alone, or Qt complains about it.
        QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        qputenv(variable, folder.toLocal8Bit());
    }
    // The index of a temporary folder isn't kept, and these notes stand for somebody's own.
    QDir().mkpath(home.filePath(u"tmp"_s));
    // From here on the temporary folder is the one inside home, so the notes beside it no longer
    // count as temporary. Child processes inherit this as well.
    qputenv("TMPDIR", home.filePath(u"tmp"_s).toLocal8Bit());
    const QString notes = home.filePath(u"notes"_s);
    NoteCorpus().write(notes);
    // Before the application object below, since watchEvents() makes its own and a process can
    // have only one.
    if (mode == "--busy"_L1)
        return watchEvents(argc, argv, notes);
    QCoreApplication application(argc, argv);
    // The same folder that XDG_CACHE_HOME names, so emptying it takes the index from the measured
    // program.
    return compareStarts(notes, home.filePath(u"XDG_CACHE_HOME"_s));
}
