/*
 * Opens a workspace on a folder on disk, changes the files behind its back with renames, deletions
 * and rewrites, and waits until open sessions, note list and disk agree. What can be followed or
 * merged must reach both the session and its file without an unsaved problem; what cannot must end
 * in a conflict and leave the other version as it stands. Results arrive through the event loop,
 * so they are polled with QTRY macros, and a fixed wait stands where nothing may happen. Text in
 * the editor's composition holds a merge back, which lets a test look at the moment before it.
 */
#include "base/FileDates.h"
#include "tests/core/workspace/OpenFolder.h"

#include <QDir>

/// Notes that are open here while other computers write, move and rename them.
class OthersVersionsTest : public OpenFolder {
    Q_OBJECT

private slots:
    void init() { openFolder(); }
    void cleanup() { m_workspace.reset(); }

    // The first rename stays in the folder, so the session goes along with its typed words. The
    // second takes b.md to where it is not found again, so those words must be reported as a
    // problem and not written to a new b.md.
    void followsNotesThatOthersMove()
    {
        open(u"a.md"_s);
        m_editor->typeAtEnd(u"まだ"_s);
        QVERIFY(QFile::rename(path(u"a.md"_s), path(u"資料/z.md"_s)));
        QTRY_COMPARE(active(), u"資料/z.md"_s);
        QTRY_COMPARE(read(u"資料/z.md"_s), u"# a\n本文\nまだ"_s);
        QCOMPARE(read(u"a.md"_s), u"(none)"_s);

        DocumentSession *const b = open(u"b.md"_s);
        QVERIFY(QFile::rename(path(u"b.md"_s), m_folder->filePath(u"b.md"_s)));
        m_editor->typeAtEnd(u"まだ"_s);
        QTRY_COMPARE(b->conflict(), DocumentSession::Conflict::Missing);
        // Only b may be listed: a.md was typed in as well, but its words have reached the new
        // place.
        QCOMPARE(notes().withUnsavedProblem(), QList{b});
    }

    /// Sticks and Windows disks find them by the old ones still.
    void newCapitalsMakeNoSecondNote()
    {
        write(u"Plan/e.md"_s, u"# e\n"_s);
        m_workspace->list().setPlace(SidebarItem::folder(path(u"Plan"_s)));
        QTRY_COMPARE(m_workspace->list().displayed().noteCount(), 1);
        open(u"Plan/e.md"_s);
        QVERIFY(QDir().rename(path(u"Plan"_s), path(u"PLAN"_s)));
        SystemCalls::isStick = true;
        // The flag is static and the QTRY macros return from the test when they fail, so only a
        // guard keeps it from leaking into the tests that follow.
        const auto end = qScopeGuard([] { SystemCalls::isStick = false; });
        QTRY_COMPARE(active(), u"PLAN/e.md"_s);
        QTRY_COMPARE(m_workspace->list().place(), SidebarItem::folder(path(u"PLAN"_s)));
        QTRY_COMPARE(m_workspace->list().displayed().rows.keys(), QStringList(path(u"PLAN/e.md"_s)));
        m_editor->typeAtEnd(u"まだ"_s);
        notes().saveAll();
        QTRY_COMPARE(read(u"PLAN/e.md"_s), u"# e\nまだ"_s);
        // It would be 7 if Plan/e.md were still counted beside PLAN/e.md.
        QCOMPARE(m_workspace->library().notes().size(), 6);
    }

    /// A sync program makes a new file then and deletes the old one, and links have followed in it.
    void followsANoteThatAnotherComputerMoved_data()
    {
        QTest::addColumn<QString>("place");
        QTest::addColumn<QString>("typed");
        QTest::newRow("moved") << u"資料/a.md"_s << u""_s;
        // The typed link is relative to the old place, so it has to follow too: in 資料 it becomes
        // ![](図.png).
        QTest::newRow("moved while somebody types") << u"資料/a.md"_s << u"まだ ![](資料/図.png)"_s;
        QTest::newRow("archived") << u"_Archive/a.md"_s << u"まだ"_s;
        // The name differs from a.md here, so the note has to be known by more than its file name.
        QTest::newRow("trashed beside another") << u".trash/a 2.md"_s << u"まだ"_s;
    }
    void followsANoteThatAnotherComputerMoved()
    {
        QFETCH(QString, place);
        QFETCH(QString, typed);
        // How links reach 資料 from the new place: within 資料 nothing is needed, from _Archive and
        // .trash it takes one step up first.
        const QString way = place == u"資料/a.md"_s ? u""_s : u"../資料/"_s;
        // arg fills both %1 at once: with "../資料/" the links become ../資料/図.png and ../資料/d.md.
        const auto text = [](const QString &way) { return u"# a\n![](%1図.png) [d](%1d.md)\n"_s.arg(way); };
        write(u"a.md"_s, text(u"資料/"_s));
        write(u"資料/図.png"_s, u"絵"_s);
        // Its title and name are those of the moved note and one link target differs, 別.png for
        // 図.png. Comparing the texts without their link targets would make the two look alike.
        write(u"資料/別/a.md"_s, text(u"../資料/"_s).replace(u"図"_s, u"別"_s)); // as new, but another one
        DocumentSession *const a = open(u"a.md"_s);
        if (!typed.isEmpty())
            m_editor->typeAtEnd(typed);
        write(place, text(way));
        QVERIFY(QFile::remove(path(u"a.md"_s)));
        QTRY_COMPARE(a->file(), path(place));
        // The typed words are not in the file that arrived, so they must be added to it, with
        // their own link changed in the same way as the others.
        QTRY_COMPARE(read(place), text(way) + QString(typed).replace(u"資料/"_s, way));
        QTRY_COMPARE(m_editor->displayedText(), read(place));
        QVERIFY(!a->hasUnsavedProblem());
        QCOMPARE(read(u"a.md"_s), u"(none)"_s);
    }

    // Two rounds: first only links differ there while words are typed here, which merges; then
    // both sides change the same links to different targets, which nobody but the user can decide.
    void whatOnlyLinksChangeIsNoConflict()
    {
        write(u"b.md"_s, u"# b\n[[a]] [[a]] [c](c.md)\n"_s);
        DocumentSession *const b = open(u"b.md"_s);
        MemoryEditor *const editor = m_editor;
        editor->typeAtEnd(u"まだ [[a]]"_s);
        const QString followed = u"# b\n[[新]] [[新]] [c](資料/c.md)\n"_s; // there
        write(u"b.md"_s, followed);
        // While a word is being composed the editor's text must not be replaced, so even saveNow
        // and finishWork have to leave the file as the other computer wrote it.
        editor->composition = u"あ"_s;
        b->saveNow();
        b->finishWork();
        QCOMPARE(read(u"b.md"_s), followed);
        editor->composition.clear();
        // The link typed here named the old target and appears nowhere in the other version, yet
        // it follows like the two before it: [[a]] becomes [[新]].
        QTRY_COMPARE(read(u"b.md"_s), u"# b\n[[新]] [[新]] [c](資料/c.md)\nまだ [[新]]"_s);
        QCOMPARE(editor->displayedText(), read(u"b.md"_s));
        editor->setText(u"# b\n[[ほか]] [[ほか]] [c](資料/c.md)\nまだ"_s);
        write(u"b.md"_s, u"# b\n[[新しい]] [[新しい]] [c](資料/c.md)\nまだ [[新しい]]"_s);
        b->saveNow();
        QTRY_COMPARE(b->conflict(), DocumentSession::Conflict::ChangedElsewhere); // the same links were changed here
    }

    /// Nobody is asked whose words shall go as long as all can stay.
    void whatTwoPeopleWriteInDifferentPlacesIsNoConflict_data()
    {
        QTest::addColumn<QString>("before");
        QTest::addColumn<QString>("here");
        QTest::addColumn<QString>("theirs");
        QTest::addColumn<QString>("both"); // nothing when somebody has to choose
        // 米 is saved first in this row, but theirs lacks it and was written from the text before.
        // Had the saved text been the base, 米 would count as deleted there and changed here.
        QTest::newRow("lines") << u"# b\n卵\n"_s << u"# b\n卵\n米を二キロ"_s << u"# b\n牛乳\n卵\n"_s << u"# b\n牛乳\n卵\n米を二キロ\n"_s;
        // Here the base is the text with 米 in it: this side makes it 米を二キロ, the other adds 海苔
        // below, and both changes fit together.
        QTest::newRow("they have seen what was saved here") << u"# b\n卵\n"_s << u"# b\n卵\n米を二キロ"_s << u"# b\n卵\n米\n海苔"_s << u"# b\n卵\n米を二キロ\n海苔"_s;
        // Both add a line after 卵. Theirs comes first, and the line begun here stays last, where
        // somebody is still writing.
        QTest::newRow("a new line begins here") << u"# b\n卵\n"_s << u"# b\n卵\n米を\n"_s << u"# b\n卵\n海苔"_s << u"# b\n卵\n海苔\n米を\n"_s;
        // 3時 became 4時 here and 5時 there. The added 米 could be merged, but one such line is enough
        // to make somebody choose.
        QTest::newRow("the same line") << u"# b\n3時\n"_s << u"# b\n4時\n米"_s << u"# b\n5時\n"_s << QString();
        // The deleted 卵 lies apart from the added 米, with 海苔 unchanged between them, so both
        // changes hold.
        QTest::newRow("a line is gone there") << u"# b\n卵\n海苔\n"_s << u"# b\n卵\n海苔\n米"_s << u"# b\n海苔\n"_s << u"# b\n海苔\n米\n"_s;
        // The missing line is the last one, right where 米 was added. A file that is only half
        // written looks the same, so this must not be taken for a deletion.
        QTest::newRow("still being written there") << u"# b\n卵\n海苔\n"_s << u"# b\n卵\n海苔\n米"_s << u"# b\n卵\n"_s << QString();
    }
    void whatTwoPeopleWriteInDifferentPlacesIsNoConflict()
    {
        QFETCH(QString, before);
        QFETCH(QString, here);
        QFETCH(QString, theirs);
        QFETCH(QString, both);
        write(u"b.md"_s, before);
        DocumentSession *const b = open(u"b.md"_s);
        // True for the first three rows. They save 米 before the other version comes, so the
        // session has two earlier texts that theirs may be built on.
        if (before.startsWith(u"# b\n卵\n"_s) && here.contains(u"米を"_s)) {
            m_editor->typeAtEnd(u"米"_s);
            b->saveNow();
            QTRY_COMPARE(read(u"b.md"_s), before + u"米"_s);
        }
        m_editor->setText(here);
        write(u"b.md"_s, theirs);
        m_editor->composition = u"あ"_s;
        b->saveNow();
        // Gives a wrong write time to happen; the file must still be theirs, whether the row ends
        // in a merge or in a conflict.
        QTest::qWait(50);
        QCOMPARE(read(u"b.md"_s), theirs);
        m_editor->composition.clear();
        if (both.isEmpty()) {
            QTRY_COMPARE(b->conflict(), DocumentSession::Conflict::ChangedElsewhere);
            QCOMPARE(read(u"b.md"_s), theirs);
            return;
        }
        QTRY_COMPARE(read(u"b.md"_s), both);
        QTRY_COMPARE(m_editor->displayedText(), both);
        QVERIFY(!b->hasUnsavedProblem());
    }

    /// It waits for the word, but what stands there already is safe.
    void anotherVersionComesWhileSomebodyComposes()
    {
        DocumentSession *const b = open(u"b.md"_s);
        m_editor->typeAtEnd(u"続き"_s);
        m_editor->composition = u"あ"_s;
        write(u"b.md"_s, u"# b\n海苔\n本文\n"_s);
        // Counts how often the session starts or stops saving. Trying again without a pause during
        // the composition would bring far more than a few signals in 300 ms.
        const QSignalSpy changes(b, &DocumentSession::savingChanged);
        notes().settle([] {});
        QTest::qWait(300);
        QVERIFY(changes.size() < 10); // nobody is kept busy meanwhile
        // The editor cannot take the merged text yet, so the words go to a copy beside the note.
        // That counts as kept: nothing is returned as unsaved, and no conflict is raised.
        QVERIFY(notes().saveOrPreserveAll().isEmpty());
        QVERIFY(!b->conflict());
        // The copy holds 続き but not あ, which is still being composed.
        QCOMPARE(read(u"b（この Mac の変更）.md"_s), u"# b\n本文\n続き"_s);
    }

    void linksBringNoDeletedNoteBackAndStopNoSaving()
    {
        write(u"b.md"_s, u"# b\n[[a]]\n"_s);
        write(u"c.md"_s, u"# c\n[[a]]\n"_s);
        // Waits for the link in c.md to be known and not just for the file, since the rename below
        // has to find who links to a.md.
        QTRY_VERIFY(m_workspace->library().note(path(u"c.md"_s)) && !(*m_workspace->library().note(path(u"c.md"_s)))->linkKeys.isEmpty());
        DocumentSession *const b = open(u"b.md"_s);
        DocumentSession *const c = open(u"c.md"_s);
        LinkRewriter::Turn other; // so that nobody looks before the links follow
        // Keeping a copy of the turn holds up the link rewriter until other.reset(). The deletion
        // of b.md and the new text of c.md thus surely come between the rename and the rewriting
        // of links.
        notes().links().whenReady([&other](const LinkRewriter::Turn &turn) { other = turn; });
        QTRY_VERIFY(other.use_count() > 0);
        QTRY_VERIFY(other.use_count() > 0);
        m_workspace->files().rename(path(u"a.md"_s), u"新"_s);
        QVERIFY(QFile::remove(path(u"b.md"_s)));
        write(u"c.md"_s, u"# c\n[[a]]\nほかのコンピュータで"_s);
        other.reset();
        QTRY_VERIFY(QFile::exists(path(u"新.md"_s)));
        // The link is changed in the text that the other computer wrote, not in the older one this
        // session had loaded, which would have lost the last line.
        QTRY_COMPARE(read(u"c.md"_s), u"# c\n[[新]]\nほかのコンピュータで"_s);
        notes().links().finish();
        QVERIFY(!b->hasUnsavedProblem() && !c->hasUnsavedProblem());
        QTRY_COMPARE(c->text(), read(u"c.md"_s));
        QVERIFY(notes().saveOrPreserveAll().isEmpty());
        // The pattern b* also finds copies such as the one saveOrPreserveAll makes, so b.md must
        // have come back under no such name either.
        QCOMPARE(QDir(path({})).entryList({u"b*"_s, u"c*"_s}, QDir::Files), QStringList{u"c.md"_s});
    }

    /// Sync programs leave out the attribute that tells it.
    void aNoteThatAnotherComputerSavedKeepsItsCreationDate()
    {
        const FileTime old{1'500'000'000'000'000'000}, later{1'600'000'000'000'000'000};
        // The text is written to a hidden file, dated, and only then put in place, so the note
        // never shows up with a wrong date. std::rename is used because QFile::rename refuses a
        // target that exists.
        const auto bring = [this](const QString &name, const QString &text, FileTime date) {
            write(u".new"_s, text);
            QVERIFY(FileDates::setModified(path(u".new"_s), date));
            QCOMPARE(std::rename(QFile::encodeName(path(u".new"_s)).constData(), QFile::encodeName(path(name)).constData()), 0);
        };
        // An unlisted note gives an empty time, so the QTRY comparisons go on polling and no null
        // is followed.
        const auto created = [this](const QString &name) {
            const NoteSummary *const note = m_workspace->library().note(path(name));
            return note ? (*note)->created : FileTime();
        };
        bring(u"a.md"_s, u"# a\n[[b]]\n"_s, old);
        // With nothing else to tell it, the creation date is taken from the modification date.
        QTRY_COMPARE(created(u"a.md"_s), old);
        bring(u"a.md"_s, u"# a\n[[b]]\n続き"_s, later);
        // Waits until the new version has been read. Otherwise the next line could pass on what
        // was known of the old one.
        QTRY_COMPARE(m_workspace->library().note(path(u"a.md"_s))->facts().modified, later);
        QCOMPARE(created(u"a.md"_s), old);
        m_workspace->files().rename(path(u"b.md"_s), u"新"_s);
        QTRY_COMPARE(read(u"a.md"_s), u"# a\n[[新]]\n続き"_s);
        // Rewriting the link made this program save the file, and with that the remembered date
        // goes into the file itself, not only into the library.
        QCOMPARE(FileDates::created(path(u"a.md"_s)), old);
        bring(u"a.md"_s, u"# a\n本文"_s, later);
        QTRY_COMPARE(m_workspace->library().note(path(u"a.md"_s))->facts().modified, later);
        open(u"a.md"_s);
        m_editor->typeAtEnd(u"まだ"_s);
        notes().saveAll();
        QTRY_COMPARE(read(u"a.md"_s), u"# a\n本文まだ"_s);
        QCOMPARE(FileDates::created(path(u"a.md"_s)), old); // all computers learn it again
        bring(u"資料/a.md"_s, u"# a\n本文まだ"_s, later);
        // The new file must be known before the old one goes, as the date passes from one to the
        // other.
        QTRY_VERIFY(m_workspace->library().note(path(u"資料/a.md"_s)));
        QVERIFY(QFile::remove(path(u"a.md"_s)));
        QTRY_COMPARE(active(), u"資料/a.md"_s);
        QTRY_COMPARE(created(u"資料/a.md"_s), old);

        bring(u"c.md"_s, u"# c\n[[c]]\n"_s, old);
        QTRY_COMPARE(created(u"c.md"_s), old);
        bring(u"c.md"_s, u"# c\n[[c]]\n続き"_s, later);
        QTRY_COMPARE(m_workspace->library().note(path(u"c.md"_s))->facts().modified, later);
        // c.md links to itself and gets a new title as well, so its own text is rewritten during
        // the rename. The date has to survive that too.
        m_workspace->files().rename(path(u"c.md"_s), u"別"_s, u"別"_s);
        QTRY_COMPARE(read(u"別.md"_s), u"# 別\n[[別]]\n続き"_s);
        QCOMPARE(FileDates::created(path(u"別.md"_s)), old);
    }

    void followsANoteThatAnotherComputerRetitled()
    {
        open(u"a.md"_s);
        m_editor->typeAtEnd(u"海へ行く支度をする"_s);
        QTRY_COMPARE(read(u"a.md"_s), u"# a\n本文\n海へ行く支度をする"_s);
        // Its text equals that of a.md, while 旅行.md differs in the title. It must be passed over
        // all the same, since its name marks it as a conflict copy.
        write(u"a.sync-conflict-20270101-120000-ABCDEFG.md"_s, u"# a\n本文\n海へ行く支度をする"_s);
        write(u"旅行.md"_s, u"# 旅行\n本文\n海へ行く支度をする"_s);
        QVERIFY(QFile::remove(path(u"a.md"_s)));
        QTRY_COMPARE(active(), u"旅行.md"_s);
        QTRY_COMPARE(m_editor->displayedText(), u"# 旅行\n本文\n海へ行く支度をする"_s);

        m_editor->typeAtEnd(u"と山へ"_s); // somebody writes on before that arrives
        write(u"旅.md"_s, u"# 旅\n本文\n海へ行く支度をする"_s);
        QVERIFY(QFile::remove(path(u"旅行.md"_s)));
        // Saving at once, without waiting for the deletion to be noticed, makes the save itself
        // meet the missing file. It has to find 旅.md and add と山へ there.
        notes().active()->saveNow();
        QTRY_COMPARE(read(u"旅.md"_s), u"# 旅\n本文\n海へ行く支度をすると山へ"_s);
        QCOMPARE(active(), u"旅.md"_s);
        QVERIFY(!notes().active()->hasUnsavedProblem());
    }

    void followsANoteThatSomebodyMovedAndWroteOnIn_data()
    {
        QTest::addColumn<QString>("place");
        QTest::addColumn<QString>("typed");
        QTest::newRow("moved") << u"資料/n.md"_s << u""_s;
        QTest::newRow("moved while somebody types") << u"資料/n.md"_s << u"、傘も"_s;
        QTest::newRow("archived") << u"_Archive/n.md"_s << u""_s;
        QTest::newRow("retitled") << u"旅.md"_s << u""_s;
        QTest::newRow("retitled while somebody types") << u"旅.md"_s << u"、傘も"_s;
    }
    void followsANoteThatSomebodyMovedAndWroteOnIn()
    {
        QFETCH(QString, place);
        QFETCH(QString, typed);
        const auto text = [](const QString &title) { return u"# "_s + title + u"\n海へ行く支度をする\n水筒と帽子"_s; };
        write(u"n.md"_s, text(u"n"_s));
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
        DocumentSession *const n = open(u"n.md"_s);
        if (!typed.isEmpty())
            m_editor->typeAtEnd(typed);
        const QString now = text(NotePaths::baseName(place));
        // The other side also changed a line, so no file has the old text any more: 海へ行く支度をする
        // becomes 海へ三時に行く支度をする. What is typed here goes after the last line, 水筒と帽子, and both must
        // be kept.
        write(place, QString(now).replace(u"海へ"_s, u"海へ三時に"_s));
        QVERIFY(QFile::remove(path(u"n.md"_s)));
        QTRY_COMPARE(n->file(), path(place));
        QTRY_COMPARE(read(place), QString(now).replace(u"海へ"_s, u"海へ三時に"_s) + typed);
        QTRY_COMPARE(m_editor->displayedText(), read(place));
        QVERIFY(!n->hasUnsavedProblem() && n->followsTitle());
        QCOMPARE(read(u"n.md"_s), u"(none)"_s);
    }

    /// Sync programs bring the new file first, and take a minute to delete the old one.
    void aNoteThatWasOpenInBothPlacesIsOpenOnce_data()
    {
        QTest::addColumn<QString>("seen");
        QTest::newRow("the old one") << u"a.md"_s;
        QTest::newRow("the new one") << u"資料/a.md"_s;
    }
    void aNoteThatWasOpenInBothPlacesIsOpenOnce()
    {
        QFETCH(QString, seen);
        open(u"a.md"_s);
        // Opening the second note changes m_editor, so the editor of a.md is kept to type in it
        // later, whichever note is in front.
        MemoryEditor *const old = m_editor;
        write(u"資料/a.md"_s, u"# a\n本文\n"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"資料/a.md"_s)));
        open(u"資料/a.md"_s);
        // Opening it again brings it to the front, and the session in front is the one that has to
        // remain.
        DocumentSession *const stays = open(seen);
        QVERIFY(QFile::remove(path(u"a.md"_s)));
        // Typed into the old note after its file is gone. The words must reach 資料/a.md even when
        // the other session is the one that stays.
        old->typeAtEnd(u"まだ"_s);
        QTRY_COMPARE(notes().all(), QList{stays});
        QTRY_COMPARE(read(u"資料/a.md"_s), u"# a\n本文\nまだ"_s);
        QTRY_COMPARE(stays->text(), read(u"資料/a.md"_s));
        QCOMPARE(active(), u"資料/a.md"_s);
        QCOMPARE(read(u"a.md"_s), u"(none)"_s);
    }

    void linksFollowAgainInWhatAnotherComputerWroteBeforeItHeardOfAMove()
    {
        write(u"b.md"_s, u"# b\n[[a]] [a](a.md)\n"_s);
        write(u"c.md"_s, u"# c\n[[a]]\n"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"c.md"_s)) && !(*m_workspace->library().note(path(u"c.md"_s)))->linkKeys.isEmpty());
        DocumentSession *const c = open(u"c.md"_s);
        m_workspace->files().rename(path(u"a.md"_s), u"新"_s);
        QTRY_COMPARE(read(u"b.md"_s), u"# b\n[[新]] [a](新.md)\n"_s);
        QTRY_COMPARE(read(u"c.md"_s), u"# c\n[[新]]\n"_s);
        m_workspace->files().move({path(u"新.md"_s)}, path(u"資料"_s));
        QTRY_COMPARE(read(u"b.md"_s), u"# b\n[[新]] [a](資料/新.md)\n"_s);
        // The session has to be done with its own rewriting, so that the next change to c.md is
        // clearly one from outside.
        QTRY_VERIFY(!c->isAtWork());
        write(u"b.md"_s, u"# b\n[[a]] [a](a.md) [a](新.md)\nあちらで"_s);
        write(u"c.md"_s, u"# c\n[[a]]\nあちらで"_s);
        // Links to both earlier places are followed: a.md leads by way of 新.md to 資料/新.md, and
        // 新.md goes there directly.
        QTRY_COMPARE(read(u"b.md"_s), u"# b\n[[新]] [a](資料/新.md) [a](資料/新.md)\nあちらで"_s);
        QTRY_COMPARE(read(u"c.md"_s), u"# c\n[[新]]\nあちらで"_s);
        m_editor->typeAtEnd(u" [[a]]"_s); // somebody here wants a new note
        c->saveNow();
        // The same [[a]] was changed when it came from outside, but typed here it stays, even
        // after the time in which links would follow.
        QTRY_COMPARE(read(u"c.md"_s), u"# c\n[[新]]\nあちらで [[a]]"_s);
        QTest::qWait(600);
        QCOMPARE(c->text(), u"# c\n[[新]]\nあちらで [[a]]"_s);

        // Brought back there, a note is made in its old place before it goes from the new one.
        write(u"a.md"_s, read(u"資料/新.md"_s));
        QTRY_VERIFY(m_workspace->library().note(path(u"a.md"_s)));
        QVERIFY(QFile::remove(path(u"資料/新.md"_s)));
        QTest::qWait(600);
        // The earlier move from a.md to 資料/新.md must not be applied to the note that has come
        // back.
        QVERIFY(QFile::exists(path(u"a.md"_s)));
    }
};

QTEST_GUILESS_MAIN(OthersVersionsTest)
#include "OthersVersionsTest.moc"
