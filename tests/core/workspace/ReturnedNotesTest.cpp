/*
 * Plays a folder shared by two computers: the workspace moves n.md, and then the test writes at
 * its old path as a sync program would. Either the two become one note, which takes in what was
 * added on both sides, or both files stay, because the returned one may be a copy, a new note or
 * something brought back on purpose. To show that nothing happens, a test can only wait for a
 * fixed time and look again. Most tests use begin(), which makes a note old enough to be known
 * elsewhere, and then move(), which leaves its path free.
 */
#include "base/FileDates.h"
#include "core/notes/StateFile.h"
#include "tests/core/workspace/OpenFolder.h"

#include <QProcess>

/// Notes that other computers wrote in before they heard that these had moved: they become one again.
class ReturnedNotesTest : public OpenFolder {
    Q_OBJECT

private slots:
    void init() { openFolder(); }
    void cleanup() { m_workspace.reset(); }

    /// Another computer writes in a note until it hears that this one has moved it: then the file is back.
    void aNoteIsOneThoughAnotherComputerWroteInItWhileItMoved_data()
    {
        QTest::addColumn<QString>("typed"); // here, since it moved
        QTest::addColumn<QString>("returned");
        QTest::addColumn<QString>("now");
        QTest::addColumn<bool>("isBack");
        // The text after the renaming and the move: the title follows the name, and the link is
        // shortened, as d.md now lies in the same folder. The returned texts still have the old
        // title and the link as seen from the old place.
        const QString moved = u"# 新\n本文 [d](d.md)\n"_s;
        QTest::newRow("written on") << u""_s << u"# n\n本文に続き [d](資料/d.md)\nまだ"_s << u"# 新\n本文に続き [d](d.md)\nまだ"_s << false;
        // 資料/D.md and 資料/d.md differ only in case, so the returned file has nothing of its own to
        // say and disappears.
        QTest::newRow("links only") << u"ここで"_s << u"# n\n本文 [d](資料/D.md)\n"_s << moved + u"ここで"_s << false;
        // Both sides have added to the end. What was typed here comes first, and the other line
        // follows.
        QTest::newRow("written on here and there") << u"ここで"_s << u"# n\n本文 [d](資料/d.md)\nまだ"_s << moved + u"ここで\nまだ"_s << false;
        QTest::newRow("another link there") << u""_s << u"# n\n本文 [d](a.md)\n"_s << moved << true; // or an older one?
        QTest::newRow("brought back there") << u""_s << u"# n\n本文 [d](資料/d.md)\n"_s << moved << true; // it goes here a minute later
        QTest::newRow("an older version") << u"ここで"_s << u"# n\n文 [d](資料/D.md)"_s << moved + u"ここで"_s << false;
        // The same loss of words as in the row before, but with a new line and a present date: now
        // it may be meant, so both files stay.
        QTest::newRow("words gone there") << u"ここで"_s << u"# n\n文 [d](資料/d.md)\nまだ"_s << moved + u"ここで"_s << true;
        QTest::newRow("another title") << u""_s << u"# ほか\n本文 [d](資料/d.md)\n"_s << moved << true;
        QTest::newRow("a new note") << u""_s << u"# n\n"_s << moved << true;
    }
    void aNoteIsOneThoughAnotherComputerWroteInItWhileItMoved()
    {
        QFETCH(QString, typed);
        QFETCH(QString, returned);
        QFETCH(QString, now);
        QFETCH(bool, isBack);
        // The text is written under another name, dated and then renamed over n.md. So the library
        // never sees the file half written, nor with the wrong date.
        const auto bring = [this](const QString &text, FileTime date) {
            write(u".new"_s, text);
            QVERIFY(FileDates::setModified(path(u".new"_s), date));
            QCOMPARE(std::rename(QFile::encodeName(path(u".new"_s)).constData(), QFile::encodeName(path(u"n.md"_s)).constData()), 0);
        };
        const FileTime old{1'500'000'000'000'000'000};
        bring(u"# n\n本文 [d](資料/d.md)\n"_s, old);
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
        open(u"n.md"_s);
        m_workspace->files().rename(path(u"n.md"_s), u"新"_s, u"新"_s);
        QTRY_COMPARE(read(u"新.md"_s), u"# 新\n本文 [d](資料/d.md)\n"_s);
        // The second step after the renaming. The returned file has to be traced from n.md by way
        // of 新.md to 資料/新.md.
        m_workspace->files().move({path(u"新.md"_s)}, path(u"資料"_s));
        QTRY_COMPARE(read(u"資料/新.md"_s), u"# 新\n本文 [d](d.md)\n"_s);
        if (!typed.isEmpty())
            m_editor->typeAtEnd(typed);
        notes().saveAll();
        // Waits until the note is at rest, because a late save would change the date that is
        // remembered next.
        QTRY_VERIFY(read(u"資料/新.md"_s).endsWith(typed) && !notes().active()->isAtWork());
        const auto before = FileDates::modified(path(u"資料/新.md"_s));
        // Two seconds after the first version, the older one still lies far in the past. The
        // others look as if they had just been written.
        bring(returned, QTest::currentDataTag() == "an older version"_L1 ? FileTime{old.nanoseconds + 2'000'000'000} : FileTime::now());
        if (isBack) {
            QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
            // Time enough for a wrong joining to happen once the library has seen the file.
            QTest::qWait(600);
        }
        QTRY_COMPARE(read(u"n.md"_s), isBack ? returned : u"(none)"_s);
        // The date changes exactly when the notes were joined. If they stay apart, the moved file
        // must not even be written again with the same text.
        QCOMPARE(FileDates::modified(path(u"資料/新.md"_s)) == before, isBack); // no sync program deletes it, whatever it has heard
        QTRY_COMPARE(read(u"資料/新.md"_s), now);
        QTRY_COMPARE(m_editor->displayedText(), now);
        QCOMPARE(active(), u"資料/新.md"_s);
        QCOMPARE(FileDates::created(path(u"資料/新.md"_s)), old);
    }

    /// The other computer has heard of the move by then, but not yet of what was written here since.
    void whatBecameOneJoinsTheNextVersion()
    {
        const FileTime old{1'500'000'000'000'000'000};
        write(u"n.md"_s, u"# n\n本文\n"_s);
        QVERIFY(FileDates::setModified(path(u"n.md"_s), old));
        // The file first had the date of its writing. The move must not begin before the library
        // has read the older one, or the note would seem brand new.
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)) && (*m_workspace->library().note(path(u"n.md"_s)))->created == old);
        DocumentSession *const n = open(u"n.md"_s);
        m_workspace->files().move({path(u"n.md"_s)}, path(u"資料"_s));
        QTRY_COMPARE(active(), u"資料/n.md"_s);
        m_editor->typeAtEnd(u"海へ行く\n"_s);
        notes().saveAll();
        QTRY_COMPARE(read(u"資料/n.md"_s), u"# n\n本文\n海へ行く\n"_s);
        // The other computer put in a line in the middle, and doesn't know the one added here at
        // the end.
        write(u"n.md"_s, u"# n\n牛乳\n本文\n"_s);
        QTRY_COMPARE(n->text(), u"# n\n牛乳\n本文\n海へ行く\n"_s);
        QTRY_VERIFY(!QFile::exists(path(u"n.md"_s)) && !n->isAtWork());

        m_editor->typeAtEnd(u"夕方"_s);
        // This version has 牛乳 from the joining, with more behind it, but lacks 海へ行く. It comes
        // while something typed here is still unsaved.
        write(u"資料/n.md"_s, u"# n\n牛乳と卵\n本文\n"_s);
        n->saveNow();
        QTRY_VERIFY(read(u"資料/n.md"_s).contains(u"夕方"_s) || n->conflict());
        QVERIFY(!n->conflict());
        // The missing line must not count as deleted, because its writer had never seen it. All
        // three changes stand together without a conflict.
        QCOMPARE(n->text(), u"# n\n牛乳と卵\n本文\n海へ行く\n夕方\n"_s);
    }

    /// Sync programs bring it at once, and delete it in its other place a minute later.
    void aNoteThatSomebodyBringsBackStaysThere_data()
    {
        QTest::addColumn<QString>("place");
        QTest::addColumn<QString>("typed"); // there
        QTest::addColumn<bool>("isSeen"); // before somebody writes on in it
        QTest::newRow("from the trash") << u".trash"_s << u""_s << true;
        QTest::newRow("from the archive") << u"_Archive"_s << u""_s << true;
        // Here the first thing seen in the old place is already the changed text, with no moment
        // in which it was the same as the moved one.
        QTest::newRow("from the archive, and written on at once") << u"_Archive"_s << u""_s << false;
        QTest::newRow("from a folder") << u"資料"_s << u""_s << true;
        QTest::newRow("from a folder where somebody had written on") << u"資料"_s << u"米"_s << true;
    }
    void aNoteThatSomebodyBringsBackStaysThere()
    {
        QFETCH(QString, place);
        QFETCH(QString, typed);
        QFETCH(bool, isSeen);
        const QString text = u"# n\n- [ ] 卵\n"_s, there = place + u"/n.md"_s;
        begin(text);
        move(place);
        if (!typed.isEmpty())
            write(there, text + typed);
        if (isSeen) {
            // The dates are copied too, as when a sync program moves a file. The workspace isn't
            // told, and finds two equal files.
            QVERIFY(QProcess::execute(u"cp"_s, {u"-p"_s, path(there), path(u"n.md"_s)}) == 0);
            QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
            QTest::qWait(600);
        }
        // With 資料 and 米 this is the ticked line with 米 below it. In the row that isn't seen, 牛乳 is
        // simply added to the old text.
        const QString now = isSeen ? u"# n\n- [x] **卵**\n"_s + typed : text + u"牛乳"_s;
        write(u"n.md"_s, now);
        QTest::qWait(800);
        QCOMPARE(read(u"n.md"_s), now);
    }

    /// Somebody has copied it back, and writes on in the copy.
    void aCopyMadeOnPurposeStays()
    {
        const QString text = u"# n\n本文を書く\n"_s;
        begin(text);
        move(u"資料"_s);
        // The same text as the moved note, but written afresh and with the present date. Once it
        // has been seen like this, the words that follow belong to the copy and must not be
        // carried into 資料.
        write(u"n.md"_s, text);
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
        QTest::qWait(600);
        write(u"n.md"_s, text + u"まだ"_s);
        QTest::qWait(800);
        QCOMPARE(read(u"n.md"_s), text + u"まだ"_s);
        QCOMPARE(read(u"資料/n.md"_s), text);
    }

    /// The other computer has never seen what was written here right before the note moved.
    void lastWordsBeforeAMoveStay_data()
    {
        QTest::addColumn<QString>("place");
        QTest::addColumn<QString>("last");
        // Both contain 555, one as a line of its own and the other only within the address of a
        // link, where a comparison of the visible words would miss it.
        const QString words = u"# n\none two three four five six seven eight nine ten [Anna](https://a.example/1)\n555\n"_s, address = u"# n\none two three four five six seven eight nine ten [Anna](https://b.example/555)\n"_s;
        for (const QString &place : {u"_Archive"_s, u".trash"_s, u"資料"_s}) {
            QTest::addRow("words, %s", qPrintable(place)) << place << words;
            QTest::addRow("address, %s", qPrintable(place)) << place << address;
        }
    }
    void lastWordsBeforeAMoveStay()
    {
        QFETCH(QString, place);
        QFETCH(QString, last);
        const QString text = u"# n\none two three four five six seven eight nine ten [Anna](https://a.example/1)\n"_s;
        begin(text);
        open(u"n.md"_s);
        m_editor->setText(last);
        notes().saveAll();
        // The library must know the last words before the move, as they would otherwise be missing
        // from what is remembered.
        QTRY_COMPARE((*m_workspace->library().note(path(u"n.md"_s)))->texts.content().note(), last);
        move(place);
        write(u"n.md"_s, text + u"bread\n"_s);
        QTest::qWait(1000);
        const QString all = read(u"n.md"_s) + read(place + u"/n.md"_s);
        // It is left open whether the two become one. What counts is that both the words from here
        // and those from there are in one of the files.
        QVERIFY2(all.contains(u"555"_s) && all.contains(u"bread"_s), qPrintable(all));
    }

    /// It came back while somebody wrote in it elsewhere: undoing the trash finds it where it should be.
    void aNoteThatCameBackFromTheTrashIsStillSavedAfterUndo()
    {
        const QString text = u"# n\n本文を書く\n"_s;
        begin(text);
        move(u".trash"_s);
        write(u"n.md"_s, text + u"まだ\n"_s);
        // From the trash the joined note goes back to its old path, and not the other way round.
        QTRY_VERIFY(!QFile::exists(path(u".trash/n.md"_s)));
        QTest::qWait(300);
        // The note has already left the trash, so there is nothing to fetch. The undo must not
        // disturb the file that stands in its place.
        m_workspace->undoManager().undo();
        QTest::qWait(300);
        open(u"n.md"_s);
        write(u"n.md"_s, text + u"まだ書く\n"_s);
        QTest::qWait(600);
        m_editor->typeAtEnd(u"ここで"_s);
        notes().saveAll();
        // Another program has written in the open note after the undo, and the typed words join
        // that text, which they could not if the note were followed to a wrong path.
        QTRY_COMPARE(read(u"n.md"_s), text + u"まだ書く\nここで"_s);
    }

    void newLinesThatShareAWordBecomeOneNote()
    {
        // The two new lines share words such as "The" and "is", but neither is a version of the
        // other, so both must stay whole.
        const QString text = u"# n\none two three four five six seven eight nine ten eleven\n"_s, here = u"The milk is in the fridge.\n"_s, there = u"The laptop is here.\n"_s;
        begin(text);
        open(u"n.md"_s);
        m_editor->typeAtEnd(here);
        notes().saveAll();
        QTRY_COMPARE((*m_workspace->library().note(path(u"n.md"_s)))->texts.content().note(), text + here);
        move(u"資料"_s);
        write(u"n.md"_s, text + there);
        QTRY_VERIFY(!QFile::exists(path(u"n.md"_s)));
        const QString all = read(u"資料/n.md"_s);
        QVERIFY2(all.startsWith(text) && all.contains(here) && all.contains(there), qPrintable(all));
    }

    void anotherNoteFromTheSameTemplateStays()
    {
        // The note has nothing beyond its template, so a text that agrees with it in all the
        // headings may just as well be another note made from the same one.
        const QString text = u"# n\n出席者:\n議題:\n決定:\n"_s, other = u"# n\n出席者: 田中\n議題: 予算\n決定:\n"_s;
        write(u"_Templates/n.md"_s, text);
        // The template has to be known before the note returns, or the likeness would speak for
        // the same note.
        QTRY_COMPARE(m_workspace->library().templates().size(), 1);
        begin(text);
        move(u"資料"_s);
        write(u"n.md"_s, other);
        QTest::qWait(1000);
        QCOMPARE(read(u"n.md"_s), other);
        QCOMPARE(read(u"資料/n.md"_s), text);
    }

    /// Where the note had been, somebody has begun another one, and a sync program puts a version beside that.
    void aVersionOfANewNoteDoesNotGoIntoTheMovedOne()
    {
        const QString text = u"牛乳\n卵\n米\n"_s;
        begin(text);
        move(u"資料"_s);
        write(u"n.md"_s, u"りんご\nパン\n"_s);
        // The library must have seen the new list under the old name first, since it is this one
        // that the version below belongs to.
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
        // Named as sync programs name a conflicting version, with the present day in it.
        write(u"n.sync-conflict-%1-120000-ABCDEFG.md"_s.arg(QDate::currentDate().toString(u"yyyyMMdd"_s)), u"りんご\nパン\n電池\n"_s);
        QTRY_COMPARE(read(u"n.md"_s), u"りんご\nパン\n電池\n"_s);
        QCOMPARE(read(u"資料/n.md"_s), text);
    }

    void aNoteIsOneAlsoAfterARestart()
    {
        const FileTime old{1'500'000'000'000'000'000};
        write(u"n.md"_s, u"# n\n本文\n"_s);
        QVERIFY(FileDates::setModified(path(u"n.md"_s), old));
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)) && (*m_workspace->library().note(path(u"n.md"_s)))->created == old);
        m_workspace->files().move({path(u"n.md"_s)}, path(u"資料"_s));
        QTRY_VERIFY(m_workspace->library().note(path(u"資料/n.md"_s)));
        // The workspace is gone before the file returns, so nobody sees it arrive. Only what was
        // stored about the move can connect the two.
        m_workspace.reset();
        write(u"n.md"_s, u"# n\n本文\nまだ"_s);
        m_workspace = std::make_unique<Workspace>(m_nobody);
        notes().editorFactory = MemoryEditor::factory(m_editor);
        // The path of the folder ends with a slash, which is cut off here.
        QVERIFY(m_workspace->openFolder(path({}).chopped(1)));
        QTRY_COMPARE(read(u"n.md"_s), u"(none)"_s);
        QCOMPARE(read(u"資料/n.md"_s), u"# n\n本文\nまだ"_s);

        // What is deleted for good is forgotten, even before it is known again.
        const auto remembers = [file = StateFile::path(path({}).chopped(1), u"-moves"_s)] { return StateFile::read(file).toJson().contains("本文"); };
        QVERIFY(remembers());
        m_workspace.reset();
        m_workspace = std::make_unique<Workspace>(m_nobody);
        notes().editorFactory = MemoryEditor::factory(m_editor);
        QVERIFY(m_workspace->openFolder(path({}).chopped(1)));
        // An empty destination stands for deletion. It comes right after opening, without waiting
        // for the library to be read again.
        notes().links().follow({{path(u"資料/n.md"_s), {}}}, {});
        QTRY_VERIFY(!remembers());
    }

    /// The other computer had not even heard of what was written last before the move.
    void aNoteIsOneThoughItsLastWordsMovedWithIt()
    {
        // The round without a template has to be first, because the template that the second one
        // writes stays in the folder.
        for (const bool isTemplate : {false, true}) {
            const QString name = isTemplate ? u"m"_s : u"n"_s, old = u"# %1\n本文\n"_s.arg(name), returned = old + u"まだ"_s;
            if (isTemplate) { // then it may be a new note
                write(u"_Templates/t.md"_s, u"# t\n本文\n"_s);
                QTRY_COMPARE(m_workspace->library().templates().size(), 1);
            }
            write(name + u".md"_s, old);
            QVERIFY(FileDates::setModified(path(name + u".md"_s), FileTime{1'500'000'000'000'000'000}));
            // Sixty seconds in nanoseconds: the note must be known as older than a minute before
            // it moves.
            QTRY_VERIFY(m_workspace->library().note(path(name + u".md"_s)) && (*m_workspace->library().note(path(name + u".md"_s)))->created.nanoseconds < FileTime::now().nanoseconds - 60'000'000'000);
            open(name + u".md"_s);
            m_editor->typeAtEnd(u"ここで"_s);
            notes().saveAll();
            QTRY_COMPARE(read(name + u".md"_s), old + u"ここで"_s);
            m_workspace->files().rename(path(name + u".md"_s), name + u"新"_s, name + u"新"_s);
            const QString moved = u"# %1新\n本文\nここで"_s.arg(name);
            QTRY_COMPARE(read(name + u"新.md"_s), moved);
            write(name + u".md"_s, returned);
            // The file is already as expected before anything has happened, so without this pause
            // the comparison would pass at once and show nothing.
            if (isTemplate)
                QTest::qWait(1000);
            QTRY_COMPARE(read(name + u".md"_s), isTemplate ? returned : u"(none)"_s);
            // Without a template the words from both sides are in the renamed note, ここで and then
            // まだ on a line of its own. With one, both files keep exactly what they had.
            QCOMPARE(read(name + u"新.md"_s), isTemplate ? moved : moved + u"\nまだ"_s);
        }
    }

private:
    /// An old one, which other computers know.
    void begin(const QString &text)
    {
        write(u"n.md"_s, text);
        QVERIFY(FileDates::setModified(path(u"n.md"_s), FileTime{1'500'000'000'000'000'000}));
        // The library may have read the file before its date was set back. Going on only when it
        // has the old one keeps the note from being taken for one that no other computer knows.
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)) && (*m_workspace->library().note(path(u"n.md"_s)))->created.nanoseconds < FileTime::now().nanoseconds - 60'000'000'000);
    }
    void move(const QString &place)
    {
        // Each place has its own operation, as the trash and the archive aren't just folders to
        // move into. The note has to be n.md at the top of the folder.
        if (place == u".trash"_s)
            m_workspace->files().trashNotes({path(u"n.md"_s)});
        else if (place == u"_Archive"_s)
            m_workspace->files().archive({path(u"n.md"_s)});
        else
            m_workspace->files().move({path(u"n.md"_s)}, path(place));
        QTRY_VERIFY(QFile::exists(path(place + u"/n.md"_s)) && !QFile::exists(path(u"n.md"_s)));
        // Leaves time for what follows the move, so that the next write at the old path counts as
        // a return and doesn't fall into the move itself.
        QTest::qWait(300);
    }
};

QTEST_GUILESS_MAIN(ReturnedNotesTest)
#include "ReturnedNotesTest.moc"
