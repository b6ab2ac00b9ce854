// How long the main thread is kept by a workspace of ten thousand notes, while somebody uses it and a sync program writes.
#include "bench/TimedEvents.h"
#include "bench/core/notes/NoteCorpus.h"
#include "core/session/DocumentSession.h"
#include "core/notes/Completion.h"
#include "core/workspace/NoteNames.h"
#include "core/workspace/QuickOpen.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/MemoryEditor.h"
#include "tools/Stopwatch.h"

#include <QProcess>
#include <QTemporaryDir>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

using Application = TimedEvents<QCoreApplication>;

// Takes a real workspace through the steps of a working day, each by way of measure(). The order
// of the steps is fixed: use() chooses the note in m_linked, rewrite() makes a thousand notes link
// to it, rename() gives it a new title, and moveFolder() waits for the process that rewrite()
// started before it uses it again.
class WorkspaceBench {
public:
    WorkspaceBench(Application &application, const QString &root) : m_application(application), m_root(root) {}

    void run()
    {
        // Each round has a workspace of its own, gone before the next begins. The second one can
        // thus start from the index that the first has left on the disk.
        for (const char *name : {"first start", "second start"}) {
            Workspace workspace(m_nobody);
            // Ends with the first notes in the list, not with all of them; the next step waits for
            // the rest.
            measure(name, [&] { workspace.openFolder(m_root); }, [&] { return workspace.list().displayed().noteCount() > 0; });
            measure("  until all is read", [] {}, [&] { return !workspace.library().isLoading(); });
            wait(2500); // the index is written
            if (qstrcmp(name, "second start") == 0)
                use(workspace);
        }
    }

private:
    void use(Workspace &workspace)
    {
        NoteList &list = workspace.list();
        // Turns a question about the shown list into one without arguments, which measure() can
        // ask again and again. It asks for the list anew each time, so it sees the current one.
        const auto shows = [&list](auto condition) { return [&list, condition] { return condition(list.displayed()); }; };
        // Asks the last item for its hits, so a list that merely isn't empty doesn't end the wait.
        measure("search for a word", [&] { list.setSearchText(u"温泉"_s); },
                shows([](const VisibleList &shown) { return !shown.items.isEmpty() && !shown.items.last().note.hitTerms().isEmpty(); }));
        measure("search for an absent word", [&] { list.setSearchText(u"温泉たまご"_s); },
                shows([](const VisibleList &shown) { return shown.items.isEmpty(); }));
        measure("end of the search", [&] { list.closeSearch(); },
                shows([](const VisibleList &shown) { return shown.noteCount() == 10'000; }));
        // A third of the corpus lies below 仕事: the 3334 notes whose number is divisible by 3.
        measure("a folder", [&] { list.setPlace(SidebarItem::folder(m_root + u"/仕事"_s)); },
                shows([](const VisibleList &shown) { return shown.noteCount() < 10'000; }));
        measure("all notes again", [&] { list.setPlace(SidebarItem{}); },
                shows([](const VisibleList &shown) { return shown.noteCount() == 10'000; }));
        // The blank before the zero matters: "Project log 0" fits, "Project log 10" doesn't.
        measure("by title", [&] { list.setSortKey(SortKey::Title); },
                shows([](const VisibleList &shown) { return shown.others[0]->title.endsWith(u" 0"_s); }));

        const QString note = list.displayed().others[0]->path;
        measure("select all, pin one", [&] {
            list.selectNotes(QStringList(list.displayed().rows.keyBegin(), list.displayed().rows.keyEnd()));
            workspace.togglePin(note);
        }, shows([](const VisibleList &shown) { return shown.pinned.size() == 1; }));
        // Hands the library a new text for the note, and is done when its facts show the new
        // heading as the title.
        measure("type", [&] { workspace.library().edited(note, u"# 書きかけ\n"_s); },
                [&] { return workspace.library().note(note)->facts().title == u"書きかけ"_s; });
        // Lives outside the two steps, since the first fills it and the second asks it. Both do
        // their work within the call, so their conditions hold at once.
        CompletionNames names;
        measure("begin a link", [&] { names = CompletionNames(NoteNames::forLinks(workspace.library().notes())); }, [] { return true; });
        measure("  a letter of it", [&] { names.matching(u"ん"); }, [] { return true; });
        search(workspace.library().notes());
        quickOpen(workspace.library().notes());
        // Has to be set before rewrite(), which puts the name of this note in its links.
        m_linked = workspace.library().notes().last()->path;
        // The corpus itself doesn't use this tag, so the count comes from the other program's
        // lines alone.
        measure("another program writes 1000 notes", [&] { rewrite(); }, [&] { return workspace.library().tagCount(u"同期"_s) == 1000; });
        rename(workspace);
    }

    /// What a search costs in the background, beside a plain `grep -rc` over the same folder in the same moment.
    void search(const QList<NoteSummary> &notes) const
    {
        // The first word is common in the Japanese notes. The second isn't in any, though it
        // begins with one that is.
        for (const QString &word : {u"会議"_s, u"温泉たまご"_s}) {
            QList<double> greps, searches;
            // In turns, so that a busy machine slows both. Of nine sorted times, element 4 is the
            // median.
            for (int round = 0; round < 9; ++round) {
                greps.append(Stopwatch::milliseconds([&] { grep(word); }));
                searches.append(Stopwatch::milliseconds([&] {
                    // Makes the list directly on this thread, without the event loop or the
                    // NoteList, so only the search itself is timed.
                    VisibleList::make({.notes = notes, .root = m_root, .place = SidebarItem{}, .query = SearchText::parse(word)});
                }));
            }
            std::ranges::sort(greps);
            std::ranges::sort(searches);
            std::printf("search for %s: %.1f ms, grep -rc %.1f ms, ratio %.2f\n", qPrintable(word), searches[4], greps[4], searches[4] / greps[4]);
        }
    }
    void grep(const QString &word) const
    {
        QProcess process;
        process.setStandardOutputFile(QProcess::nullDevice());
        process.start(u"grep"_s, {u"-rc"_s, word, m_root});
        process.waitForFinished(-1);
    }

    /// What happens in the background at each letter.
    static void quickOpen(const QList<NoteSummary> &notes)
    {
        using Depth = QuickOpen::Candidates::Depth;
        QElapsedTimer timer;
        const auto tell = [&timer](const char *what) { std::printf("%-40s %8.1f ms\n", what, double(timer.nsecsElapsed()) / 1e6); };
        // Started before the candidates are built, so the first line tells what building them
        // takes.
        timer.start();
        const QuickOpen::Candidates candidates(notes);
        tell("quick open: opened");
        for (const QString &word : {u"会"_s, u"会議"_s, u"温泉たまご"_s}) {
            const QuickOpen::ParsedQuery query = QuickOpen::parseQuery(word);
            // Restarted for each figure, so they don't add up, and reading the query isn't
            // counted.
            timer.restart();
            candidates.filter(query, 20, Depth::Names);
            tell("  a letter, by titles");
            timer.restart();
            candidates.filter(query, 20, Depth::Texts);
            tell("  the same in all texts");
        }
    }

    /// A new title for the note that the other program's thousand link to.
    void rename(Workspace &workspace)
    {
        // Null until the factory has made an editor, so the note has to be opened before setText()
        // below.
        MemoryEditor *editor = nullptr;
        OpenNotes &notes = workspace.openNotes();
        notes.editorFactory = MemoryEditor::factory(editor);
        // Counts the notes with a link to this key, which shows how far the links have followed
        // the new title.
        const auto linking = [&](const QString &key) {
            const auto &all = workspace.library().notes();
            return std::ranges::count_if(all, [&key](const NoteSummary &note) { return note->linkKeys.contains(key); });
        };
        measure("open a note", [&] { notes.open(m_linked); }, [&] { return notes.active() != nullptr; });
        // 999 are enough: the renamed note may be among the thousand itself, and setText()
        // replaces its whole text, its own link included.
        measure("rename it, with a thousand links", [&] {
            editor->setText(u"# 新しい名\n"_s);
            notes.saveAll();
        }, [&] { return linking(u"新しい名"_s) >= 999; });
        moveFolder(workspace);
    }

    /// A third of all notes, each with a link to a note that stays.
    void moveFolder(Workspace &workspace)
    {
        const QString folder = m_root + u"/仕事"_s;
        // The process of rewrite() may still be running, and a QProcess can't be started again
        // before it has ended.
        m_sync.waitForFinished();
        // Each note lies two levels below the root, as in 仕事/案件3, so its link goes up with ../../.
        // Below Area 1 it is three levels deep, and the same link would lead elsewhere unless it
        // is rewritten. In the script, "sh" is $0 and the root is $1; the quotes are needed for
        // the blanks in the names.
        m_sync.start(u"sh"_s, {u"-c"_s, u"touch \"$1/目次.md\"; find \"$1/仕事\" -name '*.md' | while read -r f; do printf '\n[目次](../../目次.md)\n' >> \"$f\"; done"_s, u"sh"_s, m_root});
        m_sync.waitForFinished();
        // Lets the workspace take in the changed files first, so that the count below and the time
        // of the move aren't mixed with them.
        wait(3000);
        const int count = workspace.library().folderCount(folder, true);
        const QString moved = m_root + u"/Area 1/仕事"_s;
        std::printf("%d notes in the folder\n", count);
        measure("move it", [&] { workspace.files().move({folder}, m_root + u"/Area 1"_s); },
                [&] { return workspace.library().folderCount(moved, true) == count; });
        bool isDone = false;
        // The callback writes to a local variable, which is still there when it comes, as
        // measure() doesn't return before.
        measure("  until all links lead where they led", [&] { workspace.openNotes().links().whenReady([&](const auto &) { isDone = true; }); }, [&] { return isDone; });
    }

    /// In another process, as a sync program would.
    void rewrite()
    {
        // Only starts the script: the files change while measure() runs the event loop. Each of
        // the first thousand files found gets a line with the tag and a link such as [[Project log
        // 8]]; the link has the file name without its ending.
        m_sync.start(u"sh"_s, {u"-c"_s, u"find \"$1\" -name '*.md' | head -n 1000 | while read -r f; do printf '\\n#同期 [[%s]]\\n' \"$2\" >> \"$f\"; done"_s, u"sh"_s, m_root,
                              QFileInfo(m_linked).completeBaseName()});
    }

    // Posts the work to the event loop and runs the loop until the condition holds. Prints the
    // time until then, and the longest single event meanwhile. The condition is asked between
    // events, so it has to be cheap and without effects.
    template <typename Work, typename Condition>
    void measure(const char *name, Work work, Condition isDone)
    {
        // Throws away what was measured between the steps.
        m_application.takeLongest();
        QElapsedTimer clock;
        clock.start();
        // The call itself is part of an event, too.
        QMetaObject::invokeMethod(&m_application, work, Qt::QueuedConnection);
        QCoreApplication::processEvents();
        while (!isDone()) {
            // Checked only after an event has come, as the call below sleeps until there is one.
            if (clock.elapsed() > 60'000)
                qFatal("%s: never done", name);
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents);
        }
        // Read before the extra wait, so those 100 ms aren't in the total, while an event within
        // them still counts as the longest.
        const qint64 elapsed = clock.elapsed();
        wait(100); // what comes after it
        const Application::Longest longest = m_application.takeLongest();
        std::printf("%-36s %6lld ms   longest event: %5.1f ms (processor %5.1f ms)%s\n", name, elapsed, longest.clock, longest.processor,
                    longest.overLimit ? "  TOO LONG" : "");
        // Shows each line at once, also in a pipe, and keeps it if a later step ends in qFatal().
        std::fflush(stdout);
    }
    // Unlike a sleep, this goes on handling events, so results from the background still arrive.
    static void wait(int milliseconds)
    {
        QElapsedTimer clock;
        clock.start();
        while (clock.elapsed() < milliseconds)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    }

    Application &m_application;
    const QString m_root;
    QString m_linked;
    // Is handed to both workspaces and outlives them.
    NoQuestions m_nobody;
    QProcess m_sync;
};

} // namespace

int main(int argc, char **argv)
{
    // Not in the temporary folder: the index doesn't keep those.
    const QString place = argc > 1 ? QString::fromLocal8Bit(argv[1]) : QDir::currentPath();
    // Qt adds random letters to this name and removes the folder with all its contents at the end.
    QTemporaryDir folder(place + u"/workspace-bench"_s);
    // Before the application is made, so that settings and index go to the temporary folder from
    // the start.
    for (const char *variable : {"XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
        qputenv(variable, folder.filePath(QString::fromLatin1(variable)).toLocal8Bit());
    Application application(argc, argv);
    const QString root = folder.filePath(u"notes"_s);
    // The default of 10,000 notes is the number that the conditions in use() compare with.
    NoteCorpus().write(root);
    WorkspaceBench(application, root).run();
}
