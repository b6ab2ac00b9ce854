/*
 * Builds a small folder of notes, has the workspace move, rename, archive, trash or restore some
 * of them, and compares the files, links, titles and open notes that result. A test starts with
 * open(), asks m_workspace for something, lets finish() drain the background work and then reads
 * the disk itself, past the library; undo() and redo() contain that wait. Several tests make the
 * drive fail through SystemCalls or keep back the turn of the LinkRewriter, to see what happens to
 * requests that pile up meanwhile. What they set in SystemCalls is static and has to be put back
 * before the next test.
 */
#include "base/AppFolders.h"
#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FolderSync.h"
#include "base/RescueCopy.h"
#include "base/Settings.h"
#include "core/notes/NotePaths.h"
#include "core/notes/StateFile.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/NoteRewrite.h"
#include "core/workspace/RescuedTexts.h"
#include "core/workspace/Workspace.h"
#include "tests/base/PowerCut.h"
#include "tests/base/ScratchFile.h"
#include "tests/base/SystemCalls.h"
#include "tests/core/session/MemoryEditor.h"
#include "tests/core/workspace/Agreeing.h"

#include <QDir>
#include <QDirIterator>
#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

/// What is done to notes and folders as files, and taken back.
class FileOperationsTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    // Stands above m_workspace, which is built with it: members are destroyed from the last to the
    // first, so whoever answers the questions outlives the workspace that asks them.
    Agreeing m_user;
    std::unique_ptr<Workspace> m_workspace;
    MemoryEditor *m_editor = nullptr; ///< of the note that was opened last for the first time

    // The notes lie one level below the temporary folder, which leaves room beside them for files
    // that don't belong to the workspace, such as "../others". path({}) ends with a slash; callers
    // that need the folder without it chop one character.
    QString path(const QString &name) const { return m_folder->filePath(u"notes/"_s + name); }
    QStringList paths(QStringList names) const
    {
        for (QString &name : names)
            name = path(name);
        return names;
    }
    void write(const QString &name, const QByteArray &text) const { writeScratchFile(path(name), text); }
    // A missing file gives "(none)", so that it can be told from an empty one.
    QString read(const QString &name) const
    {
        QFile file(path(name));
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : u"(none)"_s;
    }
    /// All files in order, but for the program's own.
    QString files() const
    {
        // Hidden files are included, so what is in .trash shows too. Empty folders don't, and
        // tests that care about them have to look for them separately.
        QStringList names;
        QDirIterator items(path({}), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (items.hasNext())
            names.append(NotePaths::relative(items.next(), m_workspace->root()));
        names.removeIf([](const QString &name) { return name.startsWith(u".vantu"); });
        names.sort();
        return names.join(u' ');
    }
    FileOperations &operations() const { return m_workspace->files(); }
    OpenNotes &notes() const { return m_workspace->openNotes(); }
    QString active() const { return notes().active() ? NotePaths::relative(notes().active()->file(), m_workspace->root()) : QString(); }
    void undo() const
    {
        m_workspace->undoManager().undo();
        finish();
    }
    void redo() const
    {
        m_workspace->undoManager().redo();
        finish();
    }
    /// Until all is on the disk, links included.
    void finish() const
    {
        operations().finish();
        notes().links().finish();
        notes().finishWork();
        QCoreApplication::processEvents();
    }
    // When a QTRY_ macro fails in a helper, it leaves only the helper; the test itself goes on
    // with its next line.
    void waitForNotes(int count) const { QTRY_COMPARE(m_workspace->library().notes().size(), count); }

    void open(const QMap<QString, QByteArray> &files)
    {
        for (const auto &[name, text] : files.asKeyValueRange())
            write(name, text);
        // With a workspace still there, the new one is built first and the old one destroyed by
        // the assignment, both before the folder is opened. open({}) writes no files and so stands
        // for the next start of the program on what is there.
        m_workspace = std::make_unique<Workspace>(m_user);
        // Has to come before a note is opened, since this is how m_editor gets to point to the
        // editor that the tests type in.
        notes().editorFactory = MemoryEditor::factory(m_editor);
        QVERIFY(m_workspace->openFolder(m_folder->filePath(u"notes"_s)));
        QTRY_VERIFY(!m_workspace->library().isLoading());
    }

private slots:
    void init()
    {
        // Settings outlive a workspace. Without this, a new one could find the folder and the note
        // of the test before, which are gone.
        for (const QString &key : {u"workspace.rootPath"_s, u"workspace.lastNote"_s})
            Settings::shared().remove(key);
        m_folder = std::make_unique<QTemporaryDir>();
        m_user.asked.clear();
        QDir().mkpath(path({}));
    }
    void cleanup()
    {
        // A test may have given up its workspace itself, or failed before it had one.
        if (m_workspace)
            m_workspace->saveOrPreserveAll();
        m_workspace.reset();
    }

    void moveAndUndo()
    {
        // 先/a.md takes the name that the moved note would have, so it becomes "a 2.md" there.
        open({{u"仕事/a.md"_s, "# a\n![](図.png) [b](b.md) [c](../c.md)\n"}, {u"仕事/b.md"_s, "# b\n"}, {u"仕事/図.png"_s, "x"}, {u"c.md"_s, "[a](仕事/a.md)\n"}, {u"先/a.md"_s, "# 別\n"}});
        m_workspace->setPinned(paths({u"仕事/a.md"_s}), true);
        notes().open(path(u"仕事/a.md"_s));
        operations().move(paths({u"仕事/a.md"_s, u"仕事/図.png"_s}), path(u"先"_s)); // only notes are moved
        // The move is asked for but not waited for yet. The word must reach the file at its new
        // place, together with the changed links.
        m_editor->typeAtEnd(u"続き"_s);
        finish();
        QCOMPARE(files(), u"c.md 仕事/b.md 仕事/図.png 先/a 2.md 先/a.md"_s);
        QCOMPARE(active(), u"先/a 2.md"_s);
        QCOMPARE(notes().active()->text(), u"# a\n![](../仕事/図.png) [b](../仕事/b.md) [c](../c.md)\n続き"_s);
        QCOMPARE(read(active()), notes().active()->text());
        QCOMPARE(read(u"c.md"_s), u"[a](先/a%202.md)\n"_s);
        QVERIFY(m_workspace->isPinned(path(active())));

        undo();
        QCOMPARE(active(), u"仕事/a.md"_s);
        QCOMPARE(read(active()), u"# a\n![](図.png) [b](b.md) [c](../c.md)\n続き"_s);
        QCOMPARE(read(u"c.md"_s), u"[a](仕事/a.md)\n"_s);
        // Undoing has freed this name, and now somebody else takes it. Redoing must not overwrite
        // that file: " 2" is appended to "a 2", which gives "a 2 2.md".
        write(u"先/a 2.md"_s, "# 他所から\n");
        redo();
        QCOMPARE(active(), u"先/a 2 2.md"_s);
        QCOMPARE(read(u"先/a 2.md"_s), u"# 他所から\n"_s);

        const QString before = files();
        // None of these can be done: a folder into one below itself or into itself, a note to
        // where it already is, the root, the folder above it, and _Archive. They are dropped
        // without a question.
        operations().move(paths({u"先"_s}), path(u"先/内"_s));
        operations().move(paths({u"先"_s, u"先/a.md"_s}), path(u"先"_s));
        operations().move({m_workspace->root(), m_folder->path(), path(u"_Archive"_s)}, path(u"先"_s));
        finish();
        QCOMPARE(files(), before);
        QVERIFY(m_user.asked.isEmpty());
    }

    /// Links alone don't tell what they said: some led nowhere, and meet a file of that name in the other folder.
    void aPowerCutLeavesNoDeadLinkAndNoNoteTwice()
    {
        open({{u"a.md"_s, "# a\n"}, {u"b.md"_s, "# b\n"}, {u"n.md"_s, "[](a.md) [](b.md)"}, {u"sub/c.md"_s, "# c\n"}});
        PowerCut cut;
        // What open() wrote has to count as safely on the disk, or the cut would seem to lose
        // files that nobody has moved yet.
        synchroniseFolder(path({}));
        QByteArray record; // when the first of them moves
        QString lost;
        bool isSettled = false; // when links follow
        // Runs before system calls and asks each time what would be left if the power failed now.
        // A name has to be found in the old or the new folder at each of these moments.
        SystemCalls::before = [&] {
            const auto above = cut.leaves(m_folder->filePath(u"notes"_s)), below = cut.leaves(path(u"sub"_s));
            // Taken at the first moment when a.md has left its place. The record must be on the
            // disk by then and name both moves, though b.md may not have moved yet.
            if (record.isNull() && !QFile::exists(path(u"a.md"_s)))
                record = cut.leaves(AppFolders::state() + u"/moves"_s).values().join();
            for (const QString &name : {u"a.md"_s, u"b.md"_s}) {
                if (!above.contains(name) && !below.contains(name))
                    lost = name;
            }
            // Is set anew as long as n.md has its old links, so the value that stays is that of
            // the last look before they changed: the move of b.md must have been certain by then.
            if (read(u"n.md"_s) == u"[](a.md) [](b.md)"_s)
                isSettled = below.contains(u"b.md"_s) && !above.contains(u"b.md"_s);
        };
        // The workspace goes first because its threads still run into the callback, which uses the
        // variables above.
        const auto noMore = qScopeGuard([this] {
            m_workspace.reset(); // it may still be reading notes
            SystemCalls::before = nullptr;
        });
        operations().move(paths({u"a.md"_s, u"b.md"_s}), path(u"sub"_s));
        finish();
        QCOMPARE(read(u"n.md"_s), u"[](sub/a.md) [](sub/b.md)"_s);
        QVERIFY2(record.contains("sub/a.md") && record.contains("sub/b.md"), record.constData());
        QCOMPARE(lost, QString());
        QVERIFY(isSettled);
    }

    void undoingGivesBackWhatNotesSaid()
    {
        // The links are written in unusual ways, such as "./b.md" in angle brackets or [[X]] for
        // x.md. Links worked out anew from the paths would lead to the same notes but read
        // differently, so undoing has to give back the very texts.
        const QMap<QString, QByteArray> before{{u"仕事/a.md"_s, "[x](x.md) [[X]] [b](<./b.md>) [[仕事/b]] [[b]]\n"}, {u"仕事/b.md"_s, "# b\n"}, {u"先/x.md"_s, "# x\n"},
                                               {u"先/b.md"_s, "# 別\n"}, {u"c.md"_s, "![](./仕事/a.md) [[A]] [x](先/a.md)\n"}, {u"d.md"_s, "[a](仕事/a.md)\n"}};
        open(before);
        const auto texts = [this, &before] {
            QMap<QString, QByteArray> texts;
            for (const QString &name : before.keys())
                texts.insert(name, read(name).toUtf8());
            return texts;
        };
        // The first round has 仕事/a.md closed, the second has it open in an editor, which takes
        // another way through the program. Both end with the texts of the beginning, so the second
        // can build on the first.
        for (const bool isOpen : {false, true}) {
            if (isOpen)
                notes().open(path(u"仕事/a.md"_s));
            operations().move(paths({u"仕事/a.md"_s}), path(u"先"_s));
            finish();
            const QString moved = read(u"先/a.md"_s);
            QVERIFY(moved.contains(u"../仕事/b.md"_s));
            undo();
            QCOMPARE(texts(), before);
            redo();
            QCOMPARE(read(u"先/a.md"_s), moved);
            undo();
            QCOMPARE(texts(), before);
        }
        operations().move(paths({u"仕事/a.md"_s}), path(u"先"_s));
        finish();
        // The old place is taken, so the note comes back as "a 2.md". Giving back the old text of
        // d.md would make its link lead to the other file.
        write(u"仕事/a.md"_s, "# 他所から\n");
        undo(); // to another name, which links have to say
        QCOMPARE(read(u"d.md"_s), u"[a](仕事/a%202.md)\n"_s);
    }

    void whoWritesOnHoldsNothingUp()
    {
        open({{u"a.md"_s, "# a\n"}, {u"先/d.md"_s, "[[a]]\n"}});
        notes().open(path(u"a.md"_s));
        DocumentSession *const note = notes().active();
        // Types a letter and saves. Connected to saved() below, it starts over after each saving,
        // so the note isn't at rest until the connection is cut. The connection is queued, so that
        // the next round doesn't begin inside the signal of the last.
        const auto writeOn = [this, note] {
            m_editor->typeAtEnd(u"x"_s);
            note->saveNow();
        };
        const auto writing = connect(note, &DocumentSession::saved, this, writeOn, Qt::QueuedConnection);
        writeOn();
        // The move and three names are asked for while the note is busy, all by its old path. The
        // last name wins: b, then a, then c gives 先/c.md, with the title and the link in d.md
        // following.
        operations().move(paths({u"a.md"_s}), path(u"先"_s));
        m_workspace->naming().editNote(path(u"a.md"_s));
        m_workspace->naming().finishNote(m_workspace->naming().note(), u"b"_s, u"a"_s);
        QCOMPARE(operations().nameToCome(path(u"a.md"_s)), u"b"_s);
        operations().rename(path(u"a.md"_s), u"a"_s);
        operations().rename(path(u"a.md"_s), u"c"_s);
        QTRY_COMPARE(active(), u"先/c.md"_s);
        disconnect(writing);
        QCoreApplication::processEvents(); // what was to be written then
        finish();
        QCOMPARE(files(), u"先/c.md 先/d.md"_s);
        QVERIFY(note->text().startsWith(u"# c\nx"_s));
        QTRY_COMPARE(read(u"先/c.md"_s), note->text());
        QCOMPARE(read(u"先/d.md"_s), u"[[c]]\n"_s);
    }

    void aNoteThatIsOnlyReadGetsNoTitleWhenItMoves()
    {
        open({{u"a.md"_s, "[b](b.md)\n"}, {u"b.md"_s, "# b\n"}, {u"先/c.md"_s, "# c\n"}});
        // a.md has no heading. The editor shows "# a" above the text, but as long as nobody types,
        // the file only gets its new link; the heading is written with the first real change, as
        // the end of the test shows.
        notes().open(path(u"a.md"_s));
        operations().move(paths({u"a.md"_s}), path(u"先"_s));
        finish();
        QCOMPARE(read(u"先/a.md"_s), u"[b](../b.md)\n"_s);
        QCOMPARE(notes().active()->text(), u"# a\n\n[b](../b.md)\n"_s);
        m_editor->typeAtEnd(u"c"_s);
        finish();
        notes().saveAll();
        finish();
        QCOMPARE(read(u"先/a.md"_s), u"# a\n\n[b](../b.md)\nc"_s);
    }

    void nothingIsThrownAwayThroughALink()
    {
        write(u"../others/theirs.md"_s, "# theirs\n");
        const QString others = m_folder->filePath(u"others"_s);
        const auto untouched = [&others] { return QDir(others).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot) == QStringList(u"theirs.md"_s); };
        open({{u"仕事/a.md"_s, "# a\n"}, {u"仕事/b.md"_s, "# b\n"}, {u"先/内/c.md"_s, "# c\n"}, {u".trash/先/z.md"_s, "# z\n"}});
        // Made after open(), which creates the folder .trash/先 that the second link lies in. Both
        // links stand where the trash would put the files of 仕事 and 先/内.
        QVERIFY(QFile::link(others, path(u".trash/仕事"_s)) && QFile::link(others, path(u".trash/先/内"_s)));
        operations().trash(path(u"仕事/a.md"_s));
        finish();
        operations().trash(path(u"仕事"_s));
        finish();
        operations().trash(path(u"先"_s));
        finish();
        QVERIFY(untouched());
        // Where a link has the name, the trash makes a folder with " 2" instead of going through
        // it: 仕事 2 and 内 2. The real folder .trash/先 is used as it is. The second thing from 仕事
        // joins the first in 仕事 2.
        QCOMPARE(files(), u".trash/仕事 2/a.md .trash/仕事 2/b.md .trash/先/z.md .trash/先/内 2/c.md"_s);
        undo();
        QCOMPARE(read(u"先/内/c.md"_s), u"# c\n"_s);

        // Now the whole trash is a link to somewhere else. Throwing away and emptying each lead to
        // one entry in asked, and neither touches a file.
        QVERIFY(QDir(path(u".trash"_s)).removeRecursively() && QFile::link(others, path(u".trash"_s)));
        m_user.asked.clear();
        operations().trash(path(u"先/内/c.md"_s));
        finish();
        operations().emptyTrash();
        finish();
        QTRY_COMPARE(m_user.asked.size(), 2);
        QVERIFY(untouched());
        QCOMPARE(read(u"先/内/c.md"_s), u"# c\n"_s);
    }

    void notesFromElsewhereKeepTheirLinks()
    {
        for (const QString &name : {u"closed.md"_s, u"open.md"_s}) {
            write(u"../others/"_s + name, "# x\n[[a]]\n");
            // The target is relative to the folder of the link, so both lead to the folder beside
            // the root, outside the workspace.
            QVERIFY(QFile::link(u"../others/"_s + name, path(name)));
        }
        open({{u"a.md"_s, "# a\n"}, {u"c.md"_s, "[[a]]\n"}});
        notes().open(path(u"open.md"_s));
        operations().rename(path(u"a.md"_s), u"b"_s);
        finish();
        QCOMPARE(read(u"c.md"_s), u"[[b]]\n"_s);
        QCOMPARE(read(u"closed.md"_s), u"# x\n[[a]]\n"_s);
        QCOMPARE(read(u"open.md"_s), u"# x\n[[a]]\n"_s);
        // Two notes kept their old link, but the user hears of it once.
        QCOMPARE(m_user.asked.size(), 1);
        for (const QString &name : {u"closed"_s, u"open"_s}) { // their names are the user's affair
            operations().rename(path(name + u".md"_s), name + u'2');
            finish();
            QCOMPARE(read(name + u"2.md"_s), u"# "_s + name + u"2\n[[a]]\n"_s);
        }
    }

    void folderWithLinksToAndFromIt()
    {
        open({{u"目次.md"_s, "![](仕事/図.png) [x](仕事/x.md) [[x]]\n"}, {u"仕事/x.md"_s, "[目次](../目次.md) [y](y.md) ![](図.png)\n"},
              {u"仕事/y.md"_s, "文だけ\n"}, {u"仕事/図.png"_s, "x"}, {u"先/空"_s, ""}});
        // y.md has no links, so nothing in it has to change when its folder moves. Its date tells
        // whether it was rewritten all the same.
        const auto untouched = FileDates::of(path(u"仕事/y.md"_s));
        m_workspace->list().setPlace(SidebarItem::folder(path(u"仕事"_s)));
        operations().move(paths({u"仕事"_s}), path(u"先"_s));
        finish();
        QCOMPARE(read(u"目次.md"_s), u"![](先/仕事/図.png) [x](先/仕事/x.md) [[x]]\n"_s);
        QCOMPARE(read(u"先/仕事/x.md"_s), u"[目次](../../目次.md) [y](y.md) ![](図.png)\n"_s);
        QCOMPARE(FileDates::of(path(u"先/仕事/y.md"_s)), untouched);
        QCOMPARE(m_workspace->list().place(), SidebarItem::folder(path(u"先/仕事"_s)));

        // The line break becomes a space and the spaces around the name go, which gives "私 事",
        // written as 私%20事 in links.
        m_workspace->naming().finishFolder(path(u"先/仕事"_s), u" 私\n事 "_s);
        finish();
        QCOMPARE(read(u"目次.md"_s), u"![](先/私%20事/図.png) [x](先/私%20事/x.md) [[x]]\n"_s);
        // Takes back the naming alone. The move before it is a step of its own, so the folder
        // stays in 先.
        undo();
        QCOMPARE(files(), u"先/仕事/x.md 先/仕事/y.md 先/仕事/図.png 先/空 目次.md"_s);
    }

    void pinnedNotesNeverStandAmongTheOthers()
    {
        open({{u"a.md"_s, "# a\n"}, {u"b.md"_s, "# b\n"}});
        const NoteList &list = m_workspace->list();
        m_workspace->setPinned(paths({u"b.md"_s}), true);
        QTRY_COMPARE(list.displayed().pinned.size(), 1);
        connect(&m_workspace->pins(), &Pins::changed, this, [] { QTest::qSleep(50); }); // the list is quicker than whoever hears of it next
        // a.md is the only note without a pin, so 2 at any moment would mean that the pinned note
        // stood among the others while its name changed or it was archived.
        qsizetype most = 0;
        connect(&list, &NoteList::displayedChanged, this, [&] { most = std::max(most, list.displayed().others.size()); });
        operations().rename(path(u"b.md"_s), u"c"_s);
        QTRY_VERIFY(list.displayed().rows.contains(path(u"c.md"_s)));
        finish();
        operations().archive(paths({u"c.md"_s}));
        QTRY_VERIFY(list.displayed().pinned.isEmpty());
        // The slot writes to a local variable, but its context is the test object, which lives on;
        // the connection has to go before the method ends.
        disconnect(&list, nullptr, this, nullptr);
        disconnect(&m_workspace->pins(), nullptr, this, nullptr);
        QCOMPARE(most, 1);
    }

    void aTitleNamesTheFileOfANoteThatIsPutAwayAtOnce()
    {
        open({{u"a.md"_s, "# a\n"}, {u"l.md"_s, "[[a]]"}});
        notes().open(path(u"a.md"_s));
        // The new title isn't saved when the note is archived right after. The file must get its
        // name from it on the way, and the link in l.md has to follow.
        m_editor->setText(u"# 題\n"_s);
        operations().archive(paths({u"a.md"_s}));
        finish();
        QCOMPARE(files(), u"_Archive/題.md l.md"_s);
        // Takes back the archiving but not the name, since the title still says 題.
        undo();
        QCOMPARE(files(), u"l.md 題.md"_s);
        QCOMPARE(read(u"l.md"_s), u"[[題]]"_s);
    }

    void trashingTakesOnlyWhatItMoved()
    {
        open({{u"仕事/a.md"_s, "a"}, {u"仕事/b.md"_s, "# b\n![](図.png)"}, {u"仕事/図.png"_s, "x"}, {u"c.md"_s, "[b](仕事/b.md)"}});
        m_workspace->setPinned(paths({u"仕事/b.md"_s}), true);
        // Puts a.md into .trash/仕事, where the rest of its folder follows later. Undoing the second
        // step must leave it there.
        operations().trash(path(u"仕事/a.md"_s));
        finish();
        notes().open(path(u"仕事/b.md"_s));
        m_editor->typeAtEnd(u"続き"_s);
        m_workspace->list().setPlace(SidebarItem::folder(path(u"仕事"_s)));
        operations().trashFolder(path(u"仕事"_s));
        finish();
        QTRY_COMPARE(m_workspace->list().place(), SidebarItem{});
        // Only the folder was asked about. A single note goes to the trash without a question.
        QCOMPARE(m_user.asked, QStringList{u"フォルダ「仕事」を削除してもよろしいですか？|すべてのメモとサブフォルダが削除されます。"_s});
        QCOMPARE(files(), u".trash/仕事/a.md .trash/仕事/b.md .trash/仕事/図.png c.md"_s);
        QVERIFY(!notes().active() && m_workspace->pins().all().isEmpty());
        undo();
        QCOMPARE(files(), u".trash/仕事/a.md c.md 仕事/b.md 仕事/図.png"_s);
        QCOMPARE(read(u"仕事/b.md"_s), u"# b\n![](図.png)続き"_s);
        QVERIFY(m_workspace->isPinned(path(u"仕事/b.md"_s)));
        redo();
        QCOMPARE(files(), u".trash/仕事/a.md .trash/仕事/b.md .trash/仕事/図.png c.md"_s);

        // Back into a folder that lives again: undoing this leaves the others alone.
        write(u"仕事/新.md"_s, "新");
        operations().restore(paths({u".trash/仕事"_s}));
        finish();
        QCOMPARE(files(), u"c.md 仕事/a.md 仕事/b.md 仕事/図.png 仕事/新.md"_s);
        // The folder existed when the others came back into it, so 新.md stays where it is and only
        // the three restored files return to the trash.
        undo();
        QCOMPARE(files(), u".trash/仕事/a.md .trash/仕事/b.md .trash/仕事/図.png c.md 仕事/新.md"_s);

        // What it held has gone before: nothing moves, and the folder is gone all the same.
        m_workspace->list().setPlace(SidebarItem::folder(path(u"仕事"_s)));
        operations().trash(path(u"仕事/新.md"_s));
        operations().trashFolder(path(u"仕事"_s));
        finish();
        QVERIFY(!QFileInfo::exists(path(u"仕事"_s)));
        QTRY_COMPARE(m_workspace->list().place(), SidebarItem{});
    }

    void aFolderOfUsedFilesIsAskedAbout()
    {
        open({{u"素材/図.png"_s, "x"}, {u"素材/表.xlsx"_s, "x"}, {u"余り/他.png"_s, "x"}, {u"仕事/a.md"_s, "# a\n![](b.png)"}, {u"仕事/b.png"_s, "x"},
              {u"c.md"_s, "![](素材/図.png)"}, {u"d.md"_s, "[表](素材/表.xlsx) ![](仕事/b.png)"}});
        // The questions below count the notes that use a file, and the numbers are right only once
        // the library has read them all.
        QTRY_VERIFY(m_workspace->attachments().isEveryUseKnown());
        for (const QString &folder : {u"余り"_s, u"素材"_s, u"仕事"_s})
            operations().trashFolder(path(folder));
        finish();
        // 余り isn't asked about, since no note uses its file. 素材 is used by c.md and d.md, which
        // makes 2. For 仕事 only notes outside the folder count: d.md, but not a.md, which goes
        // along with it.
        QCOMPARE(m_user.asked, (QStringList{u"フォルダ「素材」を削除してもよろしいですか？|中のファイルは、ほかの 2 件のメモで使われています。"_s,
                                            u"フォルダ「仕事」を削除してもよろしいですか？|すべてのメモとサブフォルダが削除されます。\n中のファイルは、ほかの 1 件のメモで使われています。"_s}));
        QCOMPARE(files(), u".trash/仕事/a.md .trash/仕事/b.png .trash/余り/他.png .trash/素材/図.png .trash/素材/表.xlsx c.md d.md"_s);
    }

    void noFolderGetsANameThatHidesItsNotes()
    {
        open({{u"資料/a.md"_s, "# a"}, {u"仕事/attachments/b.md"_s, "# b"}, {u"仕事/_Templates/c.md"_s, "# c"}, {u"添付ファイル/図.png"_s, "x"}});
        const QString before = files();
        for (const QString &name : {u"ファイル"_s, u"添付ファイル"_s, u"attachments"_s, u"_Archive"_s, u"_Templates"_s})
            operations().rename(path(u"資料"_s), name);
        operations().move(paths({u"仕事/attachments"_s, u"仕事/_Templates"_s}), path({}).chopped(1));
        finish();
        QCOMPARE(files(), before);
        // Five names were refused one by one, and the move of two folders gave one message: 5 + 1
        // = 6.
        QCOMPARE(m_user.asked.size(), 6);
        QVERIFY(m_user.asked.first().startsWith(u"名前を変更できませんでした|「ファイル」"));
        // Only the exact names are taken. With something added, the folder is an ordinary one.
        operations().rename(path(u"資料"_s), u"Attachments 2"_s);
        finish();
        QVERIFY(QFileInfo::exists(path(u"Attachments 2/a.md"_s)));
    }

    /// It would hold up the window until then.
    void aNoteGoesBeforeItsFilesAreCopied()
    {
        open({{u"a.md"_s, "# a\n"}, {u"b.md"_s, "# b\n"}});
        notes().open(path(u"a.md"_s));
        // Stands for files that are still being copied into the note; the link arrives when
        // finishFiles() is called.
        m_editor->pendingLink = u"![](_Attachments/film.mp4)"_s;
        operations().trash(path(u"a.md"_s));
        finish();
        QCOMPARE(files(), u".trash/a.md b.md"_s);
        // The note is no longer open for the user, but its editor has to live on until the link
        // has come, which is then written into the file in the trash.
        QVERIFY(!notes().active() && m_editor->awaitsFiles());
        m_editor->finishFiles();
        QTRY_COMPARE(read(u".trash/a.md"_s), u"# a\n![](_Attachments/film.mp4)"_s);
        QCOMPARE(files(), u".trash/a.md b.md"_s);
        notes().open(path(u".trash/a.md"_s));
        // Finishes what opening may have started, so that the spy below counts only savings caused
        // by the deletion.
        notes().finishWork();
        m_editor->pendingLink = u"![](_Attachments/other.mp4)"_s;
        const QSignalSpy written(notes().active(), &DocumentSession::saved);
        // A note that is in the trash already is deleted for good, so its text needn't be
        // completed first.
        operations().trash(path(u".trash/a.md"_s));
        finish();
        QCOMPARE(files(), u"b.md"_s);
        QVERIFY(notes().all().isEmpty());
        QCOMPARE(written.size(), 0); // with the link, for which it would have to wait
    }

    void filesReturnWithTheirNotes()
    {
        open({{u"旅/a.md"_s, "# a\n![](図.png)\n"}, {u"旅/b.md"_s, "# b\n[a](a.md)\n"}, {u"旅/図.png"_s, "x"}, {u"旅/表.csv"_s, "x"}, {u"旅/空/c.csv"_s, "x"}});
        waitForNotes(2);
        operations().trash(path(u"旅"_s));
        finish();
        QCOMPARE(files(), u".trash/旅/a.md .trash/旅/b.md .trash/旅/図.png .trash/旅/空/c.csv .trash/旅/表.csv"_s);
        QTRY_COMPARE(m_workspace->library().notelessFolders().size(), 1);
        // A note takes along the files that it uses: 図.png returns with a.md. What no note
        // mentions, 表.csv and 空/c.csv, stays until the last note of the folder leaves the trash.
        operations().restore(paths({u".trash/旅/a.md"_s}));
        finish();
        QCOMPARE(files(), u".trash/旅/b.md .trash/旅/空/c.csv .trash/旅/表.csv 旅/a.md 旅/図.png"_s);
        QCOMPARE(read(u"旅/a.md"_s), u"# a\n![](図.png)\n"_s);
        // b.md is still in the trash while a.md is back, so its link has to lead from one to the
        // other. It becomes short again once both are together.
        QCOMPARE(read(u".trash/旅/b.md"_s), u"# b\n[a](../../旅/a.md)\n"_s);
        operations().restore(paths({u".trash/旅/b.md"_s}));
        finish();
        QCOMPARE(files(), u"旅/a.md 旅/b.md 旅/図.png 旅/空/c.csv 旅/表.csv"_s);
        QCOMPARE(read(u"旅/b.md"_s), u"# b\n[a](a.md)\n"_s);
    }

    void titlesGoOnNamingWhatMoved()
    {
        open({{u"無題のメモ.md"_s, "# 無題のメモ\n"}, {u"b/x.md"_s, "# x\n"}});
        notes().open(path(u"無題のメモ.md"_s));
        m_editor->setText(u"# 遠足\n"_s);
        operations().move(paths({u"無題のメモ.md"_s}), path(u"b"_s));
        // The first call ends the move, the second the renaming that the typed title asks for,
        // which begins only afterwards.
        finish();
        finish();
        QCOMPARE(files(), u"b/x.md b/遠足.md"_s);
        undo(); // of the move, whatever name the note has by now
        QCOMPARE(files(), u"b/x.md 遠足.md"_s);
    }

    void deletingSelectsTheNextNote_data()
    {
        // The note below the deleted ones is next. When they reach the end of the list it is the
        // one above, so deleting c and d gives b, and nothing is left to select when all go.
        QTest::addColumn<QStringList>("deleted");
        QTest::addColumn<QString>("next");
        QTest::newRow("one") << QStringList{u"a.md"_s} << u"b.md"_s;
        QTest::newRow("several") << QStringList{u"b.md"_s, u"c.md"_s} << u"d.md"_s;
        QTest::newRow("last") << QStringList{u"c.md"_s, u"d.md"_s} << u"b.md"_s;
        QTest::newRow("all") << QStringList{u"a.md"_s, u"b.md"_s, u"c.md"_s, u"d.md"_s} << QString();
    }
    void deletingSelectsTheNextNote()
    {
        QFETCH(const QStringList, deleted);
        QFETCH(const QString, next);
        open({{u"a.md"_s, "# a"}, {u"b.md"_s, "# b"}, {u"c.md"_s, "# c"}, {u"d.md"_s, "# d"}});
        m_workspace->list().setSortKey(SortKey::Title);
        // Which note comes next depends on the order of the list, so the test waits until it is
        // really sorted by title.
        QTRY_VERIFY(m_workspace->list().displayed().others.size() == 4 && m_workspace->list().displayed().others.first()->title == u"a");
        notes().open(path(deleted.first()));
        m_workspace->list().selectNotes(paths(deleted));
        operations().trashNotes(paths(deleted));
        finish();
        QCOMPARE(active(), next);
        QCOMPARE(m_workspace->list().selectedNote(), next.isEmpty() ? QString() : path(next));
        QTRY_COMPARE(m_workspace->list().displayed().others.size(), 4 - deleted.size());
        undo();
        QCOMPARE(files(), u"a.md b.md c.md d.md"_s);
        QVERIFY(deleted.contains(active()));
    }

    void trashIsEmptiedIntoTheDesktops()
    {
        open({{u".trash/a.md"_s, "a"}, {u".trash/内/b.md"_s, "b"}, {u".trash/内/図.png"_s, "x"}, {u"c.md"_s, "c"}});
        // Notes in the trash count too: a, b and c make 3.
        waitForNotes(3);
        operations().trash(path(u"c.md"_s));
        // These two are in the trash already and so would leave the workspace for good, which has
        // to be asked. c.md, just thrown away, wasn't asked about.
        operations().trashNotes(paths({u".trash/内/b.md"_s, u".trash/a.md"_s}));
        finish();
        QCOMPARE(files(), u".trash/c.md .trash/内/図.png"_s);
        // emptyTrash() puts numbers into its question. Without waiting it might still count the
        // two notes that have just gone.
        waitForNotes(1);
        operations().emptyTrash();
        QTRY_COMPARE(files(), QString());
        QCOMPARE(m_user.asked, (QStringList{u"2 件のメモを完全に削除しますか？|コンピュータのゴミ箱に移動します。"_s,
                                            u"ゴミ箱を空にしますか？|ゴミ箱の 1 件のメモと 1 件のファイルをコンピュータのゴミ箱に移動します。"_s}));
        // Not even throwing away c.md can be undone any more, because the file has left the trash
        // of the workspace.
        QVERIFY(!m_workspace->undoManager().canUndo());

        write(u".trash/d.md"_s, "d");
        const QByteArray data = qgetenv("XDG_DATA_HOME");
        // A folder for the trash can't be made below a file. The deletion runs in the background,
        // so the variable is put back only after finish().
        qputenv("XDG_DATA_HOME", QFile::encodeName(path(u".trash/d.md"_s))); // no place for a trash
        operations().trash(path(u".trash/d.md"_s));
        finish();
        // An unset variable isn't the same as an empty one, so it has to be removed if it wasn't
        // there before.
        data.isNull() ? qunsetenv("XDG_DATA_HOME") : qputenv("XDG_DATA_HOME", data);
        QCOMPARE(read(u".trash/d.md"_s), u"d"_s);
        QVERIFY(m_user.asked.last().startsWith(u"削除できませんでした"_s));
    }

    /// What notes said is remembered for a day after they moved, since other computers may still write in their old places.
    void nothingIsRememberedOfDeletedNotes()
    {
        for (const QString &name : {u"a.md"_s, u"仕事/b.md"_s, u"c.md"_s, u"d.md"_s}) {
            write(name, "# x\nWords of "_ba + QFileInfo(name).fileName().toUtf8());
            QVERIFY(FileDates::setModified(path(name), FileTime{1'500'000'000'000'000'000}));
        }
        open({});
        waitForNotes(4);
        const QString file = StateFile::path(m_workspace->root(), u"-moves"_s);
        // Looks for the words of each note in the raw bytes of the file and gives the letters of
        // those that are found, so "bcd" means that a.md is forgotten.
        const auto remembered = [&file] {
            QString notes;
            const QByteArray all = FileContents::read(file).value_or(QByteArray());
            for (const QString &name : {u"a"_s, u"b"_s, u"c"_s, u"d"_s})
                notes += all.contains("Words of " + name.toUtf8()) ? name : QString();
            return notes;
        };
        // d.md goes to another folder and back, the others go to the trash. So each of the four
        // has moved at least once and is remembered, and only real deletions may take letters away
        // below.
        operations().move(paths({u"d.md"_s}), path(u"仕事"_s));
        finish();
        operations().move(paths({u"仕事/d.md"_s}), path({}).chopped(1));
        operations().trashFolder(path(u"仕事"_s));
        operations().trashNotes(paths({u"a.md"_s, u"c.md"_s}));
        finish();
        QTRY_COMPARE(remembered(), u"abcd"_s);
        // Deleting from within the trash is for good. The notes go in three ways: one by one, with
        // their folder and with the whole trash. d.md was never thrown away and stays.
        operations().trash(path(u".trash/a.md"_s));
        finish();
        QTRY_COMPARE(remembered(), u"bcd"_s);
        operations().trashFolder(path(u".trash/仕事"_s));
        QTRY_COMPARE(remembered(), u"cd"_s);
        operations().emptyTrash();
        QTRY_COMPARE(remembered(), u"d"_s);

        // After a while without the program, nothing at all, whatever folder is opened then.
        m_workspace.reset();
        QVERIFY(FileDates::setModified(file, FileTime{1'500'000'000'000'000'000}));
        m_workspace = std::make_unique<Workspace>(m_user);
        QTRY_VERIFY(!QFile::exists(file));
    }

    void names()
    {
        open({{u"a.md"_s, "# **旧**い\n本文\n"}, {u"b.md"_s, "[[a]] [a](a.md)"}, {u"_Attachments/photo (1).png"_s, "x"}, {u"_Attachments/README"_s, "x"},
              {u"c.md"_s, "![](_Attachments/photo%20%281%29.png) ![[photo (1).png]]"}, {u"d.md"_s, "# d\n"}});
        const FileTime date = FileDates::modified(path(u"a.md"_s)).value_or(FileTime());
        // The title keeps its slash, but a file name can't have one, so the file becomes A-B.md.
        // The last argument is the old title as it is displayed, without the asterisks of
        // "**旧**い".
        m_workspace->naming().finishNote(path(u"a.md"_s), u"A/B"_s, u"旧い"_s);
        finish();
        QCOMPARE(read(u"A-B.md"_s), u"# A/B\n本文\n"_s);
        QCOMPARE(read(u"b.md"_s), u"[[A-B]] [a](A-B.md)"_s);
        constexpr qint64 second = 1'000'000'000;
        QVERIFY(FileDates::modified(path(u"A-B.md"_s)).value_or(FileTime()).nanoseconds - date.nanoseconds <= 2 * second);
        // Naming a note leaves nothing to undo, unlike naming a folder, which
        // folderWithLinksToAndFromIt() takes back.
        QVERIFY(!m_workspace->undoManager().canUndo());

        // The extension stays as it was whatever is typed: 新.PNG gives 新.png. README has none and
        // gets none.
        m_user.wantedName = u"新.PNG"_s;
        m_workspace->naming().ask(path(u"_Attachments/photo (1).png"_s));
        m_user.wantedName = u"NOTE"_s;
        m_workspace->naming().ask(path(u"_Attachments/README"_s));
        notes().open(path(u"d.md"_s));
        m_workspace->naming().finishNote(path(u"d.md"_s), u"D:"_s, u"d"_s);
        finish();
        QCOMPARE(read(u"c.md"_s), u"![](_Attachments/新.png) ![[新.png]]"_s);
        QCOMPARE(read(u"_Attachments/NOTE"_s), u"x"_s);
        QCOMPARE(notes().active()->text(), u"# D:\n"_s);
        QCOMPARE(read(active()), u"# D:\n"_s);

        // c.md exists. Unlike a move, which finds a free name by itself, renaming to a taken name
        // is refused with a message and changes nothing.
        operations().rename(path(u"b.md"_s), u"c"_s);
        finish();
        QCOMPARE(m_user.asked.size(), 1);
        QVERIFY(m_user.asked.first().startsWith(u"名前を変更できませんでした|"_s));
        QCOMPARE(read(u"b.md"_s), u"[[A-B]] [a](A-B.md)"_s);

        // "[[C#]]" would mean another note.
        write(u"e.md"_s, "[[a-b#節|名]] `[[A-B]]`");
        // The mark # would begin a heading in a wiki link, so such links become ordinary ones with
        // %23. Their words stay: "A-B", or 名 where a name was given after the bar. The heading 節
        // is kept, a-b is found in spite of its small letters, and the link in code stays as it
        // is.
        operations().rename(path(u"A-B.md"_s), u"C#"_s);
        finish();
        QCOMPARE(read(u"b.md"_s), u"[A-B](C%23.md) [a](C%23.md)"_s);
        QCOMPARE(read(u"e.md"_s), u"[名](C%23.md#節) `[[A-B]]`"_s);
    }

    /// Whoever renames a note sees its new name, and goes on with the note, however long the drive takes to tell of it.
    void listsDontWaitForTheDrive()
    {
        open({{u"a.md"_s, "# a\n"}, {u"b.md"_s, "# b\n"}});
        NoteLibrary &library = m_workspace->library();
        const auto titleOf = [&](const QString &file) { return library.note(path(file)) ? (*library.note(path(file)))->title : u"(none)"_s; };
        library.edited(path(u"b.md"_s), u"# b\n"_s + QString(20'000'000, u'x')); // keeps the library as busy as a slow drive does
        m_workspace->naming().finishNote(path(u"a.md"_s), u"c"_s, u"a"_s);
        // No event has been processed since the naming. The library shows the new title at once,
        // under the path that the file still has.
        QCOMPARE(titleOf(u"a.md"_s), u"c"_s);
        operations().finish();
        // Delivers only what is already queued by the program, without waiting for news from the
        // file system.
        QCoreApplication::sendPostedEvents();
        QCOMPARE(titleOf(u"a.md"_s), u"(none)"_s);
        QCOMPARE(titleOf(u"c.md"_s), u"c"_s);

        // b.md is taken. The list shows the wished title until the refusal is known and then has
        // to return to the real one.
        m_workspace->naming().finishNote(path(u"c.md"_s), u"b"_s, u"c"_s);
        QCOMPARE(titleOf(u"c.md"_s), u"b"_s);
        finish();
        QCOMPARE(m_user.asked.size(), 1);
        QCOMPARE(titleOf(u"c.md"_s), u"c"_s);

        m_workspace->naming().finishNote(path(u"c.md"_s), u"d"_s, u"c"_s);
        m_workspace->naming().finishNote(path(u"c.md"_s), u"e"_s, u"d"_s);
        // The end of the first naming must take back only its own title. Comparing the title is
        // what keeps e while d is given up.
        library.notRetitled(path(u"c.md"_s), u"d"_s); // the later one still waits
        QCOMPARE(titleOf(u"c.md"_s), u"e"_s);
    }

    /// Whoever renames a note once more begins with the title that he sees.
    void theListKeepsANewTitleWhileTheDriveCantTellIt()
    {
        open({{u"a.md"_s, "# a\n"}, {u"l.md"_s, "[[a]]"}});
        NoteLibrary &library = m_workspace->library();
        const auto health = qScopeGuard([] {
            SystemCalls::before = nullptr;
            SystemCalls::failing = SystemCalls::Nothing;
        });
        QSet<QString> seen;
        // Collects the titles that the list shows for the note, under its new path if it has one
        // and under the old one otherwise. A single "a" in between means that the list fell back
        // to what the file still says.
        connect(&library, &NoteLibrary::notesChanged, &library, [&] {
            const NoteSummary *const note = library.note(path(u"c.md"_s)) ? library.note(path(u"c.md"_s)) : library.note(path(u"a.md"_s));
            seen.insert(note ? (*note)->title : u"(none)"_s);
        });
        std::atomic<bool> hasFailed = false;
        // The drive fails from the moment the file has its new name, so the heading in it is still
        // "# a". The failure is set before hasFailed, which is atomic since this may run in
        // another thread: whoever sees it true finds the drive failing.
        SystemCalls::before = [&, file = path(u"c.md"_s)] {
            if (!hasFailed && QFileInfo::exists(file)) {
                SystemCalls::failing = SystemCalls::Everything;
                hasFailed = true;
            }
        };
        m_workspace->naming().finishNote(path(u"a.md"_s), u"c"_s, u"a"_s);
        QTRY_VERIFY(hasFailed);
        QTRY_VERIFY(library.note(path(u"c.md"_s)));
        // Two looks at a drive that fails and one at a drive that is well again. In both cases the
        // file can't confirm the new title yet.
        library.refresh();
        QTest::qWait(300);
        library.refresh();
        QTest::qWait(300);
        SystemCalls::failing = SystemCalls::Nothing;
        library.refresh();
        QTest::qWait(300);
        QCOMPARE(seen, QSet{u"c"_s});
        // The heading is written when the program tries again by itself, which can take longer
        // than the usual timeout.
        QTRY_COMPARE_WITH_TIMEOUT(read(u"c.md"_s), u"# c\n"_s, 20'000);
        QCOMPARE(seen, QSet{u"c"_s});
    }

    /// A drive may be silent for long after a note got its name.
    void aTitleThatWasTypedSinceTheRenamingStays()
    {
        open({{u"a.md"_s, "# a\n"}, {u"b.md"_s, "# b\n"}, {u"c.md"_s, "# c\n"}, {u"l.md"_s, "[[a]] [[b]] [[c]]"}});
        notes().open(path(u"a.md"_s));
        LinkRewriter::Turn other;
        // Keeping a copy of the turn holds up whatever needs the links until other.reset(), just
        // as a silent drive would.
        notes().links().whenReady([&other](const LinkRewriter::Turn &turn) { other = turn; });
        QTRY_VERIFY(other.use_count() > 0);
        QTRY_VERIFY(other.use_count() > 0); // one that came later would never be given back
        m_workspace->naming().finishNote(path(u"a.md"_s), u"新"_s, u"a"_s);
        m_workspace->naming().finishNote(path(u"b.md"_s), u"次"_s, u"b"_s);
        m_workspace->naming().finishNote(path(u"c.md"_s), u"三"_s, u"c"_s);
        // Typed after the naming, so it wins over 新 and also names the file. b.md was changed by
        // somebody else instead: its text stays as it is, while its file still becomes 次.md.
        m_editor->setText(u"# a と語\n"_s);
        write(u"b.md"_s, "# b 他所\n");
        other.reset();
        finish();
        QCOMPARE(notes().active()->text(), u"# a と語\n"_s);
        notes().open(path(u"l.md"_s));
        finish();
        QCOMPARE(files(), u"a と語.md l.md 三.md 次.md"_s);
        QCOMPARE(read(u"a と語.md"_s), u"# a と語\n"_s);
        QCOMPARE(read(u"次.md"_s), u"# b 他所\n"_s);
        QCOMPARE(read(u"三.md"_s), u"# 三\n"_s);
        QCOMPARE(read(u"l.md"_s), u"[[a と語]] [[次]] [[三]]"_s);

        notes().open(path(u"三.md"_s));
        m_workspace->naming().finishNote(path(u"三.md"_s), u"四"_s, u"三"_s);
        // Leaves the loop as soon as the editor has the new heading, so that the next title is
        // typed before this one is saved. A QTRY_ macro looks only now and then and could come too
        // late.
        while (m_editor->committedMarkdownText() != u"# 四\n"_s)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        m_editor->setText(u"# 五\n"_s); // the other one isn't even saved
        notes().saveAll();
        QTRY_COMPARE(read(u"五.md"_s), u"# 五\n"_s);
    }

    void whoeverThrowsANoteAwayGoesOnWithoutTheDrive()
    {
        open({{u"a.md"_s, "# a\n"}, {u"b.md"_s, "# b\n"}, {u"c.md"_s, "# c\n"}});
        QTRY_COMPARE(m_workspace->list().displayed().rows.size(), 3);
        notes().open(path(u"a.md"_s));
        LinkRewriter::Turn silence;
        // Takes the turn for the links and keeps it until silence.reset(), so that trashing and
        // undoing are asked for but can't be completed.
        const auto fallSilent = [&] {
            notes().links().whenReady([&silence](const LinkRewriter::Turn &turn) { silence = turn; });
            QTRY_VERIFY(silence.use_count() > 0);
        };
        fallSilent();
        m_editor->typeAtEnd(u"語"_s);
        operations().trashNotes(paths({u"a.md"_s}));
        QTRY_COMPARE(active(), u"b.md"_s);
        // The user has gone to another note meanwhile. When the trashing is completed later, it
        // must not take him to b.md again.
        notes().open(path(u"c.md"_s));
        silence.reset();
        finish();
        QCOMPARE(active(), u"c.md"_s);
        QCOMPARE(read(u".trash/a.md"_s), u"# a\n語"_s);

        fallSilent();
        // The same for the other direction: a.md comes back while somebody has b.md open, and
        // stays in the background.
        m_workspace->undoManager().undo();
        notes().open(path(u"b.md"_s));
        silence.reset();
        finish();
        QCOMPARE(active(), u"b.md"_s);
        QCOMPARE(read(u"a.md"_s), u"# a\n語"_s);
    }

    /// Whoever quits while the drive is silent finds everything done the next time.
    void whatStillWaitedAtTheEndIsDoneAtTheNextStart()
    {
        open({{u"a.md"_s, "# a\n"}, {u"b.md"_s, "# b\n"}, {u"c.md"_s, "# c\n"}, {u"d.md"_s, "# d\n"}, {u"e.md"_s, "# e\n"}, {u"g.md"_s, "# g\n"}, {u"h.md"_s, "# h\n"}, {u"l.md"_s, "[[a]] [[b]] [[f]] [[h]]"}, {u"旧/f.md"_s, "# f\n"}});
        notes().open(path(u"h.md"_s));
        LinkRewriter::Turn silence;
        notes().links().whenReady([&silence](const LinkRewriter::Turn &turn) { silence = turn; });
        QTRY_VERIFY(silence.use_count() > 0);
        // Requests pile up that build on each other. The second name for a.md replaces the first,
        // and b.md is moved into 旧 although that is to be called 新, so it has to arrive in 新.
        m_workspace->naming().finishNote(path(u"a.md"_s), u"次"_s, u"a"_s);
        m_workspace->naming().finishNote(path(u"a.md"_s), u"三: 題"_s, u"次"_s);
        operations().rename(path(u"旧"_s), u"新"_s);
        operations().move(paths({u"b.md"_s}), path(u"旧"_s));
        operations().trashNotes(paths({u"c.md"_s}));
        QCoreApplication::processEvents(); // undo takes back what was done in one go
        // d.md is thrown away and brought back, g.md is thrown away, brought back and thrown away
        // again, with neither done on the disk. At the next start d.md must be in its place and
        // g.md in the trash.
        operations().trashNotes(paths({u"d.md"_s}));
        m_workspace->undoManager().undo();
        operations().trashNotes(paths({u"g.md"_s}));
        QCoreApplication::processEvents();
        m_workspace->undoManager().undo();
        m_workspace->undoManager().redo();
        operations().archive(paths({u"e.md"_s}));
        m_editor->setText(u"# 見出し\n"_s);
        QTRY_COMPARE(read(u"h.md"_s), u"# 見出し\n"_s); // only its name has to wait
        // Makes the thread that names things slow, so that the new folder is still in the making
        // when the program ends.
        SystemCalls::before = [] {
            if (QThread::currentThread()->objectName() == "ItemNaming"_L1)
                QThread::msleep(500);
        };
        m_workspace->naming().newFolder();
        m_workspace->naming().finishFolder(path(u"新規フォルダ"_s), u"棚"_s);
        // Has what is still waiting written down before the workspace goes.
        operations().keepSafe();
        m_workspace.reset();
        SystemCalls::before = nullptr;
        QVERIFY(QDir().rmdir(path(u"新規フォルダ"_s))); // as if the drive had never made it
        // Archiving e.md finds nothing at the next start. That must neither lead to a question nor
        // touch the file under its new name.
        QVERIFY(QFile::rename(path(u"e.md"_s), path(u"e 2.md"_s))); // by somebody else

        open({});
        QTRY_COMPARE(read(u".trash/c.md"_s), u"# c\n"_s);
        finish();
        QCOMPARE(files(), u".trash/c.md .trash/g.md d.md e 2.md l.md 三- 題.md 新/b.md 新/f.md 見出し.md"_s);
        QCOMPARE(read(u"三- 題.md"_s), u"# 三: 題\n"_s);
        QCOMPARE(read(u"l.md"_s), u"[[三- 題]] [[b]] [[f]] [[見出し]]"_s);
        QVERIFY(QFileInfo(path(u"棚"_s)).isDir());
        QCOMPARE(m_user.asked, QStringList());

        m_workspace->saveOrPreserveAll();
        // If the wish to rename a.md were still written down, it would now find a file again and
        // act a second time.
        QVERIFY(QFile::rename(path(u"三- 題.md"_s), path(u"a.md"_s)));
        open({}); // nothing is done twice
        finish();
        QCOMPARE(files(), u".trash/c.md .trash/g.md a.md d.md e 2.md l.md 新/b.md 新/f.md 見出し.md"_s);
    }

    void aNameIsGivenOnceTheDriveIsWellAgain()
    {
        open({{u"a.md"_s, "# a\n"}, {u"l.md"_s, "[[a]]"}});
        SystemCalls::failing = SystemCalls::Renames;
        operations().rename(path(u"a.md"_s), u"b"_s);
        // Long enough for a first attempt to fail. The name is given later without asking, because
        // the error is the drive's and not that of the name.
        QTest::qWait(300);
        SystemCalls::failing = SystemCalls::Nothing;
        QTRY_COMPARE(read(u"b.md"_s), u"# b\n"_s);
        finish();
        // Now the file is renamed but the call reports an error. On the next attempt c.md exists
        // already, and the program has to see its own work in it instead of a name that is taken.
        SystemCalls::obeys = true; // it gets the name at once, and only the answer is lost
        SystemCalls::failing = SystemCalls::Renames;
        operations().rename(path(u"b.md"_s), u"c"_s);
        QTRY_VERIFY(QFile::exists(path(u"c.md"_s)));
        SystemCalls::failing = SystemCalls::Nothing;
        SystemCalls::obeys = false;
        QTRY_COMPARE(read(u"l.md"_s), u"[[c]]"_s);
        finish();
        QCOMPARE(m_user.asked, QStringList());
    }

    /// As many do after an error, until they are mounted anew.
    void linksFollowOnceADriveThatIsWriteProtectedTakesThem()
    {
        open({{u"a.md"_s, "# a\n"}, {u"l.md"_s, "[[a]]"}});
        SystemCalls::error = EROFS;
        // Lets the renaming of the note through and refuses what comes after it, so that l.md
        // can't get its new link.
        SystemCalls::before = [file = path(u"b.md"_s)] {
            if (QFileInfo::exists(file))
                SystemCalls::failing = SystemCalls::Renames;
        };
        operations().rename(path(u"a.md"_s), u"b"_s);
        finish();
        SystemCalls::before = nullptr;
        SystemCalls::failing = SystemCalls::Nothing;
        SystemCalls::error = EIO;
        QCOMPARE(read(u"l.md"_s), u"[[a]]"_s);
        // A new workspace on the same folder finds the record of the move and does what is left of
        // it. The drive takes writing again by now, and the error is back at EIO for later tests.
        open({});
        QTRY_COMPARE(read(u"l.md"_s), u"[[b]]"_s);
        QCOMPARE(m_user.asked, QStringList());
    }

    void aNoteThatTheDriveHasYetToMakeGetsItsName()
    {
        open({});
        SystemCalls::failing = SystemCalls::Renames;
        notes().create(path(u"無題のメモ.md"_s), u"# a\n本文\n"_s);
        // The note exists only in the editor, so the name is given to a file that isn't there.
        // Once the drive works, it has to appear as b.md with the new heading at once or after
        // another attempt.
        QTRY_VERIFY(notes().active()->saveFailed());
        m_workspace->naming().finishNote(path(u"無題のメモ.md"_s), u"b"_s, u"a"_s);
        QTest::qWait(300);
        SystemCalls::failing = SystemCalls::Nothing;
        QTRY_COMPARE_WITH_TIMEOUT(read(u"b.md"_s), u"# b\n本文\n"_s, 15'000);
        QCOMPARE(m_user.asked, QStringList());
    }

    void whatAFailingDriveRefusedAtTheEndIsDoneLater_data()
    {
        QTest::addColumn<bool>("ends");
        QTest::newRow("at the next start") << true;
        QTest::newRow("soon, when somebody decides to stay") << false;
    }
    void whatAFailingDriveRefusedAtTheEndIsDoneLater()
    {
        QFETCH(bool, ends);
        open({{u"a.md"_s, "# a\n"}, {u"b.md"_s, "[[a]]"}, {u"c.md"_s, "# c\n"}});
        // Otherwise saveOrPreserveAll() would wait much longer for a drive that keeps failing. The
        // old value returns when the method ends.
        const QScopedValueRollback patience(FileWish::longestRenaming, std::chrono::seconds(1));
        SystemCalls::failing = SystemCalls::Renames;
        m_workspace->naming().finishNote(path(u"a.md"_s), u"neu"_s, u"a"_s);
        operations().trashNotes(paths({u"c.md"_s}));
        // An empty list means that nothing is lost: what couldn't be done is kept for later.
        QCOMPARE(m_workspace->saveOrPreserveAll(), QStringList());
        SystemCalls::failing = SystemCalls::Nothing;
        // In one row a new workspace takes up what was kept, in the other the same one goes on
        // after the attempt to end.
        if (ends)
            open({});
        QTRY_COMPARE(files(), u".trash/c.md b.md neu.md"_s);
        finish();
        QCOMPARE(read(u"neu.md"_s) + read(u"b.md"_s), u"# neu\n[[neu]]"_s);
        QCOMPARE(m_user.asked, QStringList());
    }

    /// The program ends before the drive is well again.
    void aNoteThatTheNextStartMakesGetsTheNameThatWasTypedForIt()
    {
        open({{u"a.md"_s, "# a\n"}});
        SystemCalls::failing = SystemCalls::Renames;
        notes().create(path(u"無題のメモ.md"_s), u"# neu\n本文\n"_s).setNew();
        QTRY_VERIFY(notes().active()->saveFailed());
        m_workspace->naming().finishNote(path(u"無題のメモ.md"_s), u"b"_s, u"neu"_s);
        operations().trashNotes(paths({u"a.md"_s})); // is asked for after it
        QTest::qWait(300);
        // Nothing counts as lost although the drive has only a.md: the text is in a rescue copy,
        // and the name and the trashing are kept too.
        QCOMPARE(m_workspace->saveOrPreserveAll(), QStringList());
        SystemCalls::failing = SystemCalls::Nothing;
        QCOMPARE(files(), u"a.md"_s);
        const QString onDeadDrive = u"/proc/self/mem"_s; // whoever reads it gets an error, as from a failing drive
        QCOMPARE(RescueCopy().keep(onDeadDrive, "x"), 0);
        m_workspace = std::make_unique<Workspace>(m_user);
        notes().editorFactory = MemoryEditor::factory(m_editor);
        // Unlike open(), this doesn't wait for the library, so the texts are brought back while it
        // may still be loading. The name b can only be given after the text has become a file
        // again.
        QVERIFY(m_workspace->openFolder(m_folder->filePath(u"notes"_s)));
        RescuedTexts texts(m_user);
        texts.bringBack(*m_workspace);
        QTRY_COMPARE(read(u"b.md"_s), u"# b\n本文\n"_s);
        finish();
        QCOMPARE(files(), u".trash/a.md b.md"_s);
        QCOMPARE(m_user.asked, QStringList());
    }

    void linksFollowWhatMovedOftenWhileTheyCouldNot()
    {
        open({{u"新/n40.md"_s, "# n\n"}, {u"b.md"_s, "[[n0]] [n](旧/n0.md)"}});
        // Leaves a record as an unfinished move does, without moving a file. The file is already
        // at its last place, 新/n40.md.
        const auto moved = [this](const QString &from, const QString &to) {
            const auto record = MoveRecord::begin(m_workspace->root());
            record->add({path(from), path(to)});
            record->keep();
        };
        // The chain leads from 旧/n0 to 旧/n20, then the folder becomes 新, and on to 新/n40. That
        // makes 41 records, through which the links in b.md have to be followed in order.
        for (int i = 0; i < 40; ++i) {
            const QString folder = i < 20 ? u"旧"_s : u"新"_s;
            if (i == 20)
                moved(u"旧"_s, folder);
            moved(folder + u"/n%1.md"_s.arg(i), folder + u"/n%1.md"_s.arg(i + 1));
        }
        m_workspace->refresh();
        QTRY_COMPARE(read(u"b.md"_s), u"[[n40]] [n](新/n40.md)"_s);
    }

    /// A crash came between the move and its links: some notes had followed, and one thing had never moved.
    void linksOfAnUnfinishedMoveFollowOnce()
    {
        open({{u"x.md"_s, "# x\n"}, {u"sub/x.md"_s, "# x\n"}, {u"sub/m.md"_s, "[x](x.md)"}, {u"y.md"_s, "# y\n"}, {u"z.md"_s, "[y](y.md)"}});
        // Makes the files written so far clearly older than the record, while n.md is written
        // after it. So m.md still needs its link changed, and n.md counts as having followed.
        QTest::qSleep(20);
        const auto record = MoveRecord::begin(m_workspace->root());
        record->add({path(u"m.md"_s), path(u"sub/m.md"_s)});
        record->add({path(u"n.md"_s), path(u"sub/n.md"_s)});
        // This one never moved: y.md is still there, and sub/x.md is another note that was there
        // before. The link in z.md must not be led to it.
        record->add({path(u"y.md"_s), path(u"sub/x.md"_s)});
        record->keep();
        write(u"sub/n.md"_s, "[x](x.md)");
        m_workspace->refresh();
        finish();
        QTRY_COMPARE(read(u"sub/m.md"_s), u"[x](../x.md)"_s);
        QCOMPARE(read(u"sub/n.md"_s), u"[x](x.md)"_s);
        QCOMPARE(read(u"z.md"_s), u"[y](y.md)"_s);
    }

    /// Links change beside what others write at the same moment, and what is being typed.
    void rewritingLosesNothing()
    {
        open({{u"a.md"_s, "old"}, {u"b.md"_s, "# b\n[[c]]\n"}, {u"c.md"_s, "# c\n"}});
        // Writes to the file while its change is being worked out, as another program might. The
        // change then has to be asked for again with the new text: the result is "news!", and
        // "old!" would have lost it.
        const auto change = [this](const QString &text, bool isRepeated) {
            if (!isRepeated)
                write(u"a.md"_s, "news");
            return std::optional(text + u'!');
        };
        QVERIFY(NoteRewrite::closedNote(path(u"a.md"_s), change));
        QCOMPARE(read(u"a.md"_s), u"news!"_s);

        notes().open(path(u"b.md"_s));
        const auto shout = [](const QString &text) { return std::optional(text + u'!'); };
        m_editor->typeAtEnd(u"x"_s);
        const FileTime known = notes().active()->known().modified.value_or(FileTime());
        // The date agrees with what the session knows but the text before the change doesn't, so
        // it is refused and the typed x stays.
        QVERIFY(!NoteRewrite::takeIn(*notes().active(), {u"synced!"_s, u"synced"_s, known}, shout)); // never seen here: the date says nothing
        QCOMPARE(notes().active()->text(), u"# b\n[[c]]\nx"_s);
        notes().active()->saveNow();
        notes().active()->finishWork();

        // An input method is in the middle of a word. Changing the text now would break that off,
        // so the link has to wait until the composition is over.
        m_editor->composition = u"かな"_s;
        operations().rename(path(u"c.md"_s), u"d"_s);
        QTRY_VERIFY(QFile::exists(path(u"d.md"_s)));
        QTest::qWait(50);
        QCOMPARE(m_editor->composition, u"かな"_s);
        m_editor->composition.clear();
        QTRY_COMPARE(notes().active()->text(), u"# b\n[[d]]\nx"_s);

        write(u"a.md"_s, "[[d]]"); // the lists don't know it yet
        operations().rename(path(u"d.md"_s), u"e"_s);
        finish();
        QCOMPARE(read(u"a.md"_s), u"[[e]]"_s);

        const QString own = notes().active()->known().text;
        // The opposite case: the date is a strange one, but the text before the change is just
        // what the session knows. That is enough to take the new one in.
        QVERIFY(NoteRewrite::takeIn(*notes().active(), {own + u'!', own, {2}}, shout));
        QCOMPARE(notes().active()->known().text, own + u'!');
    }

    void linksFollowNotesThatAreRenamedRightAfterTheirFolder()
    {
        open({{u"f/a.md"_s, "# a\n"}, {u"l.md"_s, "[[a]]"}});
        operations().rename(path(u"f"_s), u"g"_s);
        // The old path is used although the folder is to become g. The request has to be led to
        // g/a.md when its turn comes.
        operations().rename(path(u"f/a.md"_s), u"b"_s);
        finish();
        QCOMPARE(files(), u"g/b.md l.md"_s);
        QCOMPARE(read(u"l.md"_s), u"[[b]]"_s);
    }

    void whatIsJustBeingNamedCanBeArchived()
    {
        open({{u"a.md"_s, "# a\n"}});
        notes().open(path(u"a.md"_s));
        DocumentSession *const a = notes().active();
        // Archives from within the signal that the note is saved, when its file is about to get
        // the name b from the new title. Both want to move the same file. The signal can come
        // again later, and archiving once more must change nothing.
        connect(a, &DocumentSession::saved, this, [this, a] { operations().archive({a->file()}); });
        m_editor->setText(u"# b\n"_s);
        m_editor->moveCaret(4);
        finish();
        QTRY_COMPARE(files(), u"_Archive/b.md"_s);
        QCOMPARE(m_user.asked, QStringList());
    }

    void notesInAnUnknownEncodingAreLeftAndNamed()
    {
        // The bytes aren't valid UTF-8. Read as such and written again, they would be replaced, so
        // the program has to leave the link alone rather than damage the words.
        const QByteArray polish = "# Za\xBF\xF3\xB3w\n[c](c.md)\n";
        open({{u"a.md"_s, polish}, {u"b.md"_s, polish}, {u"c.md"_s, "# c\n"}});
        notes().open(path(u"a.md"_s));
        operations().rename(path(u"c.md"_s), u"d"_s);
        finish();
        QTRY_COMPARE(m_user.asked.size(), 1);
        // One message names both notes, the open and the closed one.
        QVERIFY(m_user.asked.first().contains(u"「a.md」"_s) && m_user.asked.first().contains(u"「b.md」"_s));
        for (const QString &note : {u"a.md"_s, u"b.md"_s})
            QCOMPARE(FileContents::read(path(note)), polish);
        QVERIFY(!notes().active()->isDirty());

        const NoteLibrary &library = m_workspace->library();
        const QString title = (*library.note(path(u"b.md"_s)))->title;
        // The files get their new names, but the heading can't be written without knowing the
        // encoding. The list must go back to the title that the file really has.
        for (const QString &note : {u"a"_s, u"b"_s}) {
            operations().rename(path(note + u".md"_s), note + u"2"_s);
            finish();
            QTRY_VERIFY(library.note(path(note + u"2.md"_s)) && (*library.note(path(note + u"2.md"_s)))->title == title); // it stays
        }
    }

    void movesAreForgottenOnceTheirLinksAreSaved()
    {
        open({{u"a.md"_s, "# a\n"}, {u"b.md"_s, "# b\n[a](a.md)"}, {u"c/d.md"_s, "# d\n"}});
        notes().open(path(u"b.md"_s));
        operations().move(paths({u"a.md"_s}), path(u"c"_s));
        QTRY_COMPARE(read(u"b.md"_s), u"# b\n[a](c/a.md)"_s);
        // The record is needed only until the open note has been saved with its new link; it would
        // otherwise be gone through again at the next start.
        QTRY_VERIFY(!MoveRecord::isAnyLeft(m_workspace->root()));
    }

    void unsavedTextSurvives()
    {
        open({{u"a/n.md"_s, "# n\n朝 ![](図.png)\n"}, {u"a/図.png"_s, "x"}, {u"b/m.md"_s, "# m\n"}});
        notes().open(path(u"a/n.md"_s));
        write(u"a/n.md"_s, "# n\n夜 ![](図.png)\n");
        m_editor->setText(u"# n\n昼 ![](図.png)\n"_s);
        // The file says 夜 and the editor 昼, so saving ends in a conflict that stays open through
        // the move.
        notes().active()->saveNow();
        notes().active()->finishWork();
        QVERIFY(notes().active()->conflict());
        operations().move(paths({u"a/n.md"_s}), path(u"b"_s));
        QTRY_VERIFY(QFile::exists(path(u"b/n.md"_s))); // nothing waits for the user's decision
        finish();
        QVERIFY(notes().active()->conflict());
        // Both versions get the new link, the one in the editor and the one on the disk, and
        // neither takes over the other's word.
        QCOMPARE(notes().active()->text(), u"# n\n昼 ![](../a/図.png)\n"_s);
        QCOMPARE(read(u"b/n.md"_s), u"# n\n夜 ![](../a/図.png)\n"_s);
        operations().trash(path(u"b/n.md"_s));
        finish();
        QVERIFY(!notes().active());
        // The file from elsewhere went to the trash, but the text in the editor was never saved.
        // It is kept beside the place where the note was.
        QCOMPARE(read(u"b/n（この Mac の変更）.md"_s), u"# n\n昼 ![](../a/図.png)\n"_s);

        // Typed while the note was being saved, and then the program ends.
        notes().open(path(u"b/m.md"_s));
        m_editor->typeAtEnd(u"一"_s);
        operations().archive(paths({u"b/m.md"_s}));
        // Typed after the archiving was asked for. Both letters have to be in the file at its new
        // place, which keeps the folder b below _Archive.
        m_editor->typeAtEnd(u"二"_s);
        finish();
        QCOMPARE(read(u"_Archive/b/m.md"_s), u"# m\n一二"_s);
    }
};

QTEST_GUILESS_MAIN(FileOperationsTest)
#include "FileOperationsTest.moc"
