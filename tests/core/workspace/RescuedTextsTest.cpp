/*
 * Follows words that didn't reach their note's file: they go into a rescue copy under
 * AppFolders::state(), and RescuedTexts::bringBack() later puts them into the note, into a second
 * file or into the documents folder. SystemCalls::failing plays the broken drive. It holds for the
 * whole process, so each test that sets it has to set it back to Nothing before the words can
 * arrive. The rescue copies are shared by the tests as well, which is why those that count them or
 * bring them back first remove the state folder.
 */
#include "base/AppFolders.h"
#include "base/AppSettings.h"
#include "base/RescueCopy.h"
#include "base/Settings.h"
#include "core/workspace/FileJobs.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/RescuedTexts.h"
#include "tests/core/workspace/OpenFolder.h"

#include <QDir>
#include <QScopedValueRollback>

/// Words that can't get into their files, and what the next start makes of them.
class RescuedTextsTest : public OpenFolder {
    Q_OBJECT

private slots:
    void init() { openFolder(); }
    void cleanup() { m_workspace.reset(); }

    void textThatIsNowhereElseStaysOpen()
    {
        DocumentSession *const d = open(u"資料/d.md"_s);
        m_editor->typeAtEnd(u"続き"_s);
        const QString text = d->text();
        QVERIFY(QDir(path(u"資料"_s)).removeRecursively());
        // A plain file will stand where the state folder belongs. The guard takes it away even
        // when a check fails and leaves the test early, or else the following tests could keep no
        // rescue copies.
        const auto clearWay = qScopeGuard([] { QFile::remove(AppFolders::state()); });
        const auto blockWay = [] { return QDir(AppFolders::state()).removeRecursively() && QFile(AppFolders::state()).open(QIODevice::WriteOnly); };
        QTRY_VERIFY(blockWay()); // for rescue copies; the program may just be writing others there
        // A path that leads through a plain file gives ENOTDIR, where a folder that is merely
        // missing would give ENOENT. So the error told here comes from the rescue copy, the last
        // way out, and not from the removed folder of the note.
        QCOMPARE(notes().close(path(u"資料"_s)).value_or(FileError()).code, ENOTDIR); // there is room on the disk
        QCOMPARE(notes().saveOrPreserveAll(), QStringList(d->file())); // people are asked before it is lost
        QFile::remove(AppFolders::state()); // a rescue copy is for the next start, and nobody who opens the note again sees it
        for (int i = 0; i < 12; ++i) {
            write(u"n%1.md"_s.arg(i), u"# n%1\n"_s.arg(i));
            open(u"n%1.md"_s.arg(i));
        }
        // At least thirteen notes have been opened by now, and the list shrinks to ten. The one
        // that has no other place for its words must be among them, though it was opened before
        // the twelve.
        QTRY_COMPARE(notes().all().size(), 10); // it doesn't hold up the others
        QVERIFY(notes().all().contains(d));
        QCOMPARE(d->text(), text);
    }

    void bringsTheLastWordsToTheDiskWithoutAsking()
    {
        open(u"a.md"_s);
        m_editor->typeAtEnd(u"続き"_s);
        open(u"b.md"_s);
        m_editor->typeAtEnd(u"続き"_s);
        // The files are compared right after this without waiting, so the texts have to be on the
        // disk when the call returns. Both notes are covered, not only the one in the editor.
        notes().rescueAll();
        QCOMPARE(read(u"a.md"_s), u"# a\n本文\n続き"_s);
        QCOMPARE(read(u"b.md"_s), u"# b\n本文\n続き"_s);
    }

    void theNextStartSaysWhatIsLeft()
    {
        struct Told : NoQuestions {
            using NoQuestions::ask;
            // The answer is never given, so whatever depends on it stays undone. Only the wording
            // is collected.
            void ask(const Question &question, std::function<void(int)>) override { details.append(question.detail); }
            QStringList details;
        } told;
        QDir(AppFolders::state()).removeRecursively(); // other tests leave something, too
        // This one lives on to the end of the test, while the copies made from temporaries below
        // lose their owner at once. A copy that has an owner isn't left over, and must be neither
        // brought back nor mentioned.
        RescueCopy cared;
        QCOMPARE(cared.keep(path(u"c.md"_s), "# c\n"), 0);
        // Three fates: a.md has another text on the disk, so the words go into a file beside it;
        // b.md already has this very text, so nothing is to be done; the folder of d.md is gone,
        // so its words go to the documents.
        for (const auto &[name, text] : {std::pair(u"a.md"_s, "# あ\n続き"), {u"b.md"_s, "# b\n本文\n"}, {u"gone/d.md"_s, "# d\n"}})
            QCOMPARE(RescueCopy().keep(path(name), text), 0); // nobody takes care of it any more
        // The list holds what the file may have contained when the copy was made, and a null
        // string stands for no file at all. The note gets its name from its title then, 新しい.md
        // instead of new.md.
        QCOMPARE(RescueCopy().keep(path(u"new.md"_s), "# 新しい\n", {QString()}), 0); // its file couldn't be made
        // Where nobody else has changed the file, the text belongs into it, whether it is open by now or not.
        QCOMPARE(RescueCopy().keep(path(u"資料/d.md"_s), "# d\n本文\n続き", {u"別"_s, u"# d\n本文\n"_s}), 0);
        write(u"open.md"_s, u"# open\n"_s);
        write(u"edited.md"_s, u"# edited\n"_s);
        // Both copies are alike. What differs is that open.md will be open without changes, and
        // takes the words, while edited.md is being written in, so that its words of last time go
        // into a second file.
        for (const QString &name : {u"open"_s, u"edited"_s})
            QCOMPARE(RescueCopy().keep(path(name + u".md"_s), u"# %1\n続き"_s.arg(name).toUtf8(), {u"# %1\n"_s.arg(name)}), 0);
        // A power cut came while it was written over.
        const QByteArray old(2000, 'a'), whole(3000, 'b');
        QCOMPARE(RescueCopy().keep(path(u"torn.md"_s), whole, {}, {}, old), 0);
        // The first 512 bytes are old, the next 512 are new, and the remaining 976 are old again,
        // which makes 2000 bytes that equal neither version. Since the copy knows the old bytes
        // too, it can recognise the mixture as its own unfinished writing and put the whole 3000
        // in place.
        write(u"torn.md"_s, QString::fromUtf8(old.first(512) + whole.first(512) + old.sliced(1024)));
        DocumentSession *const resumed = open(u"open.md"_s);
        open(u"edited.md"_s);
        m_editor->typeAtEnd(u"新"_s);
        RescuedTexts texts(told);
        texts.bringBack(*m_workspace);
        // All that is to be told comes in a single question, however many notes it concerns.
        QTRY_COMPARE(told.details.size(), 1);
        QCOMPARE(read(u"a（この Mac の変更）.md"_s), u"# あ\n続き"_s);
        QCOMPARE(read(u"新しい.md"_s), u"# 新しい\n"_s);
        QCOMPARE(read(u"資料/d.md"_s), u"# d\n本文\n続き"_s);
        QCOMPARE(read(u"torn.md"_s), QString::fromUtf8(whole));
        QTRY_COMPARE(read(u"open.md"_s), u"# open\n続き"_s);
        QCOMPARE(resumed->text(), u"# open\n続き"_s);
        QCOMPARE(read(u"edited（この Mac の変更）.md"_s), u"# edited\n続き"_s);
        QTRY_COMPARE(read(u"edited.md"_s), u"# edited\n新"_s);
        const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
        // Removing it shows that it was there, and also leaves nothing behind in the documents
        // folder for the second half of this test.
        QVERIFY(QFile::remove(documents + u"/d（この Mac の変更）.md"_s)); // its folder isn't made again
        QVERIFY(!told.details.first().contains(u"「b」"_s)); // it was saved after all
        QVERIFY(!told.details.first().contains(u"「c」"_s) && !told.details.first().contains(u"「new」"_s));
        // The copy with a living owner isn't counted. After letGo() it is, as it would be once the
        // program has ended.
        QCOMPARE(RescueCopy::left().size(), 0);
        RescueCopy::letGo();
        QCOMPARE(RescueCopy::left().size(), 1);
        // Taken away by hand, or the next bringBack() would find it among those left.
        cared.remove();

        // Where no place takes a text, it stays for the next start.
        const QByteArray home = qgetenv("HOME");
        QCOMPARE(RescueCopy().keep(path(u"gone/e.md"_s), "# e\n"), 0);
        // Nothing can be made below /dev/null, so the documents folder fails too. There is no
        // check until HOME is put back, so no early return can leave it changed for the other
        // tests.
        qputenv("HOME", "/dev/null");
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression(u"書けていない内容を残せませんでした: /dev/null/"_s));
        texts.bringBack(*m_workspace);
        QTest::qWait(100);
        qputenv("HOME", home);
        // The failed attempt still holds the copy. Letting go makes it one that is left over
        // again, as after a restart.
        RescueCopy::letGo();
        texts.bringBack(*m_workspace);
        const QString kept = documents + u"/e（この Mac の変更）.md"_s;
        QTRY_VERIFY(QFile::exists(kept));
        QVERIFY(QFile::remove(kept));
    }

    void aNoteThatIsThrownAwayWhileTheDriveFailsTakesItsLastWordsAlong()
    {
        QDir(AppFolders::state()).removeRecursively();
        open(u"a.md"_s);
        // Both the saving and the way into the trash depend on a rename, so the words are still
        // unwritten when the note is thrown away.
        SystemCalls::failing = SystemCalls::Renames;
        m_editor->typeAtEnd(u"続き"_s);
        m_workspace->files().trash(path(u"a.md"_s));
        QTRY_VERIFY(!notes().active());
        QTest::qWait(300);
        SystemCalls::failing = SystemCalls::Nothing;
        // The long limit leaves time for attempts that are repeated at growing distances or late.
        QTRY_COMPARE_WITH_TIMEOUT(read(u".trash/a.md"_s), u"# a\n本文\n続き"_s, 15'000);
        m_workspace->files().finish();
        // Neither the note nor a second file with its words may stay in the folder, and a
        // remaining copy would bring the note back at the next start.
        QCOMPARE(QDir(path({})).entryList({u"a*"_s}), QStringList());
        QCOMPARE(RescueCopy::left().size(), 0);
    }

    void aNoteThatCantBeThrownAwayKeepsItsWords()
    {
        QDir(AppFolders::state()).removeRecursively();
        RescuedTexts texts(m_nobody);
        // Connected before the spy, so bringBack() has already been called when the wait below
        // ends. The drive still fails at that moment, and the words have to outlast this as well.
        connect(&m_workspace->files(), &FileOperations::stayed, &texts, [&] { texts.bringBack(*m_workspace); });
        QSignalSpy stayed(&m_workspace->files(), &FileOperations::stayed);
        open(u"a.md"_s);
        // The trashing waits for the save no longer than this, and the shortened time lets it give
        // up well within the 20 seconds below. The old value returns at the end of the scope.
        const QScopedValueRollback patience(FileJobs::longestSave, std::chrono::milliseconds(1500));
        SystemCalls::failing = SystemCalls::Renames;
        m_editor->typeAtEnd(u"続き"_s);
        m_workspace->files().trash(path(u"a.md"_s));
        QVERIFY(stayed.wait(20'000));
        SystemCalls::failing = SystemCalls::Nothing;
        QTRY_COMPARE_WITH_TIMEOUT(read(u"a.md"_s), u"# a\n本文\n続き"_s, 15'000);
        QCOMPARE(RescueCopy::left().size(), 0);
    }

    void wordsOfLastTimeAreKeptUntilTheDriveTakesThem()
    {
        QDir(AppFolders::state()).removeRecursively();
        // The known text is what a.md contains, so the words belong into the note itself.
        QCOMPARE(RescueCopy().keep(path(u"a.md"_s), "# a\n続き", {u"# a\n本文\n"_s}), 0);
        DocumentSession *const a = open(u"a.md"_s);
        SystemCalls::failing = SystemCalls::Renames;
        RescuedTexts texts(m_nobody);
        texts.bringBack(*m_workspace);
        // By now the words are in the open note but can't be saved, and the only lasting place for
        // them is the copy.
        QTRY_VERIFY(a->saveFailed());
        SystemCalls::failing = SystemCalls::Nothing;
        m_editor->typeAtEnd(u"。"_s);
        // What is typed follows the words of last time, so both are saved together.
        QTRY_COMPARE(read(u"a.md"_s), u"# a\n続き。"_s);
        QTRY_VERIFY(!a->isDirty());
        // Lets the note end its work first, so that the copy is counted only when nothing is
        // pending.
        a->finishWork();
        QCOMPARE(RescueCopy::left().size(), 0); // the next start would bring it into a second file
    }

    void wordsOfLastTimeStayApartFromANewNoteOfTheSameName()
    {
        QDir(AppFolders::state()).removeRecursively();
        // The earlier note had no file yet, or one with nothing but the start of a heading.
        QCOMPARE(RescueCopy().keep(path(u"neu.md"_s), "# 前\n前の文", {QString(), u"# "_s}), 0);
        SystemCalls::failing = SystemCalls::Renames;
        // It begins with exactly one of the texts known to the copy, and no file shows the
        // difference while the renames fail. Name and text alone would make the two the same note.
        const DocumentSession &note = notes().create(path(u"neu.md"_s), u"# "_s);
        RescuedTexts texts(m_nobody);
        texts.bringBack(*m_workspace);
        QTest::qWait(200);
        // Still new after the attempt: the old words haven't gone into it.
        QVERIFY(note.isNew());
        SystemCalls::failing = SystemCalls::Nothing;
        m_editor->typeAtEnd(u"次"_s);
        // The earlier note takes its name from its own title, so the new one keeps neu.md.
        QTRY_COMPARE(read(u"前.md"_s), u"# 前\n前の文"_s);
        QTRY_COMPARE(read(u"neu.md"_s), u"# 次"_s);
    }

    void wordsOfLastTimeWaitForTheDisk()
    {
        QDir(AppFolders::state()).removeRecursively();
        QCOMPARE(RescueCopy().keep(path(u"away/a.md"_s), "# a\n続き", {u"# a\n"_s}), 0);
        AppSettings::workspaceFolder.set(path(u"away"_s));
        Workspace next(m_nobody);
        // The second workspace uses the same editor, so m_editor shows what is open there.
        next.openNotes().editorFactory = notes().editorFactory;
        next.restore();
        // The folder isn't there, so the workspace has no place yet to which anything could be
        // brought.
        QTRY_COMPARE(next.missingRoot(), path(u"away"_s));
        RescuedTexts texts(m_nobody);
        texts.bringBack(next);
        QTest::qWait(200); // nothing tells that nothing happens
        write(u"away/a.md"_s, u"# a\n"_s);
        QVERIFY(next.openFolder(path(u"away"_s)));
        texts.bringBack(next);
        QTRY_COMPARE(read(u"away/a.md"_s), u"# a\n続き"_s);

        // It is mounted elsewhere now.
        QCOMPARE(RescueCopy().keep(path(u"stick/旅/b.md"_s), "# b\n続き", {u"# b\n"_s}), 0);
        // The path differs only in the name of the folder, stick 2 instead of stick. Below it,
        // 旅/b.md is the same and has the text that the copy knows.
        write(u"stick 2/旅/b.md"_s, u"# b\n"_s);
        QVERIFY(next.openFolder(path(u"stick 2"_s)));
        texts.bringBack(next);
        QTRY_COMPARE(read(u"stick 2/旅/b.md"_s), u"# b\n続き"_s);

        // A new note of the other folder, which was left before the disk had made it.
        QCOMPARE(RescueCopy().keep(path(u"away/無題.md"_s), "# c\n続き", {QString()}), 0);
        // The folder open at this moment is stick 2, and the words must not end up there. They
        // wait until their own folder is open, and then get a file named after the title.
        texts.bringBack(next);
        QTest::qWait(200);
        QVERIFY(next.openFolder(path(u"away"_s)));
        texts.bringBack(next);
        QTRY_COMPARE(read(u"away/c.md"_s), u"# c\n続き"_s);
    }

    void opensTheLastNoteAgain()
    {
        open(u"a.md"_s);
        m_editor->setText(u"# 名\n"_s);
        QVERIFY(notes().saveOrPreserveAll().isEmpty());
        Workspace next(m_nobody);
        next.openNotes().editorFactory = notes().editorFactory;
        // The drive fails just while restore() begins and is well again right after it, so the
        // first attempt fails and a later one must succeed.
        SystemCalls::failing = SystemCalls::Everything;
        next.restore();
        SystemCalls::failing = SystemCalls::Nothing;
        QTRY_COMPARE(next.openNotes().activeTitle(), u"名"_s); // a folder whose drive fails for a moment isn't missing

        // Its file could never be made, but its folder got another name.
        const QString file = path(u"旧/未作成.md"_s);
        const auto record = MoveRecord::begin(m_workspace->root());
        record->add({path(u"旧"_s), path(u"資料"_s)});
        // Kept, the record outlives this workspace, and the next start can learn from it that 旧
        // has become 資料.
        record->keep();
        QCOMPARE(RescueCopy().keep(file, "# 新\n", {QString()}), 0);
        // The setting still names the path from before the renaming, for which no file has ever
        // existed.
        AppSettings::lastNote.set(file);
        Workspace third(m_nobody);
        third.openNotes().editorFactory = notes().editorFactory;
        third.restore();
        RescuedTexts texts(m_nobody);
        texts.bringBack(third);
        QTRY_COMPARE(third.openNotes().activeTitle(), u"新"_s);
        // The folder comes from the record of the move and the file name from the title.
        QCOMPARE(third.openNotes().active()->file(), path(u"資料/新.md"_s));
    }

    void aNewNoteWaitsForNoDriveAtTheStart()
    {
        Workspace next(m_nobody);
        next.openNotes().editorFactory = notes().editorFactory;
        // Written out now, because from the next line on the settings couldn't reach the disk
        // either.
        Settings::shared().flush(); // only the notes' drive fails
        SystemCalls::failing = SystemCalls::Everything;
        next.restore();
        QVERIFY(next.isRestoring());
        next.newNote();
        // The folder is known from the settings before anything in it can be read.
        QCOMPARE(next.root(), m_workspace->root());
        m_editor->typeAtEnd(u"買い物\n牛乳"_s);
        SystemCalls::failing = SystemCalls::Nothing;
        // A new note starts with a heading mark, so the first typed line becomes the title and
        // names the file.
        QTRY_COMPARE(read(u"買い物.md"_s), u"# 買い物\n牛乳"_s);
        QTRY_VERIFY(next.library().note(path(u"a.md"_s)));
        // Checked only when the library has been read, as that is when the last note would have
        // been opened over the new one.
        QCOMPARE(next.openNotes().activeTitle(), u"買い物"_s); // not the note of last time
    }

    void aNoteNamedBeforeItsFolderIsOpenOpensThere()
    {
        Workspace next(m_nobody);
        next.openNotes().editorFactory = notes().editorFactory;
        Settings::shared().flush();
        SystemCalls::failing = SystemCalls::Everything;
        next.restore();
        std::optional<bool> isHere;
        next.show(path(u"b.md"_s), {}, [&isHere](bool is) { isHere = is; });
        SystemCalls::failing = SystemCalls::Nothing;
        // An empty optional isn't equal to true, so this waits until the callback has really been
        // called.
        QTRY_COMPARE(isHere, true);
        QCOMPARE(next.openNotes().activeTitle(), u"b"_s);
    }

    /// Its file is to have the name that the one before had until it got its title, and a failing drive has yet to tell of either.
    void aNewNoteIsNotTakenForTheOneBefore()
    {
        const QString file = path(u"未定.md"_s), titled = path(u"一.md"_s);
        write(u"未定.md"_s, u"# 一"_s);
        NoteLibrary library; // which no other program's doing reaches by itself
        library.open(m_workspace->root());
        QTRY_VERIFY(!library.isLoading());
        QVERIFY(QFile::rename(file, titled));
        SystemCalls::failing = SystemCalls::Everything;
        // The library hears that 未定.md became 一.md and that another note is coming under the freed
        // name, but can't look at the disk for either.
        library.moved({{file, titled}});
        library.noteIsComing(file, u"# 二"_s);
        QTest::qWait(200);
        SystemCalls::failing = SystemCalls::Nothing;
        write(u"a.md"_s, u"# 三"_s);
        library.reread({path(u"a.md"_s)}); // with it come all
        const auto title = [&library](const QString &note) { return library.note(note) ? (*library.note(note))->title : QString(); };
        QTRY_COMPARE(title(path(u"a.md"_s)), u"三"_s);
        // There is no such file on the disk, so this title can only come from what noteIsComing()
        // was told. If the order were lost, it would be 一, the title of the note before.
        QCOMPARE(title(file), u"二"_s);
        QCOMPARE(title(titled), u"一"_s);
        // As many positions as notes: neither a stale path nor a doubled one has stayed.
        QCOMPARE(library.contents().positions.size(), library.notes().size());

        QDir(AppFolders::state()).removeRecursively();
        write(u"一.md"_s, u"# 一"_s);
        const auto record = MoveRecord::begin(m_workspace->root()); // its links have yet to follow
        // The record leads from 未定.md to 一.md, but the copy under that name belongs to the later
        // note, which never had a file. Following the record would put its words into the wrong
        // note, so they go to 二.md.
        record->add({file, titled});
        QCOMPARE(RescueCopy().keep(file, "# 二\nWort", {QString()}), 0);
        RescuedTexts texts(m_nobody);
        texts.bringBack(*m_workspace);
        QTRY_COMPARE(read(u"二.md"_s), u"# 二\nWort"_s);

        // An empty file has no words of anybody. The copy that belongs to its path fills it, and
        // the other one, for the name used before, still gets a file of its own.
        write(u"一.md"_s, {}); // no word of either had reached the drive
        QCOMPARE(RescueCopy().keep(titled, "# 一\nWort", {QString()}), 0);
        QCOMPARE(RescueCopy().keep(file, "# 三\nWort", {QString()}), 0);
        texts.bringBack(*m_workspace);
        QTRY_COMPARE(read(u"三.md"_s), u"# 三\nWort"_s);
        QTRY_COMPARE(read(u"一.md"_s), u"# 一\nWort"_s);
    }

    void aNewNoteWithoutWordsIsNotBroughtBack()
    {
        QDir(AppFolders::state()).removeRecursively();
        SystemCalls::failing = SystemCalls::Renames;
        m_workspace->newNote();
        QTRY_VERIFY(notes().active()->saveFailed());
        QVERIFY(notes().keepSafe());
        // The workspace ends while the renames still fail, so the bare heading can't have been
        // saved. A copy of it would bring an empty note back at the next start.
        m_workspace.reset();
        SystemCalls::failing = SystemCalls::Nothing;
        QCOMPARE(RescueCopy::left().size(), 0);
    }
};

QTEST_GUILESS_MAIN(RescuedTextsTest)
#include "RescuedTextsTest.moc"
