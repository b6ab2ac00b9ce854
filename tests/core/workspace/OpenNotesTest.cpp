/*
 * Runs a whole Workspace over real files and checks that open notes, file names, links, pins, the
 * list and the library agree after each change. A test usually types into the MemoryEditor, lets
 * the note be saved or left, and compares the files on disk with the sessions. Work goes on in the
 * background, so QTRY_ macros run the event loop until a result appears, while a plain QCOMPARE
 * demands that it is there already. SystemCalls simulates failing, slow or case-ignoring drives
 * through static state, which has to be put back before the next test.
 */
#include "base/FileDates.h"
#include "core/workspace/MoveRecord.h"
#include "tests/core/workspace/OpenFolder.h"

#include <QDir>

#include <ctime>

/// Notes that are opened, written, named and left, while "other programs" write, move and delete the same files.
class OpenNotesTest : public OpenFolder {
    Q_OBJECT

private slots:
    void init() { openFolder(); }
    void cleanup() { m_workspace.reset(); }

    // Nothing here asks for a save: opening b.md is enough to write a.md. Coming back yields the
    // same session object, not a new one.
    void savesTheNoteThatIsLeft()
    {
        DocumentSession *const a = open(u"a.md"_s);
        m_editor->typeAtEnd(u"続き"_s);
        open(u"b.md"_s);
        QTRY_COMPARE(read(u"a.md"_s), u"# a\n本文\n続き"_s);
        QCOMPARE(open(u"a.md"_s), a); // with its undo history
        QCOMPARE(m_workspace->list().selectedNote(), path(u"a.md"_s));
        // A file that doesn't exist can't become active, so a.md stays in front.
        open(u"missing.md"_s);
        QCOMPARE(active(), u"a.md"_s);
    }

    void goesBackAndForward()
    {
        for (const QString &name : {u"a.md"_s, u"b.md"_s, u"c.md"_s})
            open(name);
        QVERIFY(notes().canGoBack() && !notes().canGoForward());
        notes().goBack();
        notes().goBack();
        QCOMPARE(active(), u"a.md"_s);
        QVERIFY(!notes().canGoBack());
        notes().goForward();
        QCOMPARE(active(), u"b.md"_s);
        QVERIFY(QFile::remove(path(u"a.md"_s)));
        open(u"資料/d.md"_s);
        // Opening a note after going back drops the way forward, here to c.md.
        QVERIFY(!notes().canGoForward());
        QTRY_VERIFY(!m_workspace->library().note(path(u"a.md"_s)));
        notes().goBack();
        QCOMPARE(active(), u"b.md"_s);
        QTRY_VERIFY(!notes().canGoBack()); // a file that is gone is no way back
        for (const QString &name : {u"c.md"_s, u"資料/d.md"_s, u"無題のメモ.md"_s})
            open(name);
        QVERIFY(QFile::remove(path(u"資料/d.md"_s)));
        QTRY_VERIFY(!m_workspace->library().note(path(u"資料/d.md"_s)));
        // The way back is b, c, d, and d has just been deleted, so one step leads past it to c.
        notes().goBack();
        QCOMPARE(active(), u"c.md"_s);
    }

    void searchesLeadToTheirPlace()
    {
        open(u"a.md"_s);
        m_workspace->list().setSearchText(u"本文"_s);
        QTRY_COMPARE(m_editor->searchTerms, QStringList(u"本文"_s));
        m_workspace->revealSearchHit();
        // In "# a\n本文\n" the heading and its line break take four characters, so the hit starts at
        // 4 and is 2 long.
        QTRY_COMPARE(m_editor->revealed, (TextRange{4, 2}));
        m_workspace->list().setSearchText({});
        QTRY_VERIFY(m_editor->searchTerms.isEmpty());
    }

    // Twelve notes are opened and ten may stay, so the two oldest, n0 and n1, are closed. Their
    // typed text must be in the files by then, which is why it is read without waiting.
    void keepsTenNotesOpen()
    {
        for (int i = 0; i < 12; ++i) {
            write(u"n%1.md"_s.arg(i), u"# n%1\n"_s.arg(i));
            open(u"n%1.md"_s.arg(i));
            m_editor->typeAtEnd(u"x"_s);
        }
        QTRY_COMPARE(notes().all().size(), 10);
        QCOMPARE(read(u"n0.md"_s), u"# n0\nx"_s);
        QCOMPARE(read(u"n1.md"_s), u"# n1\nx"_s);
    }

    // A note that is pushed out of the ten open ones still owes its file a new name. Its session
    // has to last until the file is renamed and the links to it have followed, even if other work
    // delays that.
    void filesGetTheirNamesBeforeTheirNotesClose()
    {
        write(u"z.md"_s, u"[[a]]\n"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"z.md"_s)));
        LinkRewriter::Turn other; // something else is being moved
        // The copy kept in other holds the turn, so no other move gets its own until other is
        // reset.
        notes().links().whenReady([&other](const LinkRewriter::Turn &turn) { other = turn; });
        QTRY_VERIFY(other.use_count() > 0);
        open(u"a.md"_s);
        m_editor->setText(u"# 題\n"_s);
        for (int i = 0; i < 12; ++i) {
            write(u"n%1.md"_s.arg(i), u"# n%1\n"_s.arg(i));
            open(u"n%1.md"_s.arg(i));
        }
        // By now 13 notes have been opened, so a.md is due to be closed, while the turn that its
        // renaming needs is still taken.
        QTest::qWait(100);
        other.reset();
        QTRY_COMPARE(read(u"題.md"_s), u"# 題\n"_s);
        QTRY_COMPARE(read(u"z.md"_s), u"[[題]]\n"_s);
        QTRY_COMPARE(notes().all().size(), 10);
    }

    // Both files have names that don't match their first lines, "x" and "買い物". Opening, leaving
    // and saving everything must neither rename nor rewrite them, since nobody typed anything.
    void whoOnlyReadsANoteNamesNoFile()
    {
        write(u"無題のメモ 2.md"_s, u"買い物\n"_s); // its first line could be its title
        for (const QString &name : {u"無題のメモ.md"_s, u"無題のメモ 2.md"_s}) {
            const QString before = read(name);
            DocumentSession *const untitled = open(name);
            open(u"a.md"_s);
            QVERIFY(notes().saveOrPreserveAll().isEmpty());
            QCOMPARE(untitled->file(), path(name));
            QCOMPARE(read(name), before);
        }
    }

    // The name changes when the caret leaves the title, not with each save. Since 予算.md is taken,
    // the note becomes "予算 2.md", and its pin, selection and library id go with it.
    void fileFollowsTheTitle()
    {
        write(u"予算.md"_s, u"# 別\n"_s);
        m_workspace->setPinned({path(u"a.md"_s)}, true);
        DocumentSession *const a = open(u"a.md"_s);
        const qint64 id = m_workspace->library().note(path(u"a.md"_s))->facts().id;
        m_editor->setText(u"# 予算\n本文"_s);
        a->saveNow();
        QTRY_COMPARE(read(u"a.md"_s), u"# 予算\n本文"_s); // the title is still being typed
        // "# 予算" and its line break take the offsets 0 to 4, so 6 lies within the second line.
        m_editor->moveCaret(6);
        QTRY_COMPARE(active(), u"予算 2.md"_s);
        QCOMPARE(read(u"a.md"_s), u"(none)"_s);
        QCOMPARE(m_workspace->list().selectedNote(), path(u"予算 2.md"_s));
        QCOMPARE(notes().activeTitle(), u"予算"_s);
        QVERIFY(m_workspace->isPinned(path(u"予算 2.md"_s)));
        QTRY_VERIFY(m_workspace->library().note(path(u"予算 2.md"_s)));
        // The id stays the same, so the library knows the renamed file as the same note and not as
        // a new one.
        QCOMPARE(m_workspace->library().note(path(u"予算 2.md"_s))->facts().id, id);
        QVERIFY(!m_workspace->library().note(path(u"a.md"_s)));

        // A title may also be underlined. Here its two lines end at offset 8, so a caret at 10 is
        // in the body text.
        write(u"会議.md"_s, u"会議\n====\n本文"_s);
        open(u"会議.md"_s);
        m_editor->setText(u"反省会\n====\n本文"_s);
        m_editor->moveCaret(10);
        QTRY_COMPARE(active(), u"反省会.md"_s);
        QCOMPARE(read(active()), u"反省会\n====\n本文"_s);
    }

    // A rename that the drive refuses is tried again later without another keystroke. That may
    // take longer than the five seconds a QTRY_ macro waits by default, hence the longer limit.
    void fileFollowsTheTitleOnceTheDriveAnswersAgain()
    {
        DocumentSession *const a = open(u"a.md"_s);
        m_editor->setText(u"# 予算\n本文"_s);
        // The text is written before renames begin to fail, since saving would fail with them.
        // This way just the renaming is left to do.
        a->saveNow();
        a->finishWork();
        SystemCalls::failing = SystemCalls::Renames;
        m_editor->moveCaret(6);
        QTest::qWait(200);
        QCOMPARE(active(), u"a.md"_s);
        SystemCalls::failing = SystemCalls::Nothing;
        QTRY_COMPARE_WITH_TIMEOUT(active(), u"予算.md"_s, 20'000);
    }

    /// The drive is slow, and takes the text just when the links begin to follow.
    void aNoteThatWaitsToBeSavedIsRenamed()
    {
        write(u"b.md"_s, u"[[a]]\n"_s);
        DocumentSession *const a = open(u"a.md"_s);
        // Failing renames make the save fail too, so the note still holds an unsaved "x" when its
        // file is moved.
        SystemCalls::failing = SystemCalls::Renames;
        m_editor->typeAtEnd(u"x"_s);
        a->saveNow();
        a->finishWork();
        QVERIFY(a->saveFailed());
        SystemCalls::failing = SystemCalls::Nothing;
        // Three milliseconds before each system call stretch the move, so that the next save falls
        // into the middle of it.
        SystemCalls::before = [] { QThread::msleep(3); };
        m_workspace->files().rename(a->file(), u"新"_s);
        QTRY_VERIFY(a->isAtWork()); // its file is being moved
        a->saveNow();
        QTRY_COMPARE(read(u"b.md"_s), u"[[新]]\n"_s);
        SystemCalls::before = nullptr;
        notes().links().finish();
        m_editor->typeAtEnd(u"y"_s);
        a->saveNow();
        a->finishWork();
        QVERIFY(!a->conflict());
        // The heading has followed the new file name, and both what was typed before the move and
        // what came after it are there.
        QCOMPARE(read(u"新.md"_s), u"# 新\n本文\nxy"_s);
    }

    // The drive carries the rename out but reports a failure. The session must find out that its
    // file already has the new name, and the links must still follow.
    void aFileThatFollowedItsTitleWithoutAnAnswerIsFound()
    {
        write(u"closed.md"_s, u"[[a]]"_s);
        DocumentSession *const a = open(u"a.md"_s);
        m_editor->setText(u"# 新\n"_s);
        a->saveNow();
        a->finishWork();
        // With obeys set, a call that reports failure takes effect all the same, as 新.md shows by
        // turning up.
        SystemCalls::obeys = true;
        SystemCalls::failing = SystemCalls::Renames;
        open(u"b.md"_s);
        QTRY_VERIFY(QFile::exists(path(u"新.md"_s)));
        SystemCalls::failing = SystemCalls::Nothing;
        SystemCalls::obeys = false;
        QTRY_COMPARE_WITH_TIMEOUT(a->file(), path(u"新.md"_s), 10'000);
        QTRY_COMPARE(read(u"closed.md"_s), u"[[新]]"_s);
    }

    // With every system call failing, b.md can't be opened. The list must go back to showing a.md
    // as selected, or it would disagree with the editor.
    void theListShowsWhichNoteIsOpenWhenAnotherCantBe()
    {
        open(u"a.md"_s);
        SystemCalls::failing = SystemCalls::Everything;
        notes().openFromQuickOpen(path(u"b.md"_s));
        SystemCalls::failing = SystemCalls::Nothing;
        QCOMPARE(active(), u"a.md"_s);
        QCOMPARE(m_workspace->list().selectedNote(), path(u"a.md"_s));
    }

    // Links are still owed for a first move when a second one renames its target's folder. Both
    // have to be put together: b.md became 資料/新.md and then 棚/新.md, so the link must end at
    // 棚/新.md.
    void linksFollowOnceTheDriveAnswersAgain()
    {
        write(u"closed.md"_s, u"# closed\n[[b]]\n[b](b.md)\n"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"closed.md"_s)));
        const FileMover::Moved move{path(u"b.md"_s), path(u"資料/新.md"_s)};
        auto record = MoveRecord::begin(m_workspace->root());
        // The new title comes first and the old one second. The heading of the moved file changes
        // accordingly, from "# b" to "# 新".
        record->setTitle({u"新"_s, u"b"_s});
        record->add(move);
        QVERIFY(QFile::rename(move.from, move.to));
        SystemCalls::failing = SystemCalls::Everything;
        // std::exchange gives the record away and leaves the variable empty, ready for the next
        // move.
        m_workspace->moved({move}, std::exchange(record, {}));
        notes().links().finish();
        SystemCalls::failing = SystemCalls::Names; // it can't tell what has moved
        notes().links().resume();
        notes().links().finish();
        SystemCalls::failing = SystemCalls::Nothing;
        const FileMover::Moved next{path(u"資料"_s), path(u"棚"_s)}; // by then, its folder has another name
        record = MoveRecord::begin(m_workspace->root());
        record->add(next);
        QVERIFY(QFile::rename(next.from, next.to));
        m_workspace->moved({next}, std::exchange(record, {}));
        notes().links().finish();
        notes().links().resume();
        QTRY_COMPARE(read(u"closed.md"_s), u"# closed\n[[新]]\n[b](棚/新.md)\n"_s);
        QTRY_COMPARE(read(u"棚/新.md"_s), u"# 新\n本文\n"_s);
        // A record lasts as long as its links are owed, so none may be left once they have all
        // followed.
        QTRY_VERIFY(!MoveRecord::isAnyLeft(m_workspace->root()));
    }

    /// Not even a healthy drive can say what lies behind a link that leads to itself.
    void textThatCantBeSavedIsLookedAtOnce()
    {
        // A link to itself can't be resolved, so looking up rund/x.png fails even when nothing is
        // simulated.
        QVERIFY(QFile::link(path(u"rund"_s), path(u"rund"_s)));
        write(u"a.md"_s, u"# a\n![](rund/x.png) [b](b.md)\n"_s);
        DocumentSession *const note = open(u"a.md"_s);
        QVERIFY(QFile::rename(path(u"b.md"_s), path(u"新.md"_s)));
        SystemCalls::failing = SystemCalls::Renames;
        m_editor->typeAtEnd(u"[b](b.md)"_s);
        note->saveNow();
        QTRY_VERIFY(note->saveFailed());
        m_workspace->moved({{path(u"b.md"_s), path(u"新.md"_s)}});
        // std::clock() counts the time the process spends computing, not the time that passes.
        // Trying again without a pause would use up nearly the whole second, while half of it is
        // the limit.
        const std::clock_t before = std::clock();
        QTest::qWait(1000);
        QVERIFY(std::clock() - before < CLOCKS_PER_SEC / 2); // of the processor's time
        SystemCalls::failing = SystemCalls::Nothing;
        note->saveNow();
        // Both links have followed: the one that was already in the file and the one in the text
        // that couldn't be saved.
        QTRY_VERIFY(read(u"a.md"_s).endsWith(u"[b](新.md)\n[b](新.md)"_s));
    }

    // One new title has to reach closed files, an open note without changes, an open note that is
    // being typed in, the archive and the trash. Case is ignored, heading and label are kept, and
    // a link within backticks is left alone.
    void linksFollowTheTitle()
    {
        const QString before = u"[[a]] [[A#節|名]] [b](a.md#節) `[[a]]`\n"_s;
        const QString after = u"[[新]] [[新#節|名]] [b](新.md#節) `[[a]]`\n"_s;
        for (const QString &name : {u"closed"_s, u"open"_s, u"edited"_s, u"_Archive/old"_s, u".trash/gone"_s})
            write(name + u".md"_s, u"# "_s + QFileInfo(name).fileName() + u'\n' + before);
        // Five notes from openFolder() and the five written here, those in _Archive and .trash
        // included.
        QTRY_COMPARE(m_workspace->library().notes().size(), 10);
        const auto dates = [this](const QString &name) { return FileDates::of(path(name)).value_or(FileDates::Dates()); };
        const FileDates::Dates closedBefore = dates(u"closed.md"_s);
        const FileDates::Dates openBefore = dates(u"open.md"_s);
        DocumentSession *const clean = open(u"open.md"_s);
        DocumentSession *const edited = open(u"edited.md"_s);
        // m_editor moves on with each note that is opened for the first time, so the editors
        // needed later are kept here.
        MemoryEditor *const editor = m_editor;
        open(u"a.md"_s);
        MemoryEditor *const target = m_editor;
        target->setText(u"# 新\n"_s);
        open(u"b.md"_s);
        // Typed while the links are being rewritten. This new [[a]] must become [[新]] as well,
        // without losing the rest.
        editor->typeAtEnd(u"続き [[a]]"_s); // meanwhile
        QTRY_COMPARE(read(u"closed.md"_s), u"# closed\n"_s + after);
        QTRY_COMPARE(clean->text(), u"# open\n"_s + after);
        QTRY_COMPARE(read(u"edited.md"_s), u"# edited\n"_s + after + u"続き [[新]]"_s);
        QCOMPARE(edited->text(), read(u"edited.md"_s));
        // Nearly as old as before, and yet no backup takes them for the same.
        constexpr qint64 second = 1'000'000'000;
        QCOMPARE(dates(u"closed.md"_s).created, closedBefore.created);
        // The date must move, so that the change is noticed, but by two seconds at most, so that
        // the note keeps its place among the others by date.
        const qint64 later = dates(u"closed.md"_s).modified.nanoseconds - closedBefore.modified.nanoseconds;
        QVERIFY(later > 0 && later <= 2 * second);
        QTRY_VERIFY(dates(u"open.md"_s).modified.nanoseconds < openBefore.modified.nanoseconds + 3 * second);
        QTRY_VERIFY(dates(u"open.md"_s).modified > openBefore.modified);
        // These notes lie one folder deeper, so the path gains "../", while links by name stay
        // short.
        QTRY_COMPARE(read(u"_Archive/old.md"_s), u"# old\n[[新]] [[新#節|名]] [b](../新.md#節) `[[a]]`\n"_s);
        QTRY_COMPARE(read(u".trash/gone.md"_s), u"# gone\n[[新]] [[新#節|名]] [b](../新.md#節) `[[a]]`\n"_s);
        QVERIFY(notes().withUnsavedProblem().isEmpty());

        // Once more, before anybody can have read those notes again; and somebody leaves at once.
        open(u"新.md"_s);
        target->setText(u"# 次\n"_s);
        // saveOrPreserveAll() must finish the renaming and the links before it returns, as the
        // files are read right after it without waiting.
        QVERIFY(notes().saveOrPreserveAll().isEmpty());
        QVERIFY(read(u"closed.md"_s).startsWith(u"# closed\n[[次]] [[次#節|名]]"_s));
        QVERIFY(clean->text().startsWith(u"# open\n[[次]]"_s));
    }

    // After a.md has become z.md, 資料/a.md is the one note still called a. An unchanged [[a]] would
    // now lead there, so it has to become [[z]].
    void linksByNameLeadWhereTheyLedBesideAnotherNoteOfThatName()
    {
        write(u"資料/a.md"_s, u"# a\n"_s);
        write(u"b.md"_s, u"# b\n[[a]] [x](a.md)\n"_s);
        QTRY_COMPARE(m_workspace->library().notes().size(), 6);
        open(u"a.md"_s);
        m_editor->setText(u"# z\n"_s);
        QVERIFY(notes().saveOrPreserveAll().isEmpty());
        QCOMPARE(read(u"b.md"_s), u"# b\n[[z]] [x](z.md)\n"_s);
    }

    /// The drive has taken a text without saying so, and then the program itself changes the title in that.
    void aNoteIsRenamedAfterASaveThatNobodyKnowsOf()
    {
        DocumentSession *const a = open(u"a.md"_s);
        m_editor->typeAtEnd(u"mehr"_s);
        // The file takes the new text although the save is reported as failed, so the session's
        // idea of what is on disk is out of date.
        SystemCalls::obeys = true;
        SystemCalls::failing = SystemCalls::Renames;
        a->saveNow();
        QTRY_VERIFY(a->saveFailed());
        SystemCalls::failing = SystemCalls::Nothing;
        SystemCalls::obeys = false;
        m_editor->typeAtEnd(u" und mehr"_s);
        const QString text = a->text();
        m_workspace->naming().finishNote(path(u"a.md"_s), u"neu"_s, u"a"_s);
        QTRY_COMPARE(a->file(), path(u"neu.md"_s));
        notes().links().finish();
        a->saveNow();
        // Ends on either outcome, so that a conflict is reported at once by the next line and not
        // after a timeout.
        QTRY_VERIFY(!a->isDirty() || a->conflict());
        QVERIFY(!a->conflict());
        QCOMPARE(read(u"neu.md"_s), QString(text).replace(u"# a"_s, u"# neu"_s));
    }

    // Checks what an editor is offered for completing links and tags. A name that occurs several
    // times is listed once, and notes in the trash or with names that no link can hold are left
    // out.
    void editorsLearnNamesOfNotesAndTags()
    {
        write(u"資料/b.md"_s, u"# b\n## 節\n## 節\n### 項\n#仕事/予算 #仕事/会議 #雑"_s);
        write(u"資料/e.md"_s, u"# e\n#雑"_s);
        write(u"x資料/b.md"_s, u"# b\n## 別"_s);
        write(u".trash/t.md"_s, u"# t\n"_s);
        write(u"C# [1].md"_s, u"# C#\n"_s); // no link can hold that name
        QTRY_COMPARE(m_workspace->library().notes().size(), 10);
        // The headings arrive later through a callback. The optional tells no answer, "(none)",
        // from an answer without headings, which is an empty string.
        const auto headings = [this](const QString &note, const QString &link) {
            std::optional<QString> titles;
            open(note)->sources().headings(link, this, [&titles](const QList<EditorSources::Heading> &headings) {
                titles = QString();
                for (const auto &heading : headings)
                    *titles += heading.title + u' ';
            });
            return QTest::qWaitFor([&titles] { return titles.has_value(); }) ? titles->trimmed() : u"(none)"_s;
        };
        QCOMPARE(headings(u"資料/d.md"_s, u"B"_s), u"節 項"_s);       // beside it
        // From a.md, B means the b.md in the root, which has nothing but its title, and the title
        // isn't counted as a heading.
        QCOMPARE(headings(u"a.md"_s, u"B"_s), QString());            // the shortest path
        QCOMPARE(headings(u"x資料/b.md"_s, u"資料/b"_s), u"節 項"_s); // not "x資料/b"
        const EditorSources &sources = notes().active()->sources();
        QStringList names = sources.noteNames();
        names.sort();
        QCOMPARE(names, (QStringList{u"a"_s, u"b"_s, u"c"_s, u"d"_s, u"e"_s, u"無題のメモ"_s}));
        // 雑 is used in two notes and comes first. 仕事 is listed too, although it is written just as
        // the first part of longer tags.
        QCOMPARE(sources.tagNames(), (QStringList{u"雑"_s, u"ProjectX"_s, u"仕事"_s, u"仕事/会議"_s, u"仕事/予算"_s}));
    }

    // Text brought over from another note needs its links adapted, and headings need a file to be
    // read. Neither may make the window's thread touch the drive, however slow that is.
    void whatOtherNotesSayWaitsForNoSlowDrive()
    {
        write(u"資料/c.md"_s, u"# c\n## 節\n"_s);
        write(u"資料/x.png"_s, u"x"_s);
        write(u"_Archive/資料/e.md"_s, u"x"_s);
        QTRY_COMPARE(m_workspace->library().notes().size(), 7);
        const EditorSources &sources = open(u"a.md"_s)->sources();
        notes().finishWork();
        // Links that meant something beside 資料/d.md get its folder. [[c]] needs it as well, since
        // the root has a c.md of its own. The missing x.webp and the bare #a stay as they are.
        const QString link = u"![](x.png) [c](c.md#節) [[c]] ![[x.webp]] [e](#a)"_s, here = u"![](資料/x.png) [c](資料/c.md#節) [[資料/c]] ![[x.webp]] [e](#a)"_s;
        QCOMPARE(sources.brought({link, {}}, path(u"資料/d.md"_s)), (QStringList{here, {}}));

        std::atomic<int> asked = 0, delay = 200;
        // Calls from the window's thread are counted, and those from other threads are delayed by
        // 200 ms. Both numbers are atomic because several threads use them.
        SystemCalls::before = [&asked, &delay] { qApp->thread() == QThread::currentThread() ? void(++asked) : QThread::msleep(delay); };
        qsizetype found = -1;
        sources.headings(u"資料/c"_s, this, [&found](const QList<EditorSources::Heading> &headings) { found = headings.size(); });
        // Still -1 if the callback hasn't run yet, which shows that the headings were not fetched
        // on the spot.
        const qsizetype foundAtOnce = found;
        QStringList texts;
        // A link in an archived note is read as if the note still lay in its old folder, so both
        // paths give the same result.
        for (const QString &note : {u"資料/d.md"_s, u"_Archive/資料/e.md"_s})
            texts += sources.brought({link}, path(note));
        // Copied before the event loop runs again, as later calls by the window's thread aren't
        // meant here.
        const int askedByWindow = asked;
        delay = 0;
        QTRY_COMPARE(found, 1);
        // The hook refers to local variables, so it goes before the comparisons, which leave the
        // function when they fail.
        SystemCalls::before = nullptr;
        QCOMPARE(texts, (QStringList{here, here}));
        QCOMPARE(foundAtOnce, -1);
        QCOMPARE(askedByWindow, 0);
    }

    // Follows links as somebody would who clicks on them: to a note beside this one, to a heading,
    // and to notes that don't exist yet and are made with a usable file name.
    void linksOfTheOpenNoteAreFollowed()
    {
        write(u"資料/c.md"_s, u"# c\n## 節\n"_s);
        write(u"Ideas.md/x.md"_s, u"# x\n"_s); // a folder has the name of the file to be
        QTRY_COMPARE(m_workspace->library().notes().size(), 7);
        const auto follow = [this](const QString &link) {
            notes().active()->requests().openWikiLink(link);
            notes().finishWork();
            return active();
        };
        open(u"資料/d.md"_s);
        // Case is ignored, the space before the heading doesn't matter, and 資料/c.md wins over the
        // c.md in the root because it lies beside the open note.
        QCOMPARE(follow(u"C# 節"_s), u"資料/c.md"_s);
        m_editor->showInWindow();
        // "# c\n" is four characters long, so a place at 4 or later is the heading 節 and not the
        // title.
        QTRY_VERIFY(m_editor->revealed && m_editor->revealed->location >= 4);
        QCOMPARE(follow(u" #節"_s), u"資料/c.md"_s);
        // Folder, extension and heading are dropped from the link, which leaves Ideas. Ideas.md is
        // the name of a folder here, so the new note gets a 2.
        QCOMPARE(follow(u"sub/Ideas.MD#y"_s), u"Ideas 2.md"_s);
        QCOMPARE(read(u"Ideas 2.md"_s), u"# Ideas\n\n"_s);
        for (int i = 0; i < 2; ++i) { // no hidden file, and not another one each time
            // The leading dot goes and the colon becomes a hyphen. The second round must find the
            // same note again under that changed name, not make an "x-y 2.md".
            QCOMPARE(follow(u".x:y"_s), u"x-y.md"_s);
            QTRY_VERIFY(m_workspace->library().note(path(u"x-y.md"_s)));
            open(u"資料/d.md"_s);
        }
        // Nothing is left of "..." that could name a file, so the open note stays.
        QCOMPARE(follow(u"..."_s), u"資料/d.md"_s);
        m_workspace->list().setSearchText(u"x"_s);
        notes().active()->requests().showTag(u"ProjectX"_s);
        // Tags are compared without regard to case, so the place holds the small letters. Showing
        // a tag also clears the search, which could otherwise hide its notes.
        QCOMPARE(m_workspace->list().place(), SidebarItem::tag(u"projectx"_s));
        QCOMPARE(m_workspace->list().searchText(), QString());
    }

    // The file is copied into the _Attachments folder at the root, and the link is written
    // relative to the note, which lies one folder down and so needs "../".
    void droppedFilesGoToTheAttachments()
    {
        write(u"x.png"_s, u"x"_s);
        DocumentSession *const d = open(u"資料/d.md"_s);
        const EditorSources::Attachments to = d->sources().attachments();
        QCOMPARE(to.store.importFiles({path(u"x.png"_s)}).markdown(to.note), u"![](../_Attachments/x.png)"_s);
        QVERIFY(QFile::exists(path(u"_Attachments/x.png"_s)));
    }

    // a.md may become A.md, as the name differs from its own by case alone. B.md, however, is
    // another file with its own text, so b.md has to become "B 2.md" and leave that one untouched.
    void renamesByCaseAlone()
    {
        open(u"a.md"_s);
        m_editor->setText(u"# A\n"_s);
        open(u"b.md"_s);
        QTRY_COMPARE(read(u"A.md"_s), u"# A\n"_s);
        write(u"B.md"_s, u"ほか"_s);
        m_editor->setText(u"# B\n"_s);
        open(u"c.md"_s);
        QTRY_COMPARE(read(u"B 2.md"_s), u"# B\n"_s);
        QCOMPARE(read(u"B.md"_s), u"ほか"_s);
    }

    // A file whose name differs from its title was named by hand, and a new title doesn't rename
    // it. Once name and title are the same, as with 手, the file follows the title from then on.
    void handNamedFileKeepsItsName()
    {
        write(u"手.md"_s, u"# 題\n"_s);
        DocumentSession *const session = open(u"手.md"_s);
        m_editor->setText(u"# 別の題\n"_s);
        notes().saveAll();
        QTRY_COMPARE(read(u"手.md"_s), u"# 別の題\n"_s);
        m_editor->setText(u"# 手\n"_s); // from now on both are one
        notes().saveAll();
        // The save in which both are equal has to be complete before the title changes again.
        session->finishWork();
        m_editor->setText(u"# 足\n"_s);
        notes().saveAll();
        QTRY_COMPARE(active(), u"足.md"_s);
    }

    // Renaming a file by hand changes the title with it, so the two stay one and a later title
    // still renames the file. This holds for a note with a heading and for one without, which gets
    // a heading from its new name.
    void fileFollowsTheTitleAfterItGotAnotherName()
    {
        write(u"無題名.md"_s, u"本文\n"_s); // its title is the file's name
        for (const QString &name : {u"a"_s, u"無題名"_s}) {
            open(name + u".md"_s);
            m_editor->moveCaret(2);
            m_workspace->naming().finishNote(path(name + u".md"_s), name + u"新"_s, name);
            QTRY_VERIFY(m_editor->displayedText().startsWith(u"# %1新\n"_s.arg(name)));
            // The first rename and its links must be done before the next title is typed, or the
            // two would overlap.
            m_workspace->files().finish();
            notes().links().finish();
            m_editor->setText(u"# %1最新\n本文"_s.arg(name));
            // The end of the text lies in the second line, so the caret has left the title.
            m_editor->moveCaret(m_editor->displayedText().size());
            QTRY_COMPARE(active(), name + u"最新.md"_s);
        }
    }

    // On a drive that ignores case, Plan and PLAN are the same folder. Links within the folder and
    // out of it don't contain its name and keep their text, and just the link from c.md into it
    // changes.
    void newCapitalsOfAFolderChangeNoLinkWithinIt()
    {
        write(u"Plan/e.md"_s, u"# e\n[f](f.md)\n"_s);
        write(u"Plan/f.md"_s, u"# f\n[c](../c.md)\n"_s);
        write(u"c.md"_s, u"# c\n[f](Plan/f.md)\n"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"Plan/e.md"_s)));
        SystemCalls::isStick = true;
        const auto end = qScopeGuard([] { SystemCalls::isStick = false; });
        m_workspace->files().rename(path(u"Plan"_s), u"PLAN"_s);
        m_workspace->files().finish();
        notes().links().finish();
        QCOMPARE(read(u"PLAN/e.md"_s), u"# e\n[f](f.md)\n"_s);
        QCOMPARE(read(u"PLAN/f.md"_s), u"# f\n[c](../c.md)\n"_s);
        QCOMPARE(read(u"c.md"_s), u"# c\n[f](PLAN/f.md)\n"_s);
    }

    // One pair of folder paths stands for everything below it. Open notes, selection, place, sort
    // order, pins, ids and links from outside all have to follow from that pair alone.
    void everythingFollowsAFolder()
    {
        write(u"資料/内/e.md"_s, u"# e\n"_s);
        write(u"b.md"_s, u"[d](資料/d.md) [e](資料/内/e.md)"_s);
        QTRY_COMPARE(m_workspace->library().notes().size(), 6);
        DocumentSession *const d = open(u"資料/d.md"_s);
        m_editor->typeAtEnd(u"続き"_s);
        DocumentSession *const e = open(u"資料/内/e.md"_s);
        m_workspace->setPinned({path(u"資料/d.md"_s), path(u"資料/内/e.md"_s)}, true);
        m_workspace->list().setPlace(SidebarItem::folder(path(u"資料/内"_s)));
        m_workspace->list().setSortKey(SortKey::Title);
        const qint64 id = m_workspace->library().note(d->file())->facts().id;
        d->finishWork();

        // The files are moved first and the workspace is told afterwards, as moved() is about what
        // has already happened.
        QVERIFY(QFile::rename(path(u"資料"_s), path(u"新"_s)));
        m_workspace->moved({{path(u"資料"_s), path(u"新"_s)}});
        QCOMPARE(d->file(), path(u"新/d.md"_s));
        QCOMPARE(active(), u"新/内/e.md"_s);
        QCOMPARE(m_workspace->list().selectedNote(), e->file());
        QCOMPARE(m_workspace->list().place(), SidebarItem::folder(path(u"新/内"_s)));
        QCOMPARE(m_workspace->list().order().key, SortKey::Title);
        QVERIFY(m_workspace->isPinned(d->file()) && m_workspace->isPinned(e->file()));
        QTRY_COMPARE(read(u"b.md"_s), u"[d](新/d.md) [e](新/内/e.md)"_s);
        QTRY_VERIFY(m_workspace->library().note(d->file()));
        QCOMPARE(m_workspace->library().note(d->file())->facts().id, id);
        notes().goBack();
        QCOMPARE(notes().active(), d);

        // m_editor still belongs to e, the last note opened for the first time, although d is
        // active. So the unsaved text is in a note that nobody is looking at.
        m_editor->typeAtEnd(u"まだ"_s);
        QVERIFY(QDir().mkdir(path(u".trash"_s)) && QFile::rename(path(u"新"_s), path(u".trash/新"_s)));
        // left() differs from moved(): the notes are closed and lose their pins, but their unsaved
        // text still goes into the file at its new place. Links to them keep their old text.
        m_workspace->left({{path(u"新"_s), path(u".trash/新"_s)}});
        QVERIFY(notes().all().isEmpty() && !notes().active() && !notes().canGoForward());
        QVERIFY(m_workspace->list().selectedNote().isEmpty() && m_workspace->pins().all().isEmpty());
        QCOMPARE(m_workspace->list().place(), SidebarItem{});
        QCOMPARE(read(u".trash/新/内/e.md"_s), u"# e\nまだ"_s);
        QCOMPARE(read(u"b.md"_s), u"[d](新/d.md) [e](新/内/e.md)"_s);
    }

    // When its folder vanishes, the list falls back to the default place. It may not jump back
    // when the folder returns, since a new note has been started there in the meantime.
    void theListStaysWhereSomebodyWorksWhenItsFolderComesBack()
    {
        NoteList &list = m_workspace->list();
        list.setPlace(SidebarItem::folder(path(u"資料"_s)));
        // A leading dot hides the folder from the workspace, just as if it had been deleted.
        QVERIFY(QDir().rename(path(u"資料"_s), path(u".資料"_s)));
        QTRY_COMPARE(list.place(), SidebarItem{});
        m_workspace->newNote();
        QVERIFY(QDir().rename(path(u".資料"_s), path(u"資料"_s)));
        QTRY_COMPARE(m_workspace->library().folders().size(), 1);
        QTest::qWait(100);
        QCOMPARE(list.place(), SidebarItem{});
    }

    // The library takes the title from the text being typed, before it is saved. Once the text is
    // the same as the file again, what another program writes there counts once more, in the list
    // and in the editor.
    void listShowsWhatIsTyped()
    {
        const auto title = [this](const QString &name) {
            const NoteSummary *const note = m_workspace->library().note(path(name));
            return note ? (*note)->title : QString();
        };
        open(u"a.md"_s);
        m_editor->setText(u"# い\n"_s);
        QTRY_COMPARE(title(u"a.md"_s), u"い"_s);
        QCOMPARE(notes().activeTitle(), u"い"_s);
        m_editor->setText(u"# a\n本文\n"_s); // taken back before it was saved
        notes().saveAll();
        write(u"a.md"_s, u"# ろ\n"_s);
        QTRY_COMPARE(title(u"a.md"_s), u"ろ"_s);
        QTRY_COMPARE(notes().active()->text(), u"# ろ\n"_s);
        QTRY_COMPARE(notes().activeTitle(), u"ろ"_s);

        // What the program itself changes in a text that somebody has typed, too.
        const auto links = [this] { return (*m_workspace->library().note(path(u"b.md"_s)))->linkKeys; };
        DocumentSession *const b = open(u"b.md"_s);
        m_editor->setText(u"# b\n[[ろ]]\n"_s);
        QTRY_VERIFY(links().contains(u"ろ"_s));
        b->saveNow();
        b->finishWork();
        // Stands for a change made by the program itself, which takes another way into the editor
        // than typing. The cast is needed because the session hands out a more general type.
        static_cast<MemoryEditor &>(b->editor()).replaceWholeText(u"# b\n[[は]]\n"_s);
        b->saveNow();
        QTRY_VERIFY(links().contains(u"は"_s));
    }

    /// Typing, saving and scanning overlap: the list shows what was typed last, and in the end what the file says.
    void listKeepsUpWithOverlappingSaves()
    {
        const auto title = [this] { return (*m_workspace->library().note(path(u"a.md"_s)))->title; };
        DocumentSession *const a = open(u"a.md"_s);
        m_editor->setText(u"# い\n"_s);
        a->saveNow();
        m_editor->setText(u"# ろ\n"_s); // while that save runs
        // The session announces its text while an older one is being saved, so the result of that
        // save must not bring back the older title.
        emit a->liveChanged();
        a->finishWork();
        write(u"x.md"_s, u"# x\n"_s);
        // Reading another note gives the library a fresh result to take in, which must not replace
        // the title that was typed last.
        m_workspace->library().reread({path(u"x.md"_s)});
        QTRY_VERIFY(m_workspace->library().note(path(u"x.md"_s)));
        QCOMPARE(title(), u"ろ"_s);

        a->saveNow();
        a->finishWork();
        emit a->liveChanged(); // late
        // Ten more notes push a out of the open ones. By then its file is called ろ.md after its
        // title, and with the session gone, the title comes from the file again.
        for (int i = 0; i < 10; ++i) {
            write(u"n%1.md"_s.arg(i), u"# n%1\n"_s.arg(i));
            open(u"n%1.md"_s.arg(i));
        }
        QTRY_VERIFY(!notes().all().contains(a));
        QTRY_VERIFY(m_workspace->library().note(path(u"ろ.md"_s)));
        write(u"ろ.md"_s, u"# は\n"_s);
        QTRY_COMPARE((*m_workspace->library().note(path(u"ろ.md"_s)))->title, u"は"_s);
    }

    // Opening another folder saves what was typed before it returns. b.md was deleted while it was
    // open, so its text goes into a new file with a note about its origin in the name, and the
    // deleted file isn't brought back.
    void leavesNothingUnsavedBehind()
    {
        open(u"a.md"_s);
        m_editor->typeAtEnd(u"続き"_s);
        open(u"b.md"_s);
        QVERIFY(QFile::remove(path(u"b.md"_s)));
        m_editor->typeAtEnd(u"続き"_s);
        QVERIFY(m_workspace->openFolder(m_folder->path()));
        QCOMPARE(read(u"a.md"_s), u"# a\n本文\n続き"_s);
        QCOMPARE(read(u"b（この Mac の変更）.md"_s), u"# b\n本文\n続き"_s);
        QVERIFY(!notes().active() && notes().all().isEmpty());
    }

    /// Whatever is left to do then holds the window up.
    void aFolderIsLeftWhenFilesHaveTheirNames()
    {
        write(u"z.md"_s, u"[[a]]\n"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"z.md"_s)));
        open(u"a.md"_s);
        m_editor->setText(u"# 題\n"_s);
        QString left;
        // Called at the moment the folder is about to be left. Reading both files here shows that
        // the rename and its links were finished before that, and not just some time later.
        m_workspace->beforeLeaving = [this, &left](const QString &) {
            left = read(u"題.md"_s) + read(u"z.md"_s);
            return nullptr;
        };
        m_workspace->show(m_folder->path(), {}, [](bool) {});
        QTRY_COMPARE(left, u"# 題\n[[題]]\n"_s);
        QCOMPARE(m_workspace->root(), m_folder->path());
    }

    // Leaving the folder has to wait while a word is being composed, as its text isn't settled
    // yet. The request isn't lost: once the composition is over, the finished text is saved and
    // the folder changes.
    void aFolderIsLeftWhenNothingIsComposedAnyMore()
    {
        open(u"a.md"_s);
        m_editor->composition = u"かな"_s;
        m_workspace->show(m_folder->path(), {}, [](bool) {});
        QTest::qWait(200);
        QCOMPARE(active(), u"a.md"_s);
        m_editor->composition.clear();
        m_editor->typeAtEnd(u"仮名"_s);
        QTRY_COMPARE(m_workspace->root(), m_folder->path());
        QCOMPARE(read(u"a.md"_s), u"# a\n本文\n仮名"_s);
    }
};

// Runs without a graphical interface, which is enough because MemoryEditor stands in for the real
// editor.
QTEST_GUILESS_MAIN(OpenNotesTest)
#include "OpenNotesTest.moc"
