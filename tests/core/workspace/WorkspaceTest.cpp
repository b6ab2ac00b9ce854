/*
 * Runs a whole Workspace over a real temporary folder, while the tests write, rename and delete
 * files in it as other programs or computers would. init() gives each test a new folder with the
 * notes a, b and c, and shown() puts the list into one string to compare. Changes arrive through
 * the event loop, so most checks wait with QTRY. The files in .vantu carry pins, orders and
 * settings between computers; the tests write them through the stores to play the other side. A
 * few cases use NoteLibrary or NoteShelf alone, to control which calls come in which order.
 */
#include "base/FileDates.h"
#include "base/Settings.h"
#include "core/notes/PinStore.h"
#include "core/notes/ViewOptionsStore.h"
#include "core/workspace/NoteShelf.h"
#include "core/workspace/Workspace.h"
#include "tests/base/ScratchFile.h"
#include "tests/base/SystemCalls.h"

#include <QDir>
#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

/// A folder of notes that is open, while "other programs" write into it.
class WorkspaceTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    // Stands before the workspace that is given it, so it outlives it.
    NoQuestions m_nobody;
    std::unique_ptr<Workspace> m_workspace;

    // The workspace is the subfolder "notes"; tests use the space beside it for things that must
    // lie outside.
    QString path(const QString &name) const { return m_folder->filePath(u"notes/"_s + name); }
    void write(const QString &name, const QString &text) const { writeScratchFile(path(name), text.toUtf8()); }
    NoteList &list() const { return m_workspace->list(); }
    NoteLibrary &library() const { return m_workspace->library(); }

    // Headers are skipped, so the result is the same with or without date groups.
    QString shown() const
    {
        QStringList titles;
        for (const NoteListItem &item : list().displayed().items) {
            if (item.kind == NoteListItem::Kind::Note)
                titles.append(item.note->title + (item.pinned ? u"*"_s : QString()));
        }
        return titles.join(u' ');
    }

private slots:
    void init()
    {
        // The settings outlast a Workspace. What one test chose would otherwise decide where the
        // next begins.
        for (const QString &key : {u"workspace.rootPath"_s, u"workspace.recentFolders"_s, u"list.groupByDate"_s, u"list.includeSubfolders"_s, u"attachments.folder"_s})
            Settings::shared().remove(key);
        m_folder = std::make_unique<QTemporaryDir>();
        write(u"c.md"_s, u"# c\n#仕事/予算\n- [ ] まだ\n"_s);
        write(u"b.md"_s, u"# b\n牛乳\n"_s);
        write(u"資料/a.md"_s, u"# a\n牛乳\n"_s);
        write(u"_Attachments/readme.md"_s, u"# 添付\n"_s);
        m_workspace = std::make_unique<Workspace>(m_nobody);
        QVERIFY(m_workspace->openFolder(m_folder->filePath(u"notes"_s)));
        // openFolder returns before the notes are read.
        QVERIFY(library().isLoading());
        // The files are written almost at the same moment; titles give an order that doesn't hang
        // on their dates.
        list().setSortKey(SortKey::Title);
        QTRY_COMPARE(shown(), u"a b c"_s);
        // The list can be complete while the scan still runs. A test that began then would mix its
        // own changes with the first look.
        QTRY_VERIFY(!library().isLoading());
    }
    // The workspace has to go while its folder exists: the next init() replaces m_folder, which
    // deletes the directory.
    void cleanup() { m_workspace.reset(); }

    void opensTheCurrentFolderFirst()
    {
        const QString before = QDir::currentPath();
        QVERIFY(QDir::setCurrent(m_folder->path()));
        Workspace workspace(m_nobody);
        workspace.show(m_folder->path(), {}, [](bool) {});
        // The current directory belongs to the whole process, so it is put back before the wait.
        // The root must be reached even though the directory has changed again.
        QDir::setCurrent(before);
        QTRY_COMPARE(workspace.root(), m_folder->path());
    }

    void countsFoldersAndTags()
    {
        // a, b and c; the readme lies among the attachments and is no note.
        QCOMPARE(library().activeCount(), 3);
        QCOMPARE(library().taskCount(), 1);
        QCOMPARE(library().unfiledCount(), 2);
        // c has just the nested tag 仕事/予算, which counts for 仕事 as well.
        QCOMPARE(library().tagCount(u"仕事"_s), 1);
        QCOMPARE(library().folderCount(path(u"資料"_s), true), 1);
        // 資料 alone: the folder of attachments isn't listed.
        QCOMPARE(library().folders().size(), 1);
        QCOMPARE(library().tags().value(0).name, u"仕事"_s);
        QVERIFY(library().note(path(u"b.md"_s)));
        QVERIFY(!library().note(path(u"_Attachments/readme.md"_s)));
    }

    void followsOtherPrograms()
    {
        write(u"d.md"_s, u"# d\n"_s);
        QTRY_COMPARE(shown(), u"a b c d"_s);
        // The same text and date under another name: the row must not lead to a path that is gone.
        QVERIFY(QFile::rename(path(u"d.md"_s), path(u"e.md"_s)));
        QTRY_VERIFY(list().displayed().rows.contains(path(u"e.md"_s)));
        QVERIFY(!list().displayed().rows.contains(path(u"d.md"_s)));
        QVERIFY(QFile::remove(path(u"e.md"_s)));
        list().setPlace(SidebarItem::folder(path(u"資料"_s)));
        m_workspace->togglePin(path(u"b.md"_s)); // written after the folder was looked at
        QTRY_VERIFY(QFileInfo::exists(path(u".vantu/pins.json"_s)));
        // Unpinned again, as the last check expects titles without stars.
        m_workspace->togglePin(path(u"b.md"_s));
        m_workspace->togglePin(path(u"資料/a.md"_s));
        QVERIFY(QDir().rename(path(u"資料"_s), path(u"ほか"_s)));
        // The list follows the folder it shows to its new name, and the pin goes along.
        QTRY_COMPARE(list().place(), SidebarItem::folder(path(u"ほか"_s)));
        QTRY_VERIFY(list().displayed().rows.contains(path(u"ほか/a.md"_s)));
        QVERIFY(m_workspace->isPinned(path(u"ほか/a.md"_s)));
        m_workspace->togglePin(path(u"ほか/a.md"_s));
        // With a dot before its name the folder is hidden, so the list falls back to all notes.
        // When the name comes back, the list returns to the folder, as the user hadn't chosen
        // another place.
        QVERIFY(QDir().rename(path(u"ほか"_s), path(u".ほか"_s)));
        QTRY_COMPARE(list().place(), SidebarItem{});
        QVERIFY(QDir().rename(path(u".ほか"_s), path(u"ほか"_s)));
        QTRY_COMPARE(list().place(), SidebarItem::folder(path(u"ほか"_s)));
        list().setPlace(SidebarItem{});
        QTRY_COMPARE(shown(), u"a b c"_s);
        QTRY_COMPARE(library().folders().value(0).name, u"ほか"_s);
    }

    void selectionGoesWithItsFolder()
    {
        write(u"資料/d.md"_s, u"# d\n"_s);
        list().setPlace(SidebarItem::folder(path(u"資料"_s)));
        QTRY_COMPARE(list().displayed().noteCount(), 2);
        list().selectNotes({path(u"資料/a.md"_s), path(u"資料/d.md"_s)});
        bool wasEmpty = false;
        // Looks at every change on the way: if the old paths went before the new ones came, the
        // list would be empty for a moment and the selection lost.
        connect(&list(), &NoteList::displayedChanged, this, [&] { wasEmpty |= list().displayed().noteCount() == 0; });
        m_workspace->files().rename(path(u"資料"_s), u"ほか"_s);
        QTRY_VERIFY(list().displayed().rows.contains(path(u"ほか/a.md"_s)));
        QCOMPARE(list().selectedNotes(), (QStringList{path(u"ほか/a.md"_s), path(u"ほか/d.md"_s)}));
        QVERIFY(!wasEmpty);
        // The lambda refers to a local variable, so it has to be cut off before the function
        // returns.
        list().disconnect(this);
    }

    void whatOthersMoveKeepsWhatPeopleChose()
    {
        const QString a = path(u"資料/a.md"_s), b = path(u"b.md"_s);
        m_workspace->setPinned({a, b}, true);
        list().setPlace(SidebarItem::folder(path(u"資料"_s)));
        // Each place has its own order. This one belongs to 資料, while all notes stay sorted by
        // title.
        list().setSortKey(SortKey::Created);
        list().setPlace(SidebarItem{});
        QTRY_COMPARE(shown(), u"a* b* c"_s);
        list().selectNotes({a, b});
        const qint64 id = (*library().note(a))->id;
        QSignalSpy moved(m_workspace.get(), &Workspace::itemsMoved);

        QVERIFY(QDir().rename(path(u"資料"_s), path(u"ほか"_s)));
        // The first move has to be recognised before the next is made, so that each is told for
        // itself.
        QTRY_COMPARE(moved.size(), 1);
        // A renamed folder is told as one move, not as one for each note in it.
        QCOMPARE(moved.first().first().value<QList<FileMover::Moved>>(), (QList<FileMover::Moved>{{path(u"資料"_s), path(u"ほか"_s)}}));
        // File name and folder change at once; the title b comes from the text and stays.
        QVERIFY(QDir().rename(b, path(u"ほか/d.md"_s)));
        QTRY_COMPARE(moved.size(), 2);
        QTRY_COMPARE(shown(), u"a* b* c"_s);
        QCOMPARE(list().selectedNotes(), (QStringList{path(u"ほか/a.md"_s), path(u"ほか/d.md"_s)}));
        // The same id shows that the note was carried over, not removed and added as a new one.
        QCOMPARE((*library().note(path(u"ほか/a.md"_s)))->id, id);
        list().setPlace(SidebarItem::folder(path(u"ほか"_s)));
        QCOMPARE(list().order().key, SortKey::Created);

        // What this program does itself is told once.
        m_workspace->files().rename(path(u"ほか"_s), u"資料"_s);
        QTRY_COMPARE(moved.size(), 3);
        // Time for the watcher to report the same rename, which would make a fourth signal.
        QTest::qWait(1000);
        QCOMPARE(moved.size(), 3);
    }

    void typedTextHoldsOverOlderScans()
    {
        // This scan may read b.md as it was before the edit below, and its result must not replace
        // what was typed.
        m_workspace->refresh();
        write(u"d.md"_s, u"# d\n"_s); // so that the scan has something to tell
        library().reread({path(u"d.md"_s)});
        library().edited(path(u"b.md"_s), u"# z\n新しい\n"_s);
        QTRY_COMPARE(shown(), u"a c d z"_s);
        write(u"e.md"_s, u"# e\n"_s);
        QTRY_COMPARE(shown(), u"a c d e z"_s); // not saved yet, though the file was read again since
        // The tags of typed text count as well, before anything is saved.
        library().edited(path(u"b.md"_s), u"# z\n#新しい\n"_s);
        QTRY_COMPARE(library().tagCount(u"新しい"_s), 1);

        // Nothing was saved, so after editing the file's own text holds again, and z turns back
        // into b once the folder is read.
        library().finishedEditing(path(u"b.md"_s));
        write(u"f.md"_s, u"# f\n"_s);
        QTRY_COMPARE(shown(), u"a b c d e f"_s);

        write(u"g.md"_s, u"# \n"_s);
        // The library hasn't heard of g.md yet. The typed title must survive the reading of the
        // file, whose own heading is empty.
        library().edited(path(u"g.md"_s), u"# gg\n"_s); // sooner than the new note is read
        QTRY_COMPARE(shown(), u"a b c d e f gg"_s);
    }

    void savedTextHoldsWhenOtherNotesAreRead()
    {
        // A library without a workspace, so this one learns of changes through the calls below
        // alone.
        NoteLibrary unwatched;
        unwatched.open(m_folder->filePath(u"notes"_s));
        QTRY_VERIFY(!unwatched.isLoading());
        const QString note = path(u"b.md"_s), text = u"# z\n"_s;
        write(u"b.md"_s, text);
        write(u"d.md"_s, u"# d\n"_s);
        // 50,000 lines take a while to go through, so the calls that follow pile up behind them.
        unwatched.edited(path(u"c.md"_s), u"# c\n"_s + u"- [ ] 牛乳\n"_s.repeated(50'000)); // keeps it busy
        unwatched.edited(note, text);
        // The date is the file's own, which lets the library tell that the text and the file
        // belong together.
        unwatched.saved(note, text, *FileDates::modified(note));
        unwatched.finishedEditing(note);
        unwatched.reread({path(u"d.md"_s)});
        QTRY_VERIFY(unwatched.note(path(u"d.md"_s)));
        // Not a check that waits: b.md isn't read again, so at the moment d appears the saved
        // title must already be there.
        QCOMPARE((*unwatched.note(note))->title, u"z"_s);
    }

    void whatALookFindsWhileAFolderMovesIsListed()
    {
        QVERIFY(QDir().mkpath(path(u"空"_s)));
        NoteLibrary unwatched;
        unwatched.open(m_folder->filePath(u"notes"_s));
        QTRY_VERIFY(!unwatched.isLoading());
        write(u"d.md"_s, u"# d\n"_s);
        unwatched.refresh();
        QVERIFY(QDir().rename(path(u"空"_s), path(u"箱"_s)));
        // The move is told while the look is under way. Its result can't be dropped for that, or
        // d.md would stay unlisted, as nothing else tells of it.
        unwatched.moved({{path(u"空"_s), path(u"箱"_s)}});
        QTRY_VERIFY(unwatched.note(path(u"d.md"_s)));
    }

    void aNoteThatIsRenamedWhileTheFolderIsFirstLookedThroughIsListedOnce()
    {
        const auto note = [](const QString &file) { return QList{NoteSummary::make(file, u"# x\n"_s, {}, {}, u"/r"_s)}; };
        NoteShelf shelf(u"/r"_s);
        shelf.add(note(u"/r/a.md"_s)); // as the index knew it
        // The shelf must know the note by its new path when the listing comes; otherwise a.md and
        // b.md would both stand there.
        shelf.move(MovedPaths({{u"/r/a.md"_s, u"/r/b.md"_s}}));
        shelf.add(note(u"/r/b.md"_s)); // as the drive lists it now
        QCOMPARE(shelf.contents.notes.size(), 1);
    }

    /// The drive lists it in its new place as a new file, with or without the old one, and may know no date of it.
    void aNoteThatIsMovedWhileTheFolderIsLookedThroughKeepsItsDate()
    {
        const FileTime old{1'500'000'000'000'000'000}, now = FileTime::now();
        const auto note = [](const QString &file, FileTime created) { return NoteSummary::make(file, u"# x\n"_s, created, created, u"/r"_s); };
        // Two starts: the shelf knows the old path alone, or a listing has already brought the new
        // one with its later date.
        for (const QList<NoteSummary> &before : {QList{note(u"/r/a.md"_s, old)}, QList{note(u"/r/a.md"_s, old), note(u"/r/b.md"_s, now)}}) {
            NoteShelf shelf(u"/r"_s);
            shelf.replace(before, 1, 0);
            shelf.move(MovedPaths({{u"/r/a.md"_s, u"/r/b.md"_s}}));
            // Where both were known, the older date wins over that of the new file.
            QCOMPARE(shelf.contents.notes.first()->created, old);
            // A later listing knows the new path alone, dated now. The shelf still has to answer
            // with the old date when the note's text is written.
            shelf.replace({note(u"/r/b.md"_s, now)}, 2, 0);
            QCOMPARE(shelf.written(u"/r/b.md"_s, u"# x\nまだ"_s, now)->created, old); // as it gets into the index
        }
    }

    void noteThatIsSavedAfterItsFileWasDeletedIsListedAgain()
    {
        // The library has to notice the loss first, so that saving adds the note anew instead of
        // updating it.
        QVERIFY(QFile::remove(path(u"b.md"_s)));
        QTRY_COMPARE(shown(), u"a c"_s);
        const QString text = u"# b\nまだ要る\n"_s;
        write(u"b.md"_s, text);
        library().saved(path(u"b.md"_s), text, *FileDates::modified(path(u"b.md"_s)));
        QTRY_COMPARE(shown(), u"a b c"_s);
    }

    void noteThatTheDriveRefusedIsListedLater()
    {
        const QString target = m_folder->filePath(u"d.md"_s);
        // A link to itself can't be followed, so opening it fails although the name is there.
        QVERIFY(QFile::link(target, target)); // to read it fails, and nobody tells when that has passed
        QVERIFY(QFile::link(target, path(u"d.md"_s)));
        write(u"e.md"_s, u"# e\n"_s);
        // e shows that the folder has been looked through while d.md couldn't be read.
        QTRY_COMPARE(shown(), u"a b c e"_s);
        QVERIFY(QFile::remove(target));
        writeScratchFile(target, "# d\n");
        // The target lies outside the workspace, so the note depends on another try, which may
        // take longer than the 5 seconds QTRY waits by default.
        QTRY_COMPARE_WITH_TIMEOUT(shown(), u"a b c d e"_s, 20'000);
    }

    void movedWorkspaceIsNotMadeAgain()
    {
        Settings::shared().set(u"list.groupByDate"_s, false); // would be written into a workspace without settings
        QVERIFY(QDir().rename(path({}), m_folder->filePath(u"moved"_s)));
        // The folder is reported as unreadable rather than empty, and the notes stay in the list.
        QTRY_VERIFY(m_workspace->library().unreadable().contains(m_workspace->root()));
        QVERIFY(!shown().isEmpty()); // it may come back
        // Becoming active is an occasion to write what is pending. That must not create the folder
        // at its old path, where a second, empty workspace would begin.
        m_workspace->becameActive();
        QVERIFY(!QFile::exists(path({})));
    }

    void filtersWhenTypingPauses()
    {
        QSignalSpy applied(&list(), &NoteList::searchApplied);
        for (const QString &text : {u"牛"_s, u"牛乳"_s, u"牛乳 a"_s, u"牛乳"_s})
            list().setSearchText(text);
        QTRY_COMPARE(shown(), u"a b"_s);
        // Four texts in a row, one search: the earlier ones are replaced before the pause is over.
        QCOMPARE(applied.size(), 1);
        list().setSearchTokens({SearchToken::tag(u"仕事"_s, u"仕事"_s)});
        // Text and tokens must both hold. c has the tag but no 牛乳, so nothing is left.
        QTRY_COMPARE(shown(), QString());
        // Showing a tag ends the search; with 牛乳 still there, c would stay hidden.
        list().showTag(u"仕事"_s);
        QTRY_COMPARE(shown(), u"c"_s);
        QVERIFY(list().searchText().isEmpty() && list().searchTokens().isEmpty());
    }

    /// Commands act on the selected notes: nobody may lose notes that aren't seen selected.
    void severalSelectedNotesAreAlwaysShown()
    {
        const QString a = path(u"資料/a.md"_s), b = path(u"b.md"_s), c = path(u"c.md"_s);
        list().selectNotes({a, b, c});
        list().setSearchText(u"牛乳"_s);
        // c is filtered out and leaves the selection, while two are still selected and shown.
        QTRY_COMPARE(list().selectedNotes(), (QStringList{a, b}));
        list().setPlace(SidebarItem::folder(path(u"資料"_s)));
        // Of the two just a is left here. A single rest isn't kept as a selection of several.
        QTRY_COMPARE(list().selectedNotes(), QStringList());
        list().closeSearch();
        list().setPlace(SidebarItem{});
        QTRY_COMPARE(shown(), u"a b c"_s);
        list().selectNotes({a, b});
        QVERIFY(QFile::remove(b));
        // The same when a file is deleted: a alone doesn't stay selected.
        QTRY_COMPARE(list().selectedNotes(), QStringList());
    }

    void onlySmallChangesOfOnePlaceAreAnimated()
    {
        QSignalSpy changed(&list(), &NoteList::displayedChanged);
        write(u"d.md"_s, u"# d\n"_s);
        QTRY_COMPARE(changed.size(), 1);
        // takeFirst also removes the signal, so the check below gets the one that came with the
        // change of place.
        QCOMPARE(changed.takeFirst()[0].toBool(), true);
        list().setPlace(SidebarItem{SidebarItem::Kind::Unfiled});
        QTRY_COMPARE(shown(), u"d b c"_s); // newest first, since each place has its own order
        // Another place means other rows altogether, so the flag is false.
        QCOMPARE(changed.takeFirst()[0].toBool(), false);
    }

    void pinsAndOrdersAreShared()
    {
        m_workspace->togglePin(path(u"c.md"_s));
        QVERIFY(m_workspace->isPinned(path(u"c.md"_s)));
        QTRY_COMPARE(shown(), u"c* a b"_s);
        const QString root = m_workspace->root();
        // Pins are stored relative to the root, so that they hold on computers where the folder
        // lies elsewhere.
        QTRY_COMPARE(PinStore::load(root), QSet<QString>{u"c.md"_s});

        // Another computer pins one more, and changes the order.
        PinStore::save({u"c.md"_s, u"b.md"_s}, root);
        // "all" is the key of all notes. Titles downwards apply within the pinned ones and within
        // the rest: c* b*, then a.
        ViewOptionsStore::save({{u"all"_s, {SortKey::Title, false}}}, root);
        QTRY_COMPARE(shown(), u"c* b* a"_s);
        // A path outside the workspace is passed over and doesn't keep the others from being
        // unpinned.
        m_workspace->setPinned({path(u"b.md"_s), path(u"c.md"_s), u"/elsewhere.md"_s}, false);
        QTRY_COMPARE(PinStore::load(root), QSet<QString>());

        // Some computers write "が" as "か" and its mark, in names as well.
        const QString apart = u"か\u3099.md"_s;
        write(u"が.md"_s, u"# が\n"_s);
        write(u"別/"_s + apart, u"# 別\n"_s);
        // The forms are crossed on purpose: the pin is apart where the file name is in one piece,
        // and the other way round. Both must still find their notes.
        PinStore::save({apart, u"別/が.md"_s}, root);
        QTRY_VERIFY(m_workspace->isPinned(path(u"が.md"_s)) && m_workspace->isPinned(path(u"別/"_s + apart)));
        QTRY_VERIFY(shown().contains(u"が*"_s) && shown().contains(u"別*"_s));
        // A move to an empty path means that the file is gone, and its pin with it. The other pin
        // is stored in one piece although it was given apart.
        m_workspace->pins().move({{path(u"別/"_s + apart), path(u"資料/"_s + apart)}, {path(u"が.md"_s), {}}});
        QTRY_COMPARE(PinStore::load(root), QSet<QString>{u"資料/が.md"_s});
        m_workspace->setPinned({path(u"資料/"_s + apart)}, false);

        m_workspace->setPinned({path(u"資料/a.md"_s), path(u"b.md"_s)}, true);
        // Moving a folder takes along the pins of the notes below it.
        m_workspace->pins().move({{path(u"資料"_s), path(u"別/資料"_s)}, {path(u"b.md"_s), {}}});
        QTRY_COMPARE(PinStore::load(root), QSet<QString>{u"別/資料/a.md"_s});

        list().setSortKey(SortKey::Modified); // as without a choice: nothing to store
        // An order equal to the default takes its entry out of the table instead of being stored.
        QCOMPARE(list().order(), ViewOptions());
        QTRY_COMPARE(ViewOptionsStore::load(root), ViewOptionsStore::Table());
    }

    void whatAFailingDriveRefusedGoesIntoTheSharedFilesSoon()
    {
        const QString root = m_workspace->root();
        list().setGroupsByDate(false);
        // Written out before the calls begin to fail, so that the failure concerns the shared
        // files.
        Settings::shared().flush(); // this computer's own disk is well
        // From here until it is set back, pinning and sorting have to cope with a disk that
        // refuses them.
        SystemCalls::failing = SystemCalls::Everything;
        m_workspace->setPinned({path(u"c.md"_s)}, true);
        list().setSortAscending(false);
        QTest::qWait(700); // settings aren't written at once
        // Another occasion to write, still during the failure; it must not make the program forget
        // what is pending.
        m_workspace->becameActive();
        QTest::qWait(100);
        SystemCalls::failing = SystemCalls::Nothing;
        // The list kept the choices all along: c pinned, the rest downwards.
        QTRY_COMPARE(shown(), u"c* b a"_s);
        // The refused changes are tried again after a while, hence the longer limits here and
        // below.
        QTRY_COMPARE_WITH_TIMEOUT(PinStore::load(root), QSet<QString>{u"c.md"_s}, 15'000);
        QTRY_COMPARE_WITH_TIMEOUT(ViewOptionsStore::load(root)->value(u"all"_s), (ViewOptions{SortKey::Title, false}), 15'000);
        QTRY_VERIFY_WITH_TIMEOUT(SharedSettings::read(root)->toObject().value("list.groupByDate"_L1) == false, 15'000);
        // What the shared file said before hasn't come back over the choice made here.
        QVERIFY(!list().groupsByDate());
    }

    void whatTheSharedFilesCouldntTakeTheyGetAfterTheNextStart()
    {
        const QString root = m_workspace->root();
        m_workspace->setPinned({path(u"b.md"_s)}, true);
        m_workspace->saveOrPreserveAll();
        const QStringList files{u"pins.json"_s, u"view-options.json"_s, u"settings.json"_s};
        for (const QString &file : files) { // they can neither be read nor written
            QFile::remove(path(u".vantu/"_s + file));
            // iCloud Drive leaves a file named like ".pins.json.icloud" in place of one that isn't
            // downloaded. The real content is elsewhere, so the file can't be taken for missing
            // and written anew.
            write(u".vantu/."_s + file + u".icloud"_s, {});
        }
        // Four changes that the shared files can't take: c pinned, b unpinned, titles downwards,
        // no date groups.
        m_workspace->setPinned({path(u"c.md"_s)}, true);
        m_workspace->setPinned({path(u"b.md"_s)}, false);
        list().setSortAscending(false);
        list().setGroupsByDate(false);
        m_workspace->saveOrPreserveAll();
        // The new workspace is made before the old one is destroyed, so the changes must have been
        // put away by the line above.
        m_workspace = std::make_unique<Workspace>(m_nobody);
        QVERIFY(m_workspace->openFolder(root)); // nor at the next start
        // A second start without access: the changes have to be kept on, not given up after one
        // try.
        m_workspace->saveOrPreserveAll();
        m_workspace.reset();

        for (const QString &file : files)
            QVERIFY(QFile::remove(path(u".vantu/."_s + file + u".icloud"_s)));
        // Meanwhile the other computer has pinned a and kept b. The changes are applied to that,
        // not the whole old set: {b, a} with c and without b gives {c, a}.
        PinStore::save({u"b.md"_s, u"資料/a.md"_s}, root); // by another computer
        ViewOptionsStore::save({{u"unfiled"_s, {SortKey::Title, true}}}, root);
        write(u".vantu/settings.json"_s, u"{\"list.groupByDate\": true, \"other\": 1}"_s);
        m_workspace = std::make_unique<Workspace>(m_nobody);
        QVERIFY(m_workspace->openFolder(root));
        QTRY_COMPARE(shown(), u"c* a* b"_s);
        QTRY_COMPARE(PinStore::load(root), (QSet<QString>{u"c.md"_s, u"資料/a.md"_s}));
        // The order of "unfiled" comes from the other side and stays; just "all" is added.
        QTRY_COMPARE(ViewOptionsStore::load(root), (ViewOptionsStore::Table{{u"all"_s, {SortKey::Title, false}}, {u"unfiled"_s, {SortKey::Title, true}}}));
        // The setting changed here wins over the one in the file, and the unknown key "other" is
        // left as it was.
        QTRY_COMPARE(SharedSettings::read(root)->toObject(), (QJsonObject{{u"list.groupByDate"_s, false}, {u"other"_s, 1}}));
        QVERIFY(!list().groupsByDate());

        m_workspace->saveOrPreserveAll();
        // Everything is unpinned from outside. If the kept changes were applied once more, c would
        // be pinned again.
        PinStore::save({}, root);
        m_workspace = std::make_unique<Workspace>(m_nobody);
        QVERIFY(m_workspace->openFolder(root)); // nothing comes twice
        QTRY_COMPARE(shown(), u"c b a"_s);
        QCOMPARE(PinStore::load(root), QSet<QString>());
    }

    void settingsOfTheFolderHold()
    {
        list().setSortKey(SortKey::Title);
        write(u".vantu/settings.json"_s, u"{\"list.includeSubfolders\": false, \"attachments.folder\": \"資料\"}"_s);
        // A change of the file takes effect while the folder is open.
        QTRY_VERIFY(!list().includesSubfolders());
        QTRY_COMPARE(shown(), u"b c"_s); // a folder of attachments holds no notes
        // A folder for attachments that leads out of the workspace isn't taken. 資料 holds notes
        // again, so a returns.
        write(u".vantu/settings.json"_s, u"{\"list.includeSubfolders\": true, \"attachments.folder\": \"../..\"}"_s);
        QTRY_COMPARE(shown(), u"a b c"_s);
    }

    void switchesFolders()
    {
        const QString first = m_workspace->root();
        const QString second = m_folder->filePath(u"second"_s);
        QDir().mkpath(second);
        QVERIFY(QFile::copy(path(u"b.md"_s), second + u"/x.md"_s));
        m_workspace->refresh(); // its result comes too late
        // The slash at the end isn't kept: the root is compared without it further down.
        QVERIFY(m_workspace->openFolder(second + u"/"_s));
        QTRY_COMPARE(shown(), u"b"_s);
        QTRY_VERIFY(!library().isLoading());
        // One note, so nothing of the first folder's late scan got into this library.
        QCOMPARE(library().notes().size(), 1);
        // The folder that was left is among the recent ones, the open one isn't.
        QCOMPARE(m_workspace->recentFolders(), QStringList{first});

        Workspace next(m_nobody);
        // Another Workspace finds the folder through the shared settings, as after a restart.
        next.restore();
        QCOMPARE(next.root(), second);
        QVERIFY(QDir(second).removeRecursively());
        Workspace later(m_nobody);
        later.restore();
        // A folder that is gone isn't opened or made again; its path is kept as missing.
        QCOMPARE(later.root(), QString());
        QCOMPARE(later.missingRoot(), second);
        QVERIFY(QDir().mkpath(second)); // its stick is plugged in
        // As soon as it exists again, it is opened without another call.
        QTRY_COMPARE(later.root(), second);
    }
};

QTEST_GUILESS_MAIN(WorkspaceTest)
#include "WorkspaceTest.moc"
