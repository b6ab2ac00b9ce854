#include "base/AppFolders.h"
#include "base/AppSettings.h"
#include "base/FileDates.h"
#include "base/FileDescriptor.h"
#include "base/RescueCopy.h"
#include "base/Settings.h"
#include "core/notes/NotePaths.h"
#include "core/notes/PinStore.h"
#include "core/notes/StateFile.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/FileJobs.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/RescuedTexts.h"
#include "core/workspace/Workspace.h"
#include "tests/base/ScratchFile.h"
#include "tests/base/SystemCalls.h"
#include "tests/core/session/MemoryEditor.h"

#include <QDir>
#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QtTest>

#include <climits>
#include <ctime>

#include <sys/inotify.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

/// Notes that are opened, written and left, while "other programs" write, move and delete the same files.
class OpenNotesTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    NoQuestions m_nobody;
    std::unique_ptr<Workspace> m_workspace;
    MemoryEditor *m_editor = nullptr; ///< of the note that was opened last for the first time

    QString path(const QString &name) const { return m_folder->filePath(u"notes/"_s + name); }
    void write(const QString &name, const QString &text) const { writeScratchFile(path(name), text.toUtf8()); }
    QString read(const QString &name) const
    {
        QFile file(path(name));
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : u"(none)"_s;
    }
    OpenNotes &notes() const { return m_workspace->openNotes(); }
    QString active() const { return notes().active() ? NotePaths::relative(notes().active()->file(), m_workspace->root()) : QString(); }
    DocumentSession *open(const QString &name) const
    {
        notes().open(path(name));
        return notes().active();
    }

private slots:
    void initTestCase() { LateVersions::arrival = std::chrono::milliseconds(200), LateVersions::patience = std::chrono::milliseconds(400); }
    void init()
    {
        for (const QString &key : {u"workspace.rootPath"_s, u"workspace.lastNote"_s})
            Settings::shared().remove(key);
        m_folder = std::make_unique<QTemporaryDir>();
        for (const QString &name : {u"a"_s, u"b"_s, u"c"_s, u"資料/d"_s})
            write(name + u".md"_s, u"# "_s + QFileInfo(name).fileName() + u"\n本文\n"_s);
        write(u"無題のメモ.md"_s, u"# x\n#ProjectX\n"_s);
        m_workspace = std::make_unique<Workspace>(m_nobody);
        notes().editorFactory = MemoryEditor::factory(m_editor);
        QVERIFY(m_workspace->openFolder(m_folder->filePath(u"notes"_s)));
        QTRY_VERIFY(!m_workspace->library().isLoading());
    }
    void cleanup() { m_workspace.reset(); }

    void savesTheNoteThatIsLeft()
    {
        DocumentSession *const a = open(u"a.md"_s);
        m_editor->typeAtEnd(u"続き"_s);
        open(u"b.md"_s);
        QTRY_COMPARE(read(u"a.md"_s), u"# a\n本文\n続き"_s);
        QCOMPARE(open(u"a.md"_s), a); // with its undo history
        QCOMPARE(m_workspace->list().selectedNote(), path(u"a.md"_s));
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
        QVERIFY(!notes().canGoForward());
        QTRY_VERIFY(!m_workspace->library().note(path(u"a.md"_s)));
        notes().goBack();
        QCOMPARE(active(), u"b.md"_s);
        QTRY_VERIFY(!notes().canGoBack()); // a file that is gone is no way back
        for (const QString &name : {u"c.md"_s, u"資料/d.md"_s, u"無題のメモ.md"_s})
            open(name);
        QVERIFY(QFile::remove(path(u"資料/d.md"_s)));
        QTRY_VERIFY(!m_workspace->library().note(path(u"資料/d.md"_s)));
        notes().goBack();
        QCOMPARE(active(), u"c.md"_s);
    }

    void searchesLeadToTheirPlace()
    {
        open(u"a.md"_s);
        m_workspace->list().setSearchText(u"本文"_s);
        QTRY_COMPARE(m_editor->searchTerms, QStringList(u"本文"_s));
        m_workspace->revealSearchHit();
        QTRY_COMPARE(m_editor->revealed, (TextRange{4, 2}));
        m_workspace->list().setSearchText({});
        QTRY_VERIFY(m_editor->searchTerms.isEmpty());
    }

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

    void filesGetTheirNamesBeforeTheirNotesClose()
    {
        write(u"z.md"_s, u"[[a]]\n"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"z.md"_s)));
        LinkRewriter::Turn other; // something else is being moved
        notes().links().whenReady([&other](const LinkRewriter::Turn &turn) { other = turn; });
        QTRY_VERIFY(other.use_count() > 0);
        open(u"a.md"_s);
        m_editor->setText(u"# 題\n"_s);
        for (int i = 0; i < 12; ++i) {
            write(u"n%1.md"_s.arg(i), u"# n%1\n"_s.arg(i));
            open(u"n%1.md"_s.arg(i));
        }
        QTest::qWait(100);
        other.reset();
        QTRY_COMPARE(read(u"題.md"_s), u"# 題\n"_s);
        QTRY_COMPARE(read(u"z.md"_s), u"[[題]]\n"_s);
        QTRY_COMPARE(notes().all().size(), 10);
    }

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

    void fileFollowsTheTitle()
    {
        write(u"予算.md"_s, u"# 別\n"_s);
        m_workspace->setPinned({path(u"a.md"_s)}, true);
        DocumentSession *const a = open(u"a.md"_s);
        const qint64 id = m_workspace->library().note(path(u"a.md"_s))->facts().id;
        m_editor->setText(u"# 予算\n本文"_s);
        a->saveNow();
        QTRY_COMPARE(read(u"a.md"_s), u"# 予算\n本文"_s); // the title is still being typed
        m_editor->moveCaret(6);
        QTRY_COMPARE(active(), u"予算 2.md"_s);
        QCOMPARE(read(u"a.md"_s), u"(none)"_s);
        QCOMPARE(m_workspace->list().selectedNote(), path(u"予算 2.md"_s));
        QCOMPARE(notes().activeTitle(), u"予算"_s);
        QVERIFY(m_workspace->isPinned(path(u"予算 2.md"_s)));
        QTRY_VERIFY(m_workspace->library().note(path(u"予算 2.md"_s)));
        QCOMPARE(m_workspace->library().note(path(u"予算 2.md"_s))->facts().id, id);
        QVERIFY(!m_workspace->library().note(path(u"a.md"_s)));

        write(u"会議.md"_s, u"会議\n====\n本文"_s);
        open(u"会議.md"_s);
        m_editor->setText(u"反省会\n====\n本文"_s);
        m_editor->moveCaret(10);
        QTRY_COMPARE(active(), u"反省会.md"_s);
        QCOMPARE(read(active()), u"反省会\n====\n本文"_s);
    }

    void fileFollowsTheTitleOnceTheDriveAnswersAgain()
    {
        DocumentSession *const a = open(u"a.md"_s);
        m_editor->setText(u"# 予算\n本文"_s);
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
        SystemCalls::failing = SystemCalls::Renames;
        m_editor->typeAtEnd(u"x"_s);
        a->saveNow();
        a->finishWork();
        QVERIFY(a->saveFailed());
        SystemCalls::failing = SystemCalls::Nothing;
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
        QCOMPARE(read(u"新.md"_s), u"# 新\n本文\nxy"_s);
    }

    void aFileThatFollowedItsTitleWithoutAnAnswerIsFound()
    {
        write(u"closed.md"_s, u"[[a]]"_s);
        DocumentSession *const a = open(u"a.md"_s);
        m_editor->setText(u"# 新\n"_s);
        a->saveNow();
        a->finishWork();
        SystemCalls::obeys = true;
        SystemCalls::failing = SystemCalls::Renames;
        open(u"b.md"_s);
        QTRY_VERIFY(QFile::exists(path(u"新.md"_s)));
        SystemCalls::failing = SystemCalls::Nothing;
        SystemCalls::obeys = false;
        QTRY_COMPARE_WITH_TIMEOUT(a->file(), path(u"新.md"_s), 10'000);
        QTRY_COMPARE(read(u"closed.md"_s), u"[[新]]"_s);
    }

    void theListShowsWhichNoteIsOpenWhenAnotherCantBe()
    {
        open(u"a.md"_s);
        SystemCalls::failing = SystemCalls::Everything;
        notes().openFromQuickOpen(path(u"b.md"_s));
        SystemCalls::failing = SystemCalls::Nothing;
        QCOMPARE(active(), u"a.md"_s);
        QCOMPARE(m_workspace->list().selectedNote(), path(u"a.md"_s));
    }

    void linksFollowOnceTheDriveAnswersAgain()
    {
        write(u"closed.md"_s, u"# closed\n[[b]]\n[b](b.md)\n"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"closed.md"_s)));
        const FileMover::Moved move{path(u"b.md"_s), path(u"資料/新.md"_s)};
        auto record = MoveRecord::begin(m_workspace->root());
        record->setTitle({u"新"_s, u"b"_s});
        record->add(move);
        QVERIFY(QFile::rename(move.from, move.to));
        SystemCalls::failing = SystemCalls::Everything;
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
        QTRY_VERIFY(!MoveRecord::isAnyLeft(m_workspace->root()));
    }

    /// Not even a healthy drive can say what lies behind a link that leads to itself.
    void textThatCantBeSavedIsLookedAtOnce()
    {
        QVERIFY(QFile::link(path(u"rund"_s), path(u"rund"_s)));
        write(u"a.md"_s, u"# a\n![](rund/x.png) [b](b.md)\n"_s);
        DocumentSession *const note = open(u"a.md"_s);
        QVERIFY(QFile::rename(path(u"b.md"_s), path(u"新.md"_s)));
        SystemCalls::failing = SystemCalls::Renames;
        m_editor->typeAtEnd(u"[b](b.md)"_s);
        note->saveNow();
        QTRY_VERIFY(note->saveFailed());
        m_workspace->moved({{path(u"b.md"_s), path(u"新.md"_s)}});
        const std::clock_t before = std::clock();
        QTest::qWait(1000);
        QVERIFY(std::clock() - before < CLOCKS_PER_SEC / 2); // of the processor's time
        SystemCalls::failing = SystemCalls::Nothing;
        note->saveNow();
        QTRY_VERIFY(read(u"a.md"_s).endsWith(u"[b](新.md)\n[b](新.md)"_s));
    }

    void linksFollowTheTitle()
    {
        const QString before = u"[[a]] [[A#節|名]] [b](a.md#節) `[[a]]`\n"_s;
        const QString after = u"[[新]] [[新#節|名]] [b](新.md#節) `[[a]]`\n"_s;
        for (const QString &name : {u"closed"_s, u"open"_s, u"edited"_s, u"_Archive/old"_s, u".trash/gone"_s})
            write(name + u".md"_s, u"# "_s + QFileInfo(name).fileName() + u'\n' + before);
        QTRY_COMPARE(m_workspace->library().notes().size(), 10);
        const auto dates = [this](const QString &name) { return FileDates::of(path(name)).value_or(FileDates::Dates()); };
        const FileDates::Dates closedBefore = dates(u"closed.md"_s);
        const FileDates::Dates openBefore = dates(u"open.md"_s);
        DocumentSession *const clean = open(u"open.md"_s);
        DocumentSession *const edited = open(u"edited.md"_s);
        MemoryEditor *const editor = m_editor;
        open(u"a.md"_s);
        MemoryEditor *const target = m_editor;
        target->setText(u"# 新\n"_s);
        open(u"b.md"_s);
        editor->typeAtEnd(u"続き [[a]]"_s); // meanwhile
        QTRY_COMPARE(read(u"closed.md"_s), u"# closed\n"_s + after);
        QTRY_COMPARE(clean->text(), u"# open\n"_s + after);
        QTRY_COMPARE(read(u"edited.md"_s), u"# edited\n"_s + after + u"続き [[新]]"_s);
        QCOMPARE(edited->text(), read(u"edited.md"_s));
        // Nearly as old as before, and yet no backup takes them for the same.
        constexpr qint64 second = 1'000'000'000;
        QCOMPARE(dates(u"closed.md"_s).created, closedBefore.created);
        const qint64 later = dates(u"closed.md"_s).modified.nanoseconds - closedBefore.modified.nanoseconds;
        QVERIFY(later > 0 && later <= 2 * second);
        QTRY_VERIFY(dates(u"open.md"_s).modified.nanoseconds < openBefore.modified.nanoseconds + 3 * second);
        QTRY_VERIFY(dates(u"open.md"_s).modified > openBefore.modified);
        QTRY_COMPARE(read(u"_Archive/old.md"_s), u"# old\n[[新]] [[新#節|名]] [b](../新.md#節) `[[a]]`\n"_s);
        QTRY_COMPARE(read(u".trash/gone.md"_s), u"# gone\n[[新]] [[新#節|名]] [b](../新.md#節) `[[a]]`\n"_s);
        QVERIFY(notes().withUnsavedProblem().isEmpty());

        // Once more, before anybody can have read those notes again; and somebody leaves at once.
        open(u"新.md"_s);
        target->setText(u"# 次\n"_s);
        QVERIFY(notes().saveOrPreserveAll().isEmpty());
        QVERIFY(read(u"closed.md"_s).startsWith(u"# closed\n[[次]] [[次#節|名]]"_s));
        QVERIFY(clean->text().startsWith(u"# open\n[[次]]"_s));
    }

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

    void newNotes_data()
    {
        QTest::addColumn<SidebarItem>("place");
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("text");
        using Kind = SidebarItem::Kind;
        QTest::newRow("all") << SidebarItem{} << u"無題のメモ 2.md"_s << u"# "_s;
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
        if (place.kind == SidebarItem::Kind::Folder)
            place.value = path(place.value);
        m_workspace->list().setPlace(place);
        m_workspace->list().setSearchText(u"牛乳"_s);
        m_workspace->newNote();
        notes().finishWork();
        QCOMPARE(active(), file);
        QCOMPARE(read(file), text);
        QVERIFY(text.left(m_editor->caretSelection().location).section(u'\n', -1) == "# "_L1);
        QTRY_VERIFY(m_workspace->list().displayed().rows.contains(path(file)));

        open(u"b.md"_s); // nobody wrote anything: as if it had never been there
        QTRY_VERIFY(!QFile::exists(path(file)));
        QVERIFY(!notes().canGoBack());
        QTRY_VERIFY(!m_workspace->library().note(path(file)));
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
        QCOMPARE(first.mid(first.indexOf(made)), QStringList(first.size() - first.indexOf(made), made));
    }

    /// The file of a new note takes its time on a slow drive; what people do meanwhile counts.
    void newNotesThatSomebodyUsesStay()
    {
        DocumentSession *const a = open(u"a.md"_s);
        m_workspace->newNote();
        DocumentSession *const written = notes().active();
        open(u"b.md"_s);
        notes().open(written->file());
        QCOMPARE(notes().active(), written);
        static_cast<MemoryEditor &>(written->editor()).typeAtEnd(u"題\n語"_s);
        notes().open(a->file());
        notes().finishWork();
        QTRY_COMPARE(read(u"題.md"_s), u"# 題\n語"_s);

        m_workspace->newNote();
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
        for (int i = 0; i < 12; ++i) {
            write(u"n%1.md"_s.arg(i), u"# n%1\n"_s.arg(i));
            open(u"n%1.md"_s.arg(i));
        }
        QTRY_COMPARE(notes().all().size(), 10);
        QVERIFY(filmed); // it lies nowhere else
    }

    /// The drive has taken a text without saying so, and then the program itself changes the title in that.
    void aNoteIsRenamedAfterASaveThatNobodyKnowsOf()
    {
        DocumentSession *const a = open(u"a.md"_s);
        m_editor->typeAtEnd(u"mehr"_s);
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
        QTRY_VERIFY(!a->isDirty() || a->conflict());
        QVERIFY(!a->conflict());
        QCOMPARE(read(u"neu.md"_s), QString(text).replace(u"# a"_s, u"# neu"_s));
    }

    void aNoteThatTheDriveMadeWithoutSayingSoIsNotMadeTwice()
    {
        const qsizetype before = QDir(path({})).count();
        SystemCalls::obeys = true;
        SystemCalls::failing = SystemCalls::Renames;
        DocumentSession &note = notes().create(path(u"neu.md"_s), u"# neu\n"_s);
        QTRY_VERIFY(note.saveFailed());
        SystemCalls::failing = SystemCalls::Nothing;
        SystemCalls::obeys = false;
        m_editor->typeAtEnd(u"mehr"_s);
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
        connect(&library, &NoteLibrary::notesChanged, this, [&] { wasAlwaysThere &= library.note(kept) != nullptr; });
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
        m_workspace->library().reread({late});
        QTest::qWait(300);
        QVERIFY(library.note(late)); // it is still to be made
        SystemCalls::failing = SystemCalls::Nothing;
        QTRY_VERIFY_WITH_TIMEOUT(QFile::exists(late), 15'000);
    }

    /// People click on rows: none may go while a slow drive gives a new note the name of its title.
    void aNewNoteStaysListedWhileItsFileIsNamed()
    {
        const NoteLibrary &library = m_workspace->library();
        const auto slowness = qScopeGuard([] { SystemCalls::before = nullptr; });
        SystemCalls::before = [] { QThread::msleep(15); };
        notes().createEmpty(path(u"無題のメモ.md"_s), u"# "_s);
        m_editor->typeAtEnd(u"新"_s);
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
        m_workspace->saveAsTemplate(path(u"週報.md"_s));
        QTRY_COMPARE(m_workspace->library().templates().size(), 2);
        QVERIFY(QFile::exists(path(u"_Templates/週報 2.md"_s)));
        m_workspace->showTemplates();
        m_workspace->newNote(m_workspace->library().templates().first());
        notes().finishWork();
        const QString title = u"週報 "_s + QDate::currentDate().toString(Qt::ISODate);
        QCOMPARE(active(), title + u".md"_s);
        QCOMPARE(read(active()), u"# "_s + title + u"\n![](図.png)\n"_s);
        QCOMPARE(m_editor->caretSelection(), (TextRange{2 + title.size(), 0})); // for more of the title
        QCOMPARE(m_workspace->list().place(), SidebarItem{SidebarItem::Kind::Unfiled});
        open(u"b.md"_s);
        QVERIFY(QFile::exists(path(title + u".md"_s)));

        write(u"_Templates/表.md"_s, u"# \n\n買い物に行く\n"_s);
        m_workspace->refresh();
        QTRY_COMPARE(m_workspace->library().templates().size(), 3);
        for (const NoteSummary &note : QList(m_workspace->library().templates())) {
            if (note->path.endsWith(u"表.md"))
                m_workspace->newNote(note);
        }
        QCOMPARE(active(), u"無題のメモ 2.md"_s);
        open(u"b.md"_s); // nobody has named it
        QTRY_VERIFY(QFile::exists(path(u"買い物に行く.md"_s)));

        // While a drive is silent, nobody waits for it, and nobody writes into the note before.
        QSemaphore answers;
        SystemCalls::before = [&answers] {
            // Not for ever: when a disk is mounted just now, the main thread waits for whoever asks the system about it.
            if (QThread::currentThread() != qApp->thread() && answers.tryAcquire(1, 3000))
                answers.release();
        };
        m_workspace->newNote(m_workspace->library().templates().first());
        QVERIFY(active() != u"b.md"_s);
        m_editor->typeAtEnd(u"schon"_s);
        answers.release();
        QTRY_VERIFY(notes().active()->text().startsWith(u"# "_s + title));
        QVERIFY(notes().active()->text().endsWith(u"\nschon"_s));
        notes().finishWork();
        SystemCalls::before = nullptr;

        open(u"資料/d.md"_s);
        m_editor->typeAtEnd(u"最後の言葉"_s); // not saved yet
        m_workspace->saveAsTemplate(path(u"資料/d.md"_s));
        QTRY_VERIFY(read(u"_Templates/d.md"_s).endsWith(u"最後の言葉"_s));

        write(u"無題のメモ 9.md"_s, u"# 挨拶\n"_s); // as a slow drive leaves a new note for some seconds
        m_workspace->saveAsTemplate(path(u"無題のメモ 9.md"_s));
        QTRY_VERIFY(QFile::exists(path(u"_Templates/挨拶.md"_s)));
    }

    void editorsLearnNamesOfNotesAndTags()
    {
        write(u"資料/b.md"_s, u"# b\n## 節\n## 節\n### 項\n#仕事/予算 #仕事/会議 #雑"_s);
        write(u"資料/e.md"_s, u"# e\n#雑"_s);
        write(u"x資料/b.md"_s, u"# b\n## 別"_s);
        write(u".trash/t.md"_s, u"# t\n"_s);
        write(u"C# [1].md"_s, u"# C#\n"_s); // no link can hold that name
        QTRY_COMPARE(m_workspace->library().notes().size(), 10);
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
        QCOMPARE(headings(u"a.md"_s, u"B"_s), QString());            // the shortest path
        QCOMPARE(headings(u"x資料/b.md"_s, u"資料/b"_s), u"節 項"_s); // not "x資料/b"
        const EditorSources &sources = notes().active()->sources();
        QStringList names = sources.noteNames();
        names.sort();
        QCOMPARE(names, (QStringList{u"a"_s, u"b"_s, u"c"_s, u"d"_s, u"e"_s, u"無題のメモ"_s}));
        QCOMPARE(sources.tagNames(), (QStringList{u"雑"_s, u"ProjectX"_s, u"仕事"_s, u"仕事/会議"_s, u"仕事/予算"_s}));
    }

    void whatOtherNotesSayWaitsForNoSlowDrive()
    {
        write(u"資料/c.md"_s, u"# c\n## 節\n"_s);
        write(u"資料/x.png"_s, u"x"_s);
        write(u"_Archive/資料/e.md"_s, u"x"_s);
        QTRY_COMPARE(m_workspace->library().notes().size(), 7);
        const EditorSources &sources = open(u"a.md"_s)->sources();
        notes().finishWork();
        const QString link = u"![](x.png) [c](c.md#節) [[c]] ![[x.webp]] [e](#a)"_s, here = u"![](資料/x.png) [c](資料/c.md#節) [[資料/c]] ![[x.webp]] [e](#a)"_s;
        QCOMPARE(sources.brought({link, {}}, path(u"資料/d.md"_s)), (QStringList{here, {}}));

        std::atomic<int> asked = 0, delay = 200;
        SystemCalls::before = [&asked, &delay] { qApp->thread() == QThread::currentThread() ? void(++asked) : QThread::msleep(delay); };
        qsizetype found = -1;
        sources.headings(u"資料/c"_s, this, [&found](const QList<EditorSources::Heading> &headings) { found = headings.size(); });
        const qsizetype foundAtOnce = found;
        QStringList texts;
        for (const QString &note : {u"資料/d.md"_s, u"_Archive/資料/e.md"_s})
            texts += sources.brought({link}, path(note));
        const int askedByWindow = asked;
        delay = 0;
        QTRY_COMPARE(found, 1);
        SystemCalls::before = nullptr;
        QCOMPARE(texts, (QStringList{here, here}));
        QCOMPARE(foundAtOnce, -1);
        QCOMPARE(askedByWindow, 0);
    }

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
        QCOMPARE(follow(u"C# 節"_s), u"資料/c.md"_s);
        m_editor->showInWindow();
        QTRY_VERIFY(m_editor->revealed && m_editor->revealed->location >= 4);
        QCOMPARE(follow(u" #節"_s), u"資料/c.md"_s);
        QCOMPARE(follow(u"sub/Ideas.MD#y"_s), u"Ideas 2.md"_s);
        QCOMPARE(read(u"Ideas 2.md"_s), u"# Ideas\n\n"_s);
        for (int i = 0; i < 2; ++i) { // no hidden file, and not another one each time
            QCOMPARE(follow(u".x:y"_s), u"x-y.md"_s);
            QTRY_VERIFY(m_workspace->library().note(path(u"x-y.md"_s)));
            open(u"資料/d.md"_s);
        }
        QCOMPARE(follow(u"..."_s), u"資料/d.md"_s);
        m_workspace->list().setSearchText(u"x"_s);
        notes().active()->requests().showTag(u"ProjectX"_s);
        QCOMPARE(m_workspace->list().place(), SidebarItem::tag(u"projectx"_s));
        QCOMPARE(m_workspace->list().searchText(), QString());
    }

    void droppedFilesGoToTheAttachments()
    {
        write(u"x.png"_s, u"x"_s);
        DocumentSession *const d = open(u"資料/d.md"_s);
        const EditorSources::Attachments to = d->sources().attachments();
        QCOMPARE(to.store.importFiles({path(u"x.png"_s)}).markdown(to.note), u"![](../_Attachments/x.png)"_s);
        QVERIFY(QFile::exists(path(u"_Attachments/x.png"_s)));
    }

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

    void handNamedFileKeepsItsName()
    {
        write(u"手.md"_s, u"# 題\n"_s);
        DocumentSession *const session = open(u"手.md"_s);
        m_editor->setText(u"# 別の題\n"_s);
        notes().saveAll();
        QTRY_COMPARE(read(u"手.md"_s), u"# 別の題\n"_s);
        m_editor->setText(u"# 手\n"_s); // from now on both are one
        notes().saveAll();
        session->finishWork();
        m_editor->setText(u"# 足\n"_s);
        notes().saveAll();
        QTRY_COMPARE(active(), u"足.md"_s);
    }

    void fileFollowsTheTitleAfterItGotAnotherName()
    {
        write(u"無題名.md"_s, u"本文\n"_s); // its title is the file's name
        for (const QString &name : {u"a"_s, u"無題名"_s}) {
            open(name + u".md"_s);
            m_editor->moveCaret(2);
            m_workspace->naming().finishNote(path(name + u".md"_s), name + u"新"_s, name);
            QTRY_VERIFY(m_editor->displayedText().startsWith(u"# %1新\n"_s.arg(name)));
            m_workspace->files().finish();
            notes().links().finish();
            m_editor->setText(u"# %1最新\n本文"_s.arg(name));
            m_editor->moveCaret(m_editor->displayedText().size());
            QTRY_COMPARE(active(), name + u"最新.md"_s);
        }
    }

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
        QCOMPARE(notes().withUnsavedProblem(), QList{b});
    }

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

    /// The old way there still leads to it, so that it seems to have come back.
    void aNoteIsNeverUnitedWithItself_data()
    {
        QTest::addColumn<QString>("name");
        QTest::newRow("a drive that ignores case") << u"Work"_s;
        QTest::newRow("a link in the old place") << u"other"_s;
    }
    void aNoteIsNeverUnitedWithItself()
    {
        QFETCH(QString, name);
        const QString note = name + u"/x.md"_s;
        write(u"work/x.md"_s, u"# x\n本文\n"_s);
        QVERIFY(FileDates::setModified(path(u"work/x.md"_s), FileTime{1'500'000'000'000'000'000}));
        QTRY_VERIFY(m_workspace->library().note(path(u"work/x.md"_s)) && (*m_workspace->library().note(path(u"work/x.md"_s)))->created < FileTime{1'600'000'000'000'000'000});
        SystemCalls::isStick = name == u"Work"_s;
        const auto end = qScopeGuard([] { SystemCalls::isStick = false; });
        m_workspace->files().rename(path(u"work"_s), name);
        m_workspace->files().finish();
        notes().links().finish();
        QVERIFY(SystemCalls::isStick || QFile::link(name, path(u"work"_s)));
        write(note, u"# x\n本文と続き\n"_s);
        for (int look = 0; look < 3; ++look) {
            m_workspace->becameActive();
            QTest::qWait(300);
        }
        QCOMPARE(read(note), u"# x\n本文と続き\n"_s);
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
        const auto end = qScopeGuard([] { SystemCalls::isStick = false; });
        QTRY_COMPARE(active(), u"PLAN/e.md"_s);
        QTRY_COMPARE(m_workspace->list().place(), SidebarItem::folder(path(u"PLAN"_s)));
        QTRY_COMPARE(m_workspace->list().displayed().rows.keys(), QStringList(path(u"PLAN/e.md"_s)));
        m_editor->typeAtEnd(u"まだ"_s);
        notes().saveAll();
        QTRY_COMPARE(read(u"PLAN/e.md"_s), u"# e\nまだ"_s);
        QCOMPARE(m_workspace->library().notes().size(), 6);
    }

    /// A sync program makes a new file then and deletes the old one, and links have followed in it.
    void followsANoteThatAnotherComputerMoved_data()
    {
        QTest::addColumn<QString>("place");
        QTest::addColumn<QString>("typed");
        QTest::newRow("moved") << u"資料/a.md"_s << u""_s;
        QTest::newRow("moved while somebody types") << u"資料/a.md"_s << u"まだ ![](資料/図.png)"_s;
        QTest::newRow("archived") << u"_Archive/a.md"_s << u"まだ"_s;
        QTest::newRow("trashed beside another") << u".trash/a 2.md"_s << u"まだ"_s;
    }
    void followsANoteThatAnotherComputerMoved()
    {
        QFETCH(QString, place);
        QFETCH(QString, typed);
        const QString way = place == u"資料/a.md"_s ? u""_s : u"../資料/"_s;
        const auto text = [](const QString &way) { return u"# a\n![](%1図.png) [d](%1d.md)\n"_s.arg(way); };
        write(u"a.md"_s, text(u"資料/"_s));
        write(u"資料/図.png"_s, u"絵"_s);
        write(u"資料/別/a.md"_s, text(u"../資料/"_s).replace(u"図"_s, u"別"_s)); // as new, but another one
        DocumentSession *const a = open(u"a.md"_s);
        if (!typed.isEmpty())
            m_editor->typeAtEnd(typed);
        write(place, text(way));
        QVERIFY(QFile::remove(path(u"a.md"_s)));
        QTRY_COMPARE(a->file(), path(place));
        QTRY_COMPARE(read(place), text(way) + QString(typed).replace(u"資料/"_s, way));
        QTRY_COMPARE(m_editor->displayedText(), read(place));
        QVERIFY(!a->hasUnsavedProblem());
        QCOMPARE(read(u"a.md"_s), u"(none)"_s);
    }

    void whatOnlyLinksChangeIsNoConflict()
    {
        write(u"b.md"_s, u"# b\n[[a]] [[a]] [c](c.md)\n"_s);
        DocumentSession *const b = open(u"b.md"_s);
        MemoryEditor *const editor = m_editor;
        editor->typeAtEnd(u"まだ [[a]]"_s);
        write(u"b.md"_s, u"# b\n[[新]] [[新]] [c](資料/c.md)\n"_s); // there, they have followed
        b->saveNow();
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
        QTest::newRow("lines") << u"# b\n卵\n"_s << u"# b\n卵\n米を二キロ"_s << u"# b\n牛乳\n卵\n"_s << u"# b\n牛乳\n卵\n米を二キロ\n"_s;
        QTest::newRow("they have seen what was saved here") << u"# b\n卵\n"_s << u"# b\n卵\n米を二キロ"_s << u"# b\n卵\n米\n海苔"_s << u"# b\n卵\n米を二キロ\n海苔"_s;
        QTest::newRow("a new line begins here") << u"# b\n卵\n"_s << u"# b\n卵\n米を\n"_s << u"# b\n卵\n海苔"_s << u"# b\n卵\n海苔\n米を\n"_s;
        QTest::newRow("the same line") << u"# b\n3時\n"_s << u"# b\n4時\n米"_s << u"# b\n5時\n"_s << QString();
        QTest::newRow("a line is gone there") << u"# b\n卵\n海苔\n"_s << u"# b\n卵\n海苔\n米"_s << u"# b\n卵\n"_s << QString();
    }
    void whatTwoPeopleWriteInDifferentPlacesIsNoConflict()
    {
        QFETCH(QString, before);
        QFETCH(QString, here);
        QFETCH(QString, theirs);
        QFETCH(QString, both);
        write(u"b.md"_s, before);
        DocumentSession *const b = open(u"b.md"_s);
        if (before.startsWith(u"# b\n卵\n"_s) && here.contains(u"米を"_s)) {
            m_editor->typeAtEnd(u"米"_s);
            b->saveNow();
            QTRY_COMPARE(read(u"b.md"_s), before + u"米"_s);
        }
        m_editor->setText(here);
        write(u"b.md"_s, theirs);
        m_editor->composition = u"あ"_s;
        b->saveNow();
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
        QVERIFY(notes().saveOrPreserveAll().isEmpty());
        QVERIFY(!b->conflict());
        QCOMPARE(read(u"b（この Mac の変更）.md"_s), u"# b\n本文\n続き"_s);
    }

    void linksBringNoDeletedNoteBackAndStopNoSaving()
    {
        write(u"b.md"_s, u"# b\n[[a]]\n"_s);
        write(u"c.md"_s, u"# c\n[[a]]\n"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"c.md"_s)) && !(*m_workspace->library().note(path(u"c.md"_s)))->linkKeys.isEmpty());
        DocumentSession *const b = open(u"b.md"_s);
        DocumentSession *const c = open(u"c.md"_s);
        LinkRewriter::Turn other; // so that nobody looks before the links follow
        notes().links().whenReady([&other](const LinkRewriter::Turn &turn) { other = turn; });
        QTRY_VERIFY(other.use_count() > 0);
        QTRY_VERIFY(other.use_count() > 0);
        m_workspace->files().rename(path(u"a.md"_s), u"新"_s);
        QVERIFY(QFile::remove(path(u"b.md"_s)));
        write(u"c.md"_s, u"# c\n[[a]]\nほかのコンピュータで"_s);
        other.reset();
        QTRY_VERIFY(QFile::exists(path(u"新.md"_s)));
        QTRY_COMPARE(read(u"c.md"_s), u"# c\n[[新]]\nほかのコンピュータで"_s);
        notes().links().finish();
        QVERIFY(!b->hasUnsavedProblem() && !c->hasUnsavedProblem());
        QTRY_COMPARE(c->text(), read(u"c.md"_s));
        QVERIFY(notes().saveOrPreserveAll().isEmpty());
        QCOMPARE(QDir(path({})).entryList({u"b*"_s, u"c*"_s}, QDir::Files), QStringList{u"c.md"_s});
    }

    /// Sync programs leave out the attribute that tells it.
    void aNoteThatAnotherComputerSavedKeepsItsCreationDate()
    {
        const FileTime old{1'500'000'000'000'000'000}, later{1'600'000'000'000'000'000};
        const auto bring = [this](const QString &name, const QString &text, FileTime date) {
            write(u".new"_s, text);
            QVERIFY(FileDates::setModified(path(u".new"_s), date));
            QCOMPARE(std::rename(QFile::encodeName(path(u".new"_s)).constData(), QFile::encodeName(path(name)).constData()), 0);
        };
        const auto created = [this](const QString &name) {
            const NoteSummary *const note = m_workspace->library().note(path(name));
            return note ? (*note)->created : FileTime();
        };
        bring(u"a.md"_s, u"# a\n[[b]]\n"_s, old);
        QTRY_COMPARE(created(u"a.md"_s), old);
        bring(u"a.md"_s, u"# a\n[[b]]\n続き"_s, later);
        QTRY_COMPARE(m_workspace->library().note(path(u"a.md"_s))->facts().modified, later);
        QCOMPARE(created(u"a.md"_s), old);
        m_workspace->files().rename(path(u"b.md"_s), u"新"_s);
        QTRY_COMPARE(read(u"a.md"_s), u"# a\n[[新]]\n続き"_s);
        QCOMPARE(FileDates::created(path(u"a.md"_s)), old);
        bring(u"a.md"_s, u"# a\n本文"_s, later);
        QTRY_COMPARE(m_workspace->library().note(path(u"a.md"_s))->facts().modified, later);
        open(u"a.md"_s);
        m_editor->typeAtEnd(u"まだ"_s);
        notes().saveAll();
        QTRY_COMPARE(read(u"a.md"_s), u"# a\n本文まだ"_s);
        QCOMPARE(FileDates::created(path(u"a.md"_s)), old); // all computers learn it again
        bring(u"資料/a.md"_s, u"# a\n本文まだ"_s, later);
        QTRY_VERIFY(m_workspace->library().note(path(u"資料/a.md"_s)));
        QVERIFY(QFile::remove(path(u"a.md"_s)));
        QTRY_COMPARE(active(), u"資料/a.md"_s);
        QTRY_COMPARE(created(u"資料/a.md"_s), old);

        bring(u"c.md"_s, u"# c\n[[c]]\n"_s, old);
        QTRY_COMPARE(created(u"c.md"_s), old);
        bring(u"c.md"_s, u"# c\n[[c]]\n続き"_s, later);
        QTRY_COMPARE(m_workspace->library().note(path(u"c.md"_s))->facts().modified, later);
        m_workspace->files().rename(path(u"c.md"_s), u"別"_s, u"別"_s);
        QTRY_COMPARE(read(u"別.md"_s), u"# 別\n[[別]]\n続き"_s);
        QCOMPARE(FileDates::created(path(u"別.md"_s)), old);
    }

    void followsANoteThatAnotherComputerRetitled()
    {
        open(u"a.md"_s);
        m_editor->typeAtEnd(u"海へ行く支度をする"_s);
        QTRY_COMPARE(read(u"a.md"_s), u"# a\n本文\n海へ行く支度をする"_s);
        write(u"a.sync-conflict-20270101-120000-ABCDEFG.md"_s, u"# a\n本文\n海へ行く支度をする"_s);
        write(u"旅行.md"_s, u"# 旅行\n本文\n海へ行く支度をする"_s);
        QVERIFY(QFile::remove(path(u"a.md"_s)));
        QTRY_COMPARE(active(), u"旅行.md"_s);
        QTRY_COMPARE(m_editor->displayedText(), u"# 旅行\n本文\n海へ行く支度をする"_s);

        m_editor->typeAtEnd(u"と山へ"_s); // somebody writes on before that arrives
        write(u"旅.md"_s, u"# 旅\n本文\n海へ行く支度をする"_s);
        QVERIFY(QFile::remove(path(u"旅行.md"_s)));
        notes().active()->saveNow();
        QTRY_COMPARE(read(u"旅.md"_s), u"# 旅\n本文\n海へ行く支度をすると山へ"_s);
        QCOMPARE(active(), u"旅.md"_s);
        QVERIFY(!notes().active()->hasUnsavedProblem());
    }

    /// Another computer writes in a note until it hears that this one has moved it: then the file is back.
    void aNoteIsOneThoughAnotherComputerWroteInItWhileItMoved_data()
    {
        QTest::addColumn<QString>("typed"); // here, since it moved
        QTest::addColumn<QString>("returned");
        QTest::addColumn<QString>("now");
        QTest::addColumn<bool>("isBack");
        const QString moved = u"# 新\n本文 [d](d.md)\n"_s;
        QTest::newRow("written on") << u""_s << u"# n\n本文に続き [d](資料/d.md)\nまだ"_s << u"# 新\n本文に続き [d](d.md)\nまだ"_s << false;
        QTest::newRow("links only") << u"ここで"_s << u"# n\n本文 [d](資料/D.md)\n"_s << moved + u"ここで"_s << false;
        QTest::newRow("written on here and there") << u"ここで"_s << u"# n\n本文 [d](資料/d.md)\nまだ"_s << moved + u"ここで\nまだ"_s << false;
        QTest::newRow("another link there") << u""_s << u"# n\n本文 [d](a.md)\n"_s << u"# 新\n本文 [d](../a.md)\n"_s << false;
        QTest::newRow("brought back there") << u""_s << u"# n\n本文 [d](資料/d.md)\n"_s << moved << true; // it goes here a minute later
        QTest::newRow("an older version") << u"ここで"_s << u"# n\n文 [d](資料/D.md)"_s << moved + u"ここで"_s << false;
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
        m_workspace->files().move({path(u"新.md"_s)}, path(u"資料"_s));
        QTRY_COMPARE(read(u"資料/新.md"_s), u"# 新\n本文 [d](d.md)\n"_s);
        if (!typed.isEmpty())
            m_editor->typeAtEnd(typed);
        notes().saveAll();
        QTRY_VERIFY(read(u"資料/新.md"_s).endsWith(typed) && !notes().active()->isAtWork());
        const auto before = FileDates::modified(path(u"資料/新.md"_s));
        bring(returned, QTest::currentDataTag() == "an older version"_L1 ? FileTime{old.nanoseconds + 2'000'000'000} : FileTime::now());
        if (isBack) {
            QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
            QTest::qWait(600);
        }
        QTRY_COMPARE(read(u"n.md"_s), isBack ? returned : u"(none)"_s);
        QCOMPARE(FileDates::modified(path(u"資料/新.md"_s)) == before, isBack); // no sync program deletes it, whatever it has heard
        QTRY_COMPARE(read(u"資料/新.md"_s), now);
        QTRY_COMPARE(m_editor->displayedText(), now);
        QCOMPARE(active(), u"資料/新.md"_s);
        QCOMPARE(FileDates::created(path(u"資料/新.md"_s)), old);
    }

    void aNoteIsOneAlsoAfterARestart()
    {
        const FileTime old{1'500'000'000'000'000'000};
        write(u"n.md"_s, u"# n\n本文\n"_s);
        QVERIFY(FileDates::setModified(path(u"n.md"_s), old));
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)) && (*m_workspace->library().note(path(u"n.md"_s)))->created == old);
        m_workspace->files().move({path(u"n.md"_s)}, path(u"資料"_s));
        QTRY_VERIFY(m_workspace->library().note(path(u"資料/n.md"_s)));
        m_workspace.reset();
        write(u"n.md"_s, u"# n\n本文\nまだ"_s);
        m_workspace = std::make_unique<Workspace>(m_nobody);
        notes().editorFactory = MemoryEditor::factory(m_editor);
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
        notes().links().follow({{path(u"資料/n.md"_s), {}}}, {});
        QTRY_VERIFY(!remembers());
    }

    void pinsFollowWhatMovedBeforeTheOtherComputerHeardOfIt()
    {
        write(u"n.md"_s, u"# n\n本文\n"_s);
        QVERIFY(FileDates::setModified(path(u"n.md"_s), FileTime{1'500'000'000'000'000'000}));
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
        m_workspace->files().move({path(u"n.md"_s)}, path(u"資料"_s));
        QTRY_VERIFY(m_workspace->library().note(path(u"資料/n.md"_s)));
        PinStore::save({u"n.md"_s, u"b.md"_s}, m_workspace->root());
        QTRY_COMPARE(PinStore::load(m_workspace->root()), (QSet<QString>{u"資料/n.md"_s, u"b.md"_s}));
        QVERIFY(m_workspace->isPinned(path(u"資料/n.md"_s)));
    }

    void notesThatStayTwoAreReadAgainWhenOneHasChanged()
    {
        write(u"n.md"_s, u"# n\n本文\n"_s);
        QVERIFY(FileDates::setModified(path(u"n.md"_s), FileTime{1'500'000'000'000'000'000}));
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
        m_workspace->files().move({path(u"n.md"_s)}, path(u"資料"_s));
        QTRY_VERIFY(m_workspace->library().note(path(u"資料/n.md"_s)));
        write(u"n.md"_s, u"# ほか\n本文に続き\n"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
        QTest::qWait(1500);

        const FileDescriptor events(::inotify_init1(IN_NONBLOCK | IN_CLOEXEC));
        QVERIFY(::inotify_add_watch(*events, QFile::encodeName(path(u"n.md"_s)).constData(), IN_OPEN) >= 0);
        write(u"b.md"_s, u"# b\nほか\n"_s);
        QTest::qWait(600);
        m_workspace->becameActive();
        QTest::qWait(600);
        char event[sizeof(inotify_event) + NAME_MAX + 1];
        QVERIFY2(::read(*events, event, sizeof event) < 0, "it was read");

        open(u"資料/n.md"_s);
        m_editor->composition = u"ほ"_s; // whoever composes a word isn't disturbed
        write(u"n.md"_s, u"# n\n本文に続き\n"_s);
        QTest::qWait(1000);
        QVERIFY(QFile::exists(path(u"n.md"_s)));
        m_editor->composition.clear();
        write(u"b.md"_s, u"# b\n"_s);
        QTRY_VERIFY(!QFile::exists(path(u"n.md"_s)));
        QCOMPARE(read(u"資料/n.md"_s), u"# n\n本文に続き\n"_s);
    }

    /// Sync programs put one beside the other.
    void twoVersionsBecomeOneUnlessSomebodyHasToChoose_data()
    {
        QTest::addColumn<QString>("version");
        QTest::addColumn<QString>("now"); // nothing when both stay
        const QString note = u"# b\n出席 ○\n[[新]] に続き"_s;
        QTest::newRow("older") << u"# b\n出席\n[[新]]"_s << note;
        QTest::newRow("another link") << u"# b\n出席 ○\n[[c]] に続き"_s << QString();
        QTest::newRow("before a move") << u"# b\n出席 ○\n[[a]]"_s << note;
        QTest::newRow("another answer") << u"# b\n出席 ×\n[[新]]"_s << QString();
        QTest::newRow("a picture more") << u"# b\n![](x.png)\n出席 ○\n[[新]]"_s << u"# b\n![](x.png)\n出席 ○\n[[新]] に続き"_s;
        QTest::newRow("more at the end of both") << u"# b\n出席 ○\n海へ行く"_s << u"# b\n出席 ○\n[[新]] に続き\n海へ行く"_s;
        QTest::newRow("letters that stand there apart") << u"# b\n出席 ○\n[[新]] に続き\nにき"_s << u"# b\n出席 ○\n[[新]] に続き\nにき"_s;
        QTest::newRow("another title") << u"# ほか\n出席 ○\n"_s << QString();
        QTest::newRow("long ago") << u"# b\n出席\n[[新]]"_s << QString();
    }
    void twoVersionsBecomeOneUnlessSomebodyHasToChoose()
    {
        QFETCH(QString, version);
        QFETCH(QString, now);
        const QString date = QDate::currentDate().addDays(QTest::currentDataTag() == "long ago"_L1 ? -9 : 0).toString(u"yyyyMMdd"_s);
        const QString second = u"b.sync-conflict-%1-120000-ABCDEFG.md"_s.arg(date), note = u"# b\n出席 ○\n[[新]] に続き"_s;
        m_workspace->files().rename(path(u"a.md"_s), u"新"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"新.md"_s)));
        open(u"b.md"_s);
        write(second, version);
        write(u"b.md"_s, note);
        QTRY_VERIFY(m_workspace->library().note(path(second)) || !QFile::exists(path(second)));
        m_workspace->becameActive(); // it may have come while nobody looked
        if (now.isEmpty())
            QTest::qWait(600);
        QTRY_COMPARE(read(second), now.isEmpty() ? version : u"(none)"_s);
        QCOMPARE(read(u"b.md"_s), now.isEmpty() ? note : now);
        QTRY_COMPARE(m_editor->displayedText(), now.isEmpty() ? note : now);
    }

    /// It is known what that was made from, whichever version the sync program has put aside.
    void whatWasWrittenHereJoinsAnothersVersion_data()
    {
        QTest::addColumn<QString>("here");
        QTest::addColumn<QString>("version");
        QTest::addColumn<QString>("note");
        QTest::addColumn<QString>("now");
        QTest::addColumn<bool>("staysTwo"); // until the other computer has done its part, or somebody chooses
        const auto add = [](const char *name, const QString &here, const QString &version, const QString &note, const QString &now, bool staysTwo = false) {
            QTest::newRow(name) << here << version << note << now << staysTwo;
        };
        const QString on = u"# b\n犬と猫が\n計画\n"_s, less = u"# b\n計画を\n"_s, there = u"# b\n犬と猫\n計画\n朝"_s;
        add("both write on", on, on, there, u"# b\n犬と猫が\n計画\n朝"_s);
        add("another title", u"# 今週\n犬と猫\n計画\n"_s, there, u"# 今週\n犬と猫\n計画\n"_s, u"# 今週\n犬と猫\n計画\n朝"_s);
        add("deleted here", less, less, there, u"# b\n計画を\n朝"_s);
        add("deleted here, and joined there", less, there, u"# b\n計画を\n朝"_s, u"# b\n計画を\n朝"_s);
        add("moved since", less, there, less, u"# b\n計画を\n朝"_s);
        add("deleted there", on, on, u"# b\n犬と猫\n朝"_s, u"# b\n犬と猫が\n朝"_s, true);
        add("another word each", u"# b\n犬と鳥\n計画\n"_s, u"# b\n犬と鳥\n計画\n"_s, u"# b\n犬と魚\n計画\n"_s, u"# b\n犬と魚\n計画\n"_s, true);
    }
    void whatWasWrittenHereJoinsAnothersVersion()
    {
        QFETCH(QString, here);
        QFETCH(QString, version);
        QFETCH(QString, note);
        QFETCH(QString, now);
        QFETCH(bool, staysTwo);
        const auto patience = std::exchange(LateVersions::patience, std::chrono::hours(1)); // nobody guesses
        const auto end = qScopeGuard([patience] { LateVersions::patience = patience; });
        write(u"b.md"_s, u"# b\n犬と猫\n計画\n"_s);
        open(u"b.md"_s);
        notes().active()->setFollowsTitle(false);
        for (const QString &text : {here.chopped(1), here}) {
            notes().active()->resume(text);
            notes().active()->saveNow();
            QTRY_COMPARE(read(u"b.md"_s), text);
        }
        const QString folder = QTest::currentDataTag() == "moved since"_L1 ? u"資料/"_s : QString(), place = folder + u"b.md"_s;
        if (!folder.isEmpty())
            m_workspace->files().move({path(u"b.md"_s)}, path(folder).chopped(1));
        QTRY_COMPARE(active(), place);
        const QString second = folder + u"b.sync-conflict-%1-120000-ABCDEFG.md"_s.arg(QDate::currentDate().toString(u"yyyyMMdd"_s));
        write(second, version);
        write(place, note);
        QTRY_VERIFY(m_workspace->library().note(path(second)) || !QFile::exists(path(second)));
        m_workspace->becameActive();
        QTRY_COMPARE(read(place), now);
        QTRY_COMPARE(m_editor->displayedText(), now);
        if (staysTwo)
            QTest::qWait(600);
        QTRY_COMPARE(read(second), staysTwo ? version : u"(none)"_s);
    }

    /// The other computer had not even heard of what was written last before the move.
    void aNoteIsOneThoughItsLastWordsMovedWithIt()
    {
        for (const bool isTemplate : {false, true}) {
            const QString name = isTemplate ? u"m"_s : u"n"_s, old = u"# %1\n本文\n"_s.arg(name), returned = old + u"まだ"_s;
            if (isTemplate) { // then it may be a new note
                write(u"_Templates/t.md"_s, u"# t\n本文\n"_s);
                QTRY_COMPARE(m_workspace->library().templates().size(), 1);
            }
            write(name + u".md"_s, old);
            QVERIFY(FileDates::setModified(path(name + u".md"_s), FileTime{1'500'000'000'000'000'000}));
            QTRY_VERIFY(m_workspace->library().note(path(name + u".md"_s)) && (*m_workspace->library().note(path(name + u".md"_s)))->created.nanoseconds < FileTime::now().nanoseconds - 60'000'000'000);
            open(name + u".md"_s);
            m_editor->typeAtEnd(u"ここで"_s);
            notes().saveAll();
            QTRY_COMPARE(read(name + u".md"_s), old + u"ここで"_s);
            m_workspace->files().rename(path(name + u".md"_s), name + u"新"_s, name + u"新"_s);
            const QString moved = u"# %1新\n本文\nここで"_s.arg(name);
            QTRY_COMPARE(read(name + u"新.md"_s), moved);
            write(name + u".md"_s, returned);
            if (isTemplate)
                QTest::qWait(1000);
            QTRY_COMPARE(read(name + u".md"_s), isTemplate ? returned : u"(none)"_s);
            QCOMPARE(read(name + u"新.md"_s), isTemplate ? moved : moved + u"\nまだ"_s);
        }
    }

    /// Only what comes from elsewhere has come back.
    void anotherNoteInThePlaceOfOneThatMovedStays()
    {
        const QString text = u"# n\n計画の本文\n"_s;
        const QString others = text + u"と続き\nほかで"_s;
        for (const QString &name : {u"n.md"_s, u"資料/n.md"_s, u"資料/内/n.md"_s, u"資料/外/n.md"_s}) {
            write(name, name.startsWith(u"資料/外") ? others : name.startsWith(u"資料") ? text + u"と続き\n"_s : text);
            const FileTime old{1'500'000'000'000'000'000};
            QVERIFY(FileDates::setModified(path(name), old));
            QTRY_VERIFY(m_workspace->library().note(path(name)) && (*m_workspace->library().note(path(name)))->created == old);
        }
        m_workspace->files().archive({path(u"n.md"_s)});
        QTRY_COMPARE(read(u"_Archive/n.md"_s), text);
        m_workspace->files().move({path(u"資料/n.md"_s)}, path({}).chopped(1));
        QTRY_VERIFY(QFile::exists(path(u"n.md"_s)));
        QTest::qWait(2000);
        QCOMPARE(read(u"n.md"_s), text + u"と続き\n"_s);
        QCOMPARE(read(u"_Archive/n.md"_s), text);

        m_workspace->files().move({path(u"n.md"_s)}, path(u"資料"_s));
        QTRY_VERIFY(m_workspace->library().note(path(u"資料/n.md"_s)) && !m_workspace->library().note(path(u"n.md"_s)));
        QVERIFY(QFile::rename(path(u"資料/外/n.md"_s), path(u"n.md"_s))); // by another program
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
        QTest::qWait(1000);
        QCOMPARE(read(u"n.md"_s), others);

        m_workspace->files().archive({path(u"資料/内/n.md"_s)});
        QTRY_VERIFY(!m_workspace->library().note(path(u"資料/内/n.md"_s)) && !QFile::exists(path(u"資料/内/n.md"_s))); // until then, a new one gets another name
        notes().create(path(u"資料/内/n.md"_s), text + u"と続き\nまた"_s); // by hand, from the old one
        m_editor->typeAtEnd(u"書く"_s);
        notes().saveAll();
        QTRY_VERIFY(read(u"資料/内/n.md"_s).endsWith(u"また書く"_s));
        QTest::qWait(2000);
        QVERIFY(QFile::exists(path(u"資料/内/n.md"_s)));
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
        QTRY_VERIFY(!c->isAtWork());
        write(u"b.md"_s, u"# b\n[[a]] [a](a.md) [a](新.md)\nあちらで"_s);
        write(u"c.md"_s, u"# c\n[[a]]\nあちらで"_s);
        QTRY_COMPARE(read(u"b.md"_s), u"# b\n[[新]] [a](資料/新.md) [a](資料/新.md)\nあちらで"_s);
        QTRY_COMPARE(read(u"c.md"_s), u"# c\n[[新]]\nあちらで"_s);
        m_editor->typeAtEnd(u" [[a]]"_s); // somebody here wants a new note
        c->saveNow();
        QTRY_COMPARE(read(u"c.md"_s), u"# c\n[[新]]\nあちらで [[a]]"_s);
        QTest::qWait(600);
        QCOMPARE(c->text(), u"# c\n[[新]]\nあちらで [[a]]"_s);

        // Brought back there, a note is made in its old place before it goes from the new one.
        write(u"a.md"_s, read(u"資料/新.md"_s));
        QTRY_VERIFY(m_workspace->library().note(path(u"a.md"_s)));
        QVERIFY(QFile::remove(path(u"資料/新.md"_s)));
        QTest::qWait(600);
        QVERIFY(QFile::exists(path(u"a.md"_s)));
    }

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

        m_editor->typeAtEnd(u"まだ"_s);
        QVERIFY(QDir().mkdir(path(u".trash"_s)) && QFile::rename(path(u"新"_s), path(u".trash/新"_s)));
        m_workspace->left({{path(u"新"_s), path(u".trash/新"_s)}});
        QVERIFY(notes().all().isEmpty() && !notes().active() && !notes().canGoForward());
        QVERIFY(m_workspace->list().selectedNote().isEmpty() && m_workspace->pins().all().isEmpty());
        QCOMPARE(m_workspace->list().place(), SidebarItem{});
        QCOMPARE(read(u".trash/新/内/e.md"_s), u"# e\nまだ"_s);
        QCOMPARE(read(u"b.md"_s), u"[d](新/d.md) [e](新/内/e.md)"_s);
    }

    void theListStaysWhereSomebodyWorksWhenItsFolderComesBack()
    {
        NoteList &list = m_workspace->list();
        list.setPlace(SidebarItem::folder(path(u"資料"_s)));
        QVERIFY(QDir().rename(path(u"資料"_s), path(u".資料"_s)));
        QTRY_COMPARE(list.place(), SidebarItem{});
        m_workspace->newNote();
        QVERIFY(QDir().rename(path(u".資料"_s), path(u"資料"_s)));
        QTRY_COMPARE(m_workspace->library().folders().size(), 1);
        QTest::qWait(100);
        QCOMPARE(list.place(), SidebarItem{});
    }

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
        emit a->liveChanged();
        a->finishWork();
        write(u"x.md"_s, u"# x\n"_s);
        m_workspace->library().reread({path(u"x.md"_s)});
        QTRY_VERIFY(m_workspace->library().note(path(u"x.md"_s)));
        QCOMPARE(title(), u"ろ"_s);

        a->saveNow();
        a->finishWork();
        emit a->liveChanged(); // late
        for (int i = 0; i < 10; ++i) {
            write(u"n%1.md"_s.arg(i), u"# n%1\n"_s.arg(i));
            open(u"n%1.md"_s.arg(i));
        }
        QTRY_VERIFY(!notes().all().contains(a));
        QTRY_VERIFY(m_workspace->library().note(path(u"ろ.md"_s)));
        write(u"ろ.md"_s, u"# は\n"_s);
        QTRY_COMPARE((*m_workspace->library().note(path(u"ろ.md"_s)))->title, u"は"_s);
    }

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
        m_workspace->beforeLeaving = [this, &left](const QString &) {
            left = read(u"題.md"_s) + read(u"z.md"_s);
            return nullptr;
        };
        m_workspace->show(m_folder->path(), {}, [](bool) {});
        QTRY_COMPARE(left, u"# 題\n[[題]]\n"_s);
        QCOMPARE(m_workspace->root(), m_folder->path());
    }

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

    void textThatIsNowhereElseStaysOpen()
    {
        DocumentSession *const d = open(u"資料/d.md"_s);
        m_editor->typeAtEnd(u"続き"_s);
        const QString text = d->text();
        QVERIFY(QDir(path(u"資料"_s)).removeRecursively());
        const auto clearWay = qScopeGuard([] { QFile::remove(AppFolders::state()); });
        const auto blockWay = [] { return QDir(AppFolders::state()).removeRecursively() && QFile(AppFolders::state()).open(QIODevice::WriteOnly); };
        QTRY_VERIFY(blockWay()); // for rescue copies; the program may just be writing others there
        QCOMPARE(notes().close(path(u"資料"_s)).value_or(FileError()).code, ENOTDIR); // there is room on the disk
        QCOMPARE(notes().saveOrPreserveAll(), QStringList(d->file())); // people are asked before it is lost
        QFile::remove(AppFolders::state()); // a rescue copy is for the next start, and nobody who opens the note again sees it
        for (int i = 0; i < 12; ++i) {
            write(u"n%1.md"_s.arg(i), u"# n%1\n"_s.arg(i));
            open(u"n%1.md"_s.arg(i));
        }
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
        notes().rescueAll();
        QCOMPARE(read(u"a.md"_s), u"# a\n本文\n続き"_s);
        QCOMPARE(read(u"b.md"_s), u"# b\n本文\n続き"_s);
    }

    void theNextStartSaysWhatIsLeft()
    {
        struct Told : NoQuestions {
            using NoQuestions::ask;
            void ask(const Question &question, std::function<void(int)>) override { details.append(question.detail); }
            QStringList details;
        } told;
        QDir(AppFolders::state()).removeRecursively(); // other tests leave something, too
        RescueCopy cared;
        QCOMPARE(cared.keep(path(u"c.md"_s), "# c\n"), 0);
        for (const auto &[name, text] : {std::pair(u"a.md"_s, "# a\n続き"), {u"b.md"_s, "# b\n本文\n"}, {u"gone/d.md"_s, "# d\n"}})
            QCOMPARE(RescueCopy().keep(path(name), text), 0); // nobody takes care of it any more
        QCOMPARE(RescueCopy().keep(path(u"new.md"_s), "# 新しい\n", {QString()}), 0); // its file couldn't be made
        // Where nobody else has changed the file, the text belongs into it, whether it is open by now or not.
        QCOMPARE(RescueCopy().keep(path(u"資料/d.md"_s), "# d\n本文\n続き", {u"別"_s, u"# d\n本文\n"_s}), 0);
        write(u"open.md"_s, u"# open\n"_s);
        write(u"edited.md"_s, u"# edited\n"_s);
        for (const QString &name : {u"open"_s, u"edited"_s})
            QCOMPARE(RescueCopy().keep(path(name + u".md"_s), u"# %1\n続き"_s.arg(name).toUtf8(), {u"# %1\n"_s.arg(name)}), 0);
        // A power cut came while it was written over.
        const QByteArray old(2000, 'a'), whole(3000, 'b');
        QCOMPARE(RescueCopy().keep(path(u"torn.md"_s), whole, {}, {}, old), 0);
        write(u"torn.md"_s, QString::fromUtf8(old.first(512) + whole.first(512) + old.sliced(1024)));
        DocumentSession *const resumed = open(u"open.md"_s);
        open(u"edited.md"_s);
        m_editor->typeAtEnd(u"新"_s);
        RescuedTexts texts(told);
        texts.bringBack(*m_workspace);
        QTRY_COMPARE(told.details.size(), 1);
        QCOMPARE(read(u"a（この Mac の変更）.md"_s), u"# a\n続き"_s);
        QCOMPARE(read(u"新しい.md"_s), u"# 新しい\n"_s);
        QCOMPARE(read(u"資料/d.md"_s), u"# d\n本文\n続き"_s);
        QCOMPARE(read(u"torn.md"_s), QString::fromUtf8(whole));
        QTRY_COMPARE(read(u"open.md"_s), u"# open\n続き"_s);
        QCOMPARE(resumed->text(), u"# open\n続き"_s);
        QCOMPARE(read(u"edited（この Mac の変更）.md"_s), u"# edited\n続き"_s);
        QTRY_COMPARE(read(u"edited.md"_s), u"# edited\n新"_s);
        const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
        QVERIFY(QFile::remove(documents + u"/d（この Mac の変更）.md"_s)); // its folder isn't made again
        QVERIFY(!told.details.first().contains(u"「b」"_s)); // it was saved after all
        QVERIFY(!told.details.first().contains(u"「c」"_s) && !told.details.first().contains(u"「new」"_s));
        QCOMPARE(RescueCopy::left().size(), 0);
        RescueCopy::letGo();
        QCOMPARE(RescueCopy::left().size(), 1);
        cared.remove();

        // Where no place takes a text, it stays for the next start.
        const QByteArray home = qgetenv("HOME");
        QCOMPARE(RescueCopy().keep(path(u"gone/e.md"_s), "# e\n"), 0);
        qputenv("HOME", "/dev/null");
        QTest::ignoreMessage(QtWarningMsg, QRegularExpression(u"書けていない内容を残せませんでした: /dev/null/"_s));
        texts.bringBack(*m_workspace);
        QTest::qWait(100);
        qputenv("HOME", home);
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
        SystemCalls::failing = SystemCalls::Renames;
        m_editor->typeAtEnd(u"続き"_s);
        m_workspace->files().trash(path(u"a.md"_s));
        QTRY_VERIFY(!notes().active());
        QTest::qWait(300);
        SystemCalls::failing = SystemCalls::Nothing;
        QTRY_COMPARE_WITH_TIMEOUT(read(u".trash/a.md"_s), u"# a\n本文\n続き"_s, 15'000);
        m_workspace->files().finish();
        QCOMPARE(QDir(path({})).entryList({u"a*"_s}), QStringList());
        QCOMPARE(RescueCopy::left().size(), 0);
    }

    void aNoteThatCantBeThrownAwayKeepsItsWords()
    {
        QDir(AppFolders::state()).removeRecursively();
        RescuedTexts texts(m_nobody);
        connect(&m_workspace->files(), &FileOperations::stayed, &texts, [&] { texts.bringBack(*m_workspace); });
        QSignalSpy stayed(&m_workspace->files(), &FileOperations::stayed);
        open(u"a.md"_s);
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
        QCOMPARE(RescueCopy().keep(path(u"a.md"_s), "# a\n続き", {u"# a\n本文\n"_s}), 0);
        DocumentSession *const a = open(u"a.md"_s);
        SystemCalls::failing = SystemCalls::Renames;
        RescuedTexts texts(m_nobody);
        texts.bringBack(*m_workspace);
        QTRY_VERIFY(a->saveFailed());
        SystemCalls::failing = SystemCalls::Nothing;
        m_editor->typeAtEnd(u"。"_s);
        QTRY_COMPARE(read(u"a.md"_s), u"# a\n続き。"_s);
        QTRY_VERIFY(!a->isDirty());
        a->finishWork();
        QCOMPARE(RescueCopy::left().size(), 0); // the next start would bring it into a second file
    }

    void wordsOfLastTimeStayApartFromANewNoteOfTheSameName()
    {
        QDir(AppFolders::state()).removeRecursively();
        QCOMPARE(RescueCopy().keep(path(u"neu.md"_s), "# 前\n前の文", {QString(), u"# "_s}), 0);
        SystemCalls::failing = SystemCalls::Renames;
        const DocumentSession &note = notes().create(path(u"neu.md"_s), u"# "_s);
        RescuedTexts texts(m_nobody);
        texts.bringBack(*m_workspace);
        QTest::qWait(200);
        QVERIFY(note.isNew());
        SystemCalls::failing = SystemCalls::Nothing;
        m_editor->typeAtEnd(u"次"_s);
        QTRY_COMPARE(read(u"前.md"_s), u"# 前\n前の文"_s);
        QTRY_COMPARE(read(u"neu.md"_s), u"# 次"_s);
    }

    void wordsOfLastTimeWaitForTheDisk()
    {
        QDir(AppFolders::state()).removeRecursively();
        QCOMPARE(RescueCopy().keep(path(u"away/a.md"_s), "# a\n続き", {u"# a\n"_s}), 0);
        AppSettings::workspaceFolder.set(path(u"away"_s));
        Workspace next(m_nobody);
        next.openNotes().editorFactory = notes().editorFactory;
        next.restore();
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
        write(u"stick 2/旅/b.md"_s, u"# b\n"_s);
        QVERIFY(next.openFolder(path(u"stick 2"_s)));
        texts.bringBack(next);
        QTRY_COMPARE(read(u"stick 2/旅/b.md"_s), u"# b\n続き"_s);

        // A new note of the other folder, which was left before the disk had made it.
        QCOMPARE(RescueCopy().keep(path(u"away/無題.md"_s), "# c\n続き", {QString()}), 0);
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
        SystemCalls::failing = SystemCalls::Everything;
        next.restore();
        SystemCalls::failing = SystemCalls::Nothing;
        QTRY_COMPARE(next.openNotes().activeTitle(), u"名"_s); // a folder whose drive fails for a moment isn't missing

        // Its file could never be made, but its folder got another name.
        const QString file = path(u"旧/未作成.md"_s);
        const auto record = MoveRecord::begin(m_workspace->root());
        record->add({path(u"旧"_s), path(u"資料"_s)});
        record->keep();
        QCOMPARE(RescueCopy().keep(file, "# 新\n", {QString()}), 0);
        AppSettings::lastNote.set(file);
        Workspace third(m_nobody);
        third.openNotes().editorFactory = notes().editorFactory;
        third.restore();
        RescuedTexts texts(m_nobody);
        texts.bringBack(third);
        QTRY_COMPARE(third.openNotes().activeTitle(), u"新"_s);
        QCOMPARE(third.openNotes().active()->file(), path(u"資料/新.md"_s));
    }

    void aNewNoteWaitsForNoDriveAtTheStart()
    {
        Workspace next(m_nobody);
        next.openNotes().editorFactory = notes().editorFactory;
        Settings::shared().flush(); // only the notes' drive fails
        SystemCalls::failing = SystemCalls::Everything;
        next.restore();
        QVERIFY(next.isRestoring());
        next.newNote();
        QCOMPARE(next.root(), m_workspace->root());
        m_editor->typeAtEnd(u"買い物\n牛乳"_s);
        SystemCalls::failing = SystemCalls::Nothing;
        QTRY_COMPARE(read(u"買い物.md"_s), u"# 買い物\n牛乳"_s);
        QTRY_VERIFY(next.library().note(path(u"a.md"_s)));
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
        library.moved({{file, titled}});
        library.noteIsComing(file, u"# 二"_s);
        QTest::qWait(200);
        SystemCalls::failing = SystemCalls::Nothing;
        write(u"a.md"_s, u"# 三"_s);
        library.reread({path(u"a.md"_s)}); // with it come all
        const auto title = [&library](const QString &note) { return library.note(note) ? (*library.note(note))->title : QString(); };
        QTRY_COMPARE(title(path(u"a.md"_s)), u"三"_s);
        QCOMPARE(title(file), u"二"_s);
        QCOMPARE(title(titled), u"一"_s);
        QCOMPARE(library.contents().positions.size(), library.notes().size());

        QDir(AppFolders::state()).removeRecursively();
        write(u"一.md"_s, u"# 一"_s);
        const auto record = MoveRecord::begin(m_workspace->root()); // its links have yet to follow
        record->add({file, titled});
        QCOMPARE(RescueCopy().keep(file, "# 二\nWort", {QString()}), 0);
        RescuedTexts texts(m_nobody);
        texts.bringBack(*m_workspace);
        QTRY_COMPARE(read(u"二.md"_s), u"# 二\nWort"_s);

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
        m_workspace.reset();
        SystemCalls::failing = SystemCalls::Nothing;
        QCOMPARE(RescueCopy::left().size(), 0);
    }
};

QTEST_GUILESS_MAIN(OpenNotesTest)
#include "OpenNotesTest.moc"
