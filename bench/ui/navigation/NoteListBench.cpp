// How long the note list keeps the main thread from anything else, with ten thousand notes.
//
// For each thing that people do, the longest single event is printed: painting, layout and answers of the background
// threads are events too. A frame lasts 16 ms.
#include "bench/TimedEvents.h"
#include "bench/core/notes/NoteCorpus.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/MemoryEditor.h"
#include "ui/navigation/NoteListColumn.h"
#include "ui/navigation/NoteListView.h"
#include "ui/navigation/SearchField.h"
#include "ui/theme/AppStyle.h"

#include <QApplication>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QtTest>

#include <cstdio>
#include <thread>

using namespace Qt::StringLiterals;

int main(int argc, char **argv)
{
    QTemporaryDir home;
    // Has to precede the application and the workspace, which would otherwise find the settings
    // and caches of the user.
    qputenv("XDG_CONFIG_HOME", home.path().toUtf8());
    qputenv("XDG_CACHE_HOME", home.path().toUtf8());
    TimedEvents<QApplication> application(argc, argv);
    AppStyle::install(application);
    const QString root = home.filePath(u"notes"_s);
    NoteCorpus().write(root);

    NoQuestions nobody;
    Workspace workspace(nobody);
    MemoryEditor *editor = nullptr;
    workspace.openNotes().editorFactory = MemoryEditor::factory(editor);
    NoteList &list = workspace.list();
    NoteListColumn column(workspace);
    column.resize(288, 1300);
    column.show();
    auto &view = *column.findChild<NoteListView *>();
    auto &search = *column.findChild<SearchField *>();

    // What follows an action comes as events of its own; each part of the work is an event for a user, too.
    const auto measure = [&](const char *what, const std::function<void()> &act, int wait = 600) {
        // Forgets the events before the action, then lets the action run from the event loop, so
        // that it is timed like any other event. The wait must be long enough for the answers of
        // the threads, or they would be counted with the next thing measured.
        application.takeLongest();
        QTimer::singleShot(0, &application, act);
        QTest::qWait(wait);
        const auto longest = application.takeLongest();
        std::printf("%-40s %6.1f ms, of the processor %5.1f\n", what, longest.clock, longest.processor);
        std::fflush(stdout);
    };
    // Acts on each tick of 10 ms until none is left; the tick after that stops the timer. The wait
    // is about twice what the ticks need, for example 2,200 ms for 100 of them, so slow actions
    // have time to catch up. The timer and the counter are captured by reference, which holds
    // because measure returns only after the wait.
    const auto repeat = [&](const char *what, int times, const std::function<void()> &act) {
        QTimer timer;
        int left = times;
        QObject::connect(&timer, &QTimer::timeout, &application, [&] { left-- > 0 ? act() : timer.stop(); });
        measure(what, [&] { timer.start(10); }, times * 20 + 200);
    };
    const auto key = [&](QWidget &widget, Qt::Key key, Qt::KeyboardModifiers modifiers = {}) { QTest::keyClick(&widget, key, modifiers); };

    // The wait has to cover the loading too, for the number of rows is printed right after it and
    // the steps below work on these rows.
    measure("open the folder", [&] { workspace.openFolder(root); }, 8000);
    std::printf("%lld rows\n", static_cast<long long>(view.model()->rowCount()));
    repeat("scroll", 100, [&] { view.verticalScrollBar()->setValue(view.verticalScrollBar()->value() + 97); });
    // Goes on from where the scrolling ended. The bar cuts off values beyond its maximum, so late
    // jumps may not move it.
    repeat("jump", 40, [&] { view.verticalScrollBar()->setValue(view.verticalScrollBar()->value() + 9973); });
    repeat("select with the arrow keys", 60, [&] { key(view, Qt::Key_Down); });
    measure("select the last one", [&] { key(view, Qt::Key_End); });
    measure("select all", [&] { key(view, Qt::Key_A, Qt::ControlModifier); });
    measure("select one again", [&] { key(view, Qt::Key_Home); });
    measure("sort by title", [&] { list.setSortKey(SortKey::Title); }, 1500);
    measure("turn the order round", [&] { list.setSortAscending(false); }, 1500);
    measure("another place", [&] { list.setPlace(SidebarItem::tag(u"work"_s)); }, 1500);
    measure("and back", [&] { list.setPlace(SidebarItem{}); }, 1500);
    // Each letter is measured by itself and added to those before it: the searches are for p, pr
    // and pro.
    for (const QString &text : {u"p"_s, u"r"_s, u"o"_s})
        measure("type into the search", [&] { QTest::keyClicks(&search, text); }, 1500);
    measure("end the search", [&] { list.closeSearch(); }, 1500);
    QStringList files;
    // At least 1,000 notes must be loaded by now. The paths are collected here so that the thread
    // below gets its own list and never touches the library, which belongs to the main thread.
    for (const NoteSummary &note : workspace.library().notes().first(1000))
        files.append(note->path);
    // Starts 500 ms late, when the measuring has begun. Writing from another thread keeps the cost
    // of the writing itself out of the events; the action measured is empty, and only the reaction
    // of the main thread to the changed files is left.
    std::thread others([files] {
        QThread::msleep(500);
        for (const QString &name : files) {
            QFile file(name);
            if (file.open(QIODevice::Append))
                file.write("more\n");
        }
    });
    measure("other programs write 1000 files", [] {}, 8000);
    // A thread that can still be joined would end the program when destroyed, and the temporary
    // folder must stay until the last file is written.
    others.join();
}
