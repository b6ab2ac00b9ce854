/*
 * Drives a workspace on a folder of real files and checks what becomes of new notes: their name,
 * text, caret and row in the list, and whether they stay when they are left. Sessions do much of
 * their work in the background, so the tests either call `finishWork()` or wait with `QTRY_`
 * macros before they look at the disk or the library. `SystemCalls` stands between the program and
 * the drive; its switches are static and outlive a test, so whoever sets one has to set it back.
 */
#include "tests/core/workspace/OpenFolder.h"

#include <QDir>

/// Notes that are made here, also while the drive is slow or fails.
class NewNotesTest : public OpenFolder {
    Q_OBJECT

private slots:
    void init() { openFolder(); }
    void cleanup() { m_workspace.reset(); }

    void newNotes_data()
    {
        QTest::addColumn<SidebarItem>("place");
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("text");
        using Kind = SidebarItem::Kind;
        // Numbers are counted per folder: the rows at the top expect a 2, those in 資料 and
        // _Templates expect the plain name.
        QTest::newRow("all") << SidebarItem{} << u"無題のメモ 2.md"_s << u"# "_s;
        // The place holds the tag in lower case, but the note must get it as ProjectX.
        QTest::newRow("tag") << SidebarItem::tag(u"projectx"_s) << u"無題のメモ 2.md"_s << u"# \n\n#ProjectX"_s;
        QTest::newRow("tag that only front matter can hold")
            << SidebarItem::tag(u"001"_s) << u"無題のメモ 2.md"_s << u"---\ntags: [\"001\"]\n---\n# "_s;
        QTest::newRow("tasks") << SidebarItem{Kind::Tasks} << u"無題のメモ 2.md"_s << u"# \n\n- [ ] "_s;
        QTest::newRow("folder") << SidebarItem::folder(u"資料"_s) << u"資料/無題のメモ.md"_s << u"# "_s;
        QTest::newRow("templates") << SidebarItem{Kind::Templates} << u"_Templates/無題のメモ.md"_s << u"# "_s;
    }
    void newNotes()
    {
        QFETCH(SidebarItem, place);
        QFETCH(const QString, file);
        QFETCH(const QString, text);
        // Qt Test collects the rows before `init()` opens a folder, so a row can hold just the
        // relative name; the full path is put in here.
        if (place.kind == SidebarItem::Kind::Folder)
            place.value = path(place.value);
        m_workspace->list().setPlace(place);
        // None of the expected texts contains this word, so the new note is displayed below only
        // if the search doesn't keep it out.
        m_workspace->list().setSearchText(u"牛乳"_s);
        m_workspace->newNote();
        notes().finishWork();
        QCOMPARE(active(), file);
        QCOMPARE(read(file), text);
        // The caret must stand right behind the "# " of the title, whatever surrounds it: at 2 for
        // the tag and the tasks, at 24 behind the 22 characters of front matter.
        QVERIFY(text.left(m_editor->caretSelection().location).section(u'\n', -1) == "# "_L1);
        QTRY_VERIFY(m_workspace->list().displayed().rows.contains(path(file)));

        open(u"b.md"_s); // nobody wrote anything: as if it had never been there
        QTRY_VERIFY(!QFile::exists(path(file)));
        QVERIFY(!notes().canGoBack());
        QTRY_VERIFY(!m_workspace->library().note(path(file)));
        // The name is free again, so the second note gets the same one. This time somebody else
        // writes into the file before the note is left, and leaving it must not remove his text,
        // though nothing was typed here. `finishWork()` comes first, so that the file is there
        // before it is written over.
        m_workspace->newNote();
        QCOMPARE(active(), file);
        notes().finishWork();
        write(file, u"# 他所から\n"_s);
        open(u"b.md"_s);
        QCOMPARE(read(file), u"# 他所から\n"_s);
    }

    void aNewNoteIsListedAboveTheOneThatWasJustWritten()
    {
        const NoteList &list = m_workspace->list();
        QStringList first;
        connect(&list, &NoteList::displayedChanged, this, [&] { first.append(QFileInfo(list.displayed().others.value(0)->path).fileName()); });
        open(u"a.md"_s);
        m_editor->typeAtEnd(u"語"_s);
        m_workspace->newNote();
        const QString made = active();
        notes().finishWork();
        QTRY_VERIFY(m_workspace->library().note(path(u"a.md"_s)) && read(u"a.md"_s).endsWith(u"語"_s));
        QTest::qWait(300); // what was typed may still be told late
        disconnect(&list, nullptr, this, nullptr);
        QVERIFY(first.contains(made));
        // Once the new note has come first, it must stay first in each later signal. With a, new,
        // new the index is 1, and the last two entries are compared with 3 - 1 = 2 copies of its
        // name.
        QCOMPARE(first.mid(first.indexOf(made)), QStringList(first.size() - first.indexOf(made), made));
    }

    /// The file of a new note takes its time on a slow drive; what people do meanwhile counts.
    void newNotesThatSomebodyUsesStay()
    {
        DocumentSession *const a = open(u"a.md"_s);
        m_workspace->newNote();
        DocumentSession *const written = notes().active();
        // No `finishWork()` in between: the note is left and opened again while its file may still
        // be under way, and the same session must come back.
        open(u"b.md"_s);
        notes().open(written->file());
        QCOMPARE(notes().active(), written);
        static_cast<MemoryEditor &>(written->editor()).typeAtEnd(u"題\n語"_s);
        notes().open(a->file());
        notes().finishWork();
        QTRY_COMPARE(read(u"題.md"_s), u"# 題\n語"_s);

        m_workspace->newNote();
        // A QPointer turns null when its session is deleted, so the check below tells whether the
        // session has stayed. Nothing was typed, but a link that is still pending counts as use.
        const QPointer<DocumentSession> filmed = notes().active();
        m_editor->pendingLink = u"![[film.mp4]]"_s;
        notes().open(a->file());
        QVERIFY(notes().saveOrPreserveAll().isEmpty());
        QVERIFY(filmed);
        QCOMPARE(read(QFileInfo(filmed->file()).fileName()), u"# ![[film.mp4]]"_s);
    }

    /// Who goes on typing without looking writes into no other note.
    void aNoteThatCantBeMadeLeavesTheEditorEmpty()
    {
        open(u"a.md"_s);
        // Three notes that can't be made: x has a pending link, y has nothing, z gets typed words.
        // Only y may vanish; the sessions of x and z stay and report a failed save.
        notes().createEmpty(path(u"gone/x.md"_s), u"# "_s);
        const QPointer<DocumentSession> filmed = notes().active();
        m_editor->pendingLink = u"![[film.mp4]]"_s;
        notes().createEmpty(path(u"gone/y.md"_s), u"# "_s);
        QTRY_VERIFY(!notes().active());
        QVERIFY(m_workspace->list().selectedNote().isEmpty());
        notes().createEmpty(path(u"gone/z.md"_s), u"# "_s);
        const QPointer<DocumentSession> written = notes().active();
        m_editor->typeAtEnd(u"words"_s);
        QTRY_VERIFY(written && written->saveFailed());
        QCOMPARE(written->text(), u"# words"_s);
        QTRY_VERIFY(filmed && filmed->saveFailed());
        QTRY_VERIFY(m_workspace->library().note(path(u"gone/x.md"_s)) && !m_workspace->library().note(path(u"gone/y.md"_s)));
        // Twelve more notes bring the sessions down to 10, and the one with the pending link must
        // not be among those that go.
        for (int i = 0; i < 12; ++i) {
            write(u"n%1.md"_s.arg(i), u"# n%1\n"_s.arg(i));
            open(u"n%1.md"_s.arg(i));
        }
        QTRY_COMPARE(notes().all().size(), 10);
        QVERIFY(filmed); // it lies nowhere else
    }

    void aNoteThatTheDriveMadeWithoutSayingSoIsNotMadeTwice()
    {
        const qsizetype before = QDir(path({})).count();
        // The renames take effect and report an error all the same, so the session believes that
        // its file is missing.
        SystemCalls::obeys = true;
        SystemCalls::failing = SystemCalls::Renames;
        DocumentSession &note = notes().create(path(u"neu.md"_s), u"# neu\n"_s);
        QTRY_VERIFY(note.saveFailed());
        SystemCalls::failing = SystemCalls::Nothing;
        SystemCalls::obeys = false;
        m_editor->typeAtEnd(u"mehr"_s);
        // This save meets the file that the first one made. It must take it for its own: one more
        // entry in the folder, not a second file beside it.
        note.saveNow();
        QTRY_VERIFY(!note.isNew());
        QCOMPARE(read(u"neu.md"_s), u"# neu\nmehr"_s);
        QCOMPARE(QDir(path({})).count(), before + 1);
    }

    /// Looking through a folder takes long on a slow drive, and doesn't know of what came meanwhile.
    void newNotesAreListedWhateverElseIsLookedAt()
    {
        const NoteLibrary &library = m_workspace->library();
        const QString kept = path(u"neu.md"_s), empty = path(u"leer.md"_s);
        bool wasAlwaysThere = true;
        notes().create(kept, u"# neu\n"_s);
        QTRY_VERIFY(library.note(kept));
        // A single signal without the note leaves this false for good, even if the next one has it
        // again.
        connect(&library, &NoteLibrary::notesChanged, this, [&] { wasAlwaysThere &= library.note(kept) != nullptr; });
        // The look through the folder starts before the empty note is made and may end after it,
        // with a listing that lacks it.
        m_workspace->library().refresh();
        notes().createEmpty(empty, u"# "_s);
        QTRY_VERIFY(library.note(empty));
        open(u"a.md"_s);
        QTRY_VERIFY(!library.note(empty));
        QCOMPARE(library.notes().size(), QDir(path({})).entryList({u"*.md"_s}).size() + 1); // one lies in a folder
        QVERIFY(wasAlwaysThere);
        disconnect(&library, nullptr, this, nullptr);

        SystemCalls::failing = SystemCalls::Renames;
        const QString late = path(u"spät.md"_s);
        notes().create(late, u"# spät\n"_s);
        // Rereading finds no file, as the renames fail, and still must not take the note from the
        // library.
        m_workspace->library().reread({late});
        QTest::qWait(300);
        QVERIFY(library.note(late)); // it is still to be made
        SystemCalls::failing = SystemCalls::Nothing;
        // Longer than the usual five seconds, since the file comes with a later attempt.
        QTRY_VERIFY_WITH_TIMEOUT(QFile::exists(late), 15'000);
    }

    /// People click on rows: none may go while a slow drive gives a new note the name of its title.
    void aNewNoteStaysListedWhileItsFileIsNamed()
    {
        const NoteLibrary &library = m_workspace->library();
        // A failed check returns from the function at once; the guard then still spares the next
        // tests the slowness.
        const auto slowness = qScopeGuard([] { SystemCalls::before = nullptr; });
        SystemCalls::before = [] { QThread::msleep(15); };
        notes().createEmpty(path(u"無題のメモ.md"_s), u"# "_s);
        m_editor->typeAtEnd(u"新"_s);
        // Looks for the title, since the path changes when the file gets its name.
        const auto isListed = [&library] { return std::ranges::any_of(library.notes(), [](const NoteSummary &note) { return note->title == u"新"_s; }); };
        QTRY_VERIFY(isListed());
        int missed = 0;
        const auto watch = connect(&library, &NoteLibrary::notesChanged, this, [&] { missed += !isListed(); });
        notes().saveAll();
        QTRY_VERIFY(QFile::exists(path(u"新.md"_s)));
        QTest::qWait(500);
        disconnect(watch);
        QCOMPARE(missed, 0);
    }

    void templates()
    {
        write(u"図.png"_s, u"x"_s);
        write(u"週報.md"_s, u"# 週報 {{date}}\n![](図.png)\n"_s);
        m_workspace->saveAsTemplate(path(u"週報.md"_s));
        // The second template of the same name must not replace the first, but becomes 週報 2.
        m_workspace->saveAsTemplate(path(u"週報.md"_s));
        QTRY_COMPARE(m_workspace->library().templates().size(), 2);
        QVERIFY(QFile::exists(path(u"_Templates/週報 2.md"_s)));
        m_workspace->showTemplates();
        m_workspace->newNote(m_workspace->library().templates().first());
        notes().finishWork();
        const QString title = u"週報 "_s + QDate::currentDate().toString(Qt::ISODate);
        QCOMPARE(active(), title + u".md"_s);
        QCOMPARE(read(active()), u"# "_s + title + u"\n![](図.png)\n"_s);
        // Behind the title: 2 for "# ", then 週報, a space and ten characters of date, which makes
        // 15.
        QCOMPARE(m_editor->caretSelection(), (TextRange{2 + title.size(), 0})); // for more of the title
        QCOMPARE(m_workspace->list().place(), SidebarItem{SidebarItem::Kind::Unfiled});
        // Unlike an empty new note, one made from a template stays when it is left untouched.
        open(u"b.md"_s);
        QVERIFY(QFile::exists(path(title + u".md"_s)));

        // The title is empty here, so the note starts without a name of its own and gets one from
        // its first words when it is left.
        write(u"_Templates/表.md"_s, u"# \n\n買い物に行く\n"_s);
        m_workspace->refresh();
        QTRY_COMPARE(m_workspace->library().templates().size(), 3);
        // Goes through a copy, as `newNote()` may change the library while the loop runs.
        for (const NoteSummary &note : QList(m_workspace->library().templates())) {
            if (note->path.endsWith(u"表.md"))
                m_workspace->newNote(note);
        }
        QCOMPARE(active(), u"無題のメモ 2.md"_s);
        open(u"b.md"_s); // nobody has named it
        QTRY_VERIFY(QFile::exists(path(u"買い物に行く.md"_s)));

        // While a drive is silent, nobody waits for it, and nobody writes into the note before.
        QSemaphore answers;
        // Each thread but the main one waits here until `answers` is released. Whoever gets the
        // one permit hands it back, so a single release lets all of them through.
        SystemCalls::before = [&answers] {
            // Not for ever: when a disk is mounted just now, the main thread waits for whoever asks the system about it.
            if (QThread::currentThread() != qApp->thread() && answers.tryAcquire(1, 3000))
                answers.release();
        };
        m_workspace->newNote(m_workspace->library().templates().first());
        QVERIFY(active() != u"b.md"_s);
        // Typed before the template's text has arrived; that text must come in front of the word
        // and not replace it.
        m_editor->typeAtEnd(u"schon"_s);
        answers.release();
        QTRY_VERIFY(notes().active()->text().startsWith(u"# "_s + title));
        QVERIFY(notes().active()->text().endsWith(u"\nschon"_s));
        notes().finishWork();
        // The hook refers to the local semaphore, so it has to go before the function ends, and
        // after `finishWork()`.
        SystemCalls::before = nullptr;

        open(u"資料/d.md"_s);
        m_editor->typeAtEnd(u"最後の言葉"_s); // not saved yet
        m_workspace->saveAsTemplate(path(u"資料/d.md"_s));
        QTRY_VERIFY(read(u"_Templates/d.md"_s).endsWith(u"最後の言葉"_s));

        write(u"無題のメモ 9.md"_s, u"# 挨拶\n"_s); // as a slow drive leaves a new note for some seconds
        // The template is named after the title, 挨拶, and not after the file.
        m_workspace->saveAsTemplate(path(u"無題のメモ 9.md"_s));
        QTRY_VERIFY(QFile::exists(path(u"_Templates/挨拶.md"_s)));
    }
};

// No GUI is needed, as the notes are edited in a `MemoryEditor`.
QTEST_GUILESS_MAIN(NewNotesTest)
#include "NewNotesTest.moc"
