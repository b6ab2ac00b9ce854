#include "base/AppFolders.h"
#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/Settings.h"
#include "core/session/DocumentSession.h"
#include "core/session/Standstill.h"
#include "tests/base/SystemCalls.h"
#include "tests/core/session/MemoryEditor.h"

#include <QDir>
#include <QElapsedTimer>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <QThread>

#include <csignal>
#include <sys/resource.h>

using namespace Qt::StringLiterals;

using Conflict = DocumentSession::Conflict;

namespace {

/// A folder with one note that is open.
struct OpenNote {
    explicit OpenNote(const QString &text, const QString &name = u"Plan.md"_s, bool showsTitle = true) : path(folder.path() + u'/' + name)
    {
        write(text);
        session = *DocumentSession::open(path, showsTitle, MemoryEditor::factory(editor));
    }

    void write(const QString &text) const { write(path, text.toUtf8()); }
    static void write(const QString &path, const QByteArray &bytes)
    {
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(bytes);
        file.close();
        // Each write from outside has a date of its own, also within one tick of the clock.
        static qint64 tick = 1'700'000'000'000'000'000;
        FileDates::setModified(path, {tick += 1'000'000'000});
    }
    QString onDisk(const QString &name = {}) const
    {
        QFile file(name.isEmpty() ? path : folder.path() + u'/' + name);
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : u"(none)"_s;
    }
    /// What is kept among the program's own data for this note.
    QString rescued() const
    {
        const QString folder = AppFolders::state();
        for (const QString &name : QDir(folder).entryList(QDir::Files)) {
            QFile file(folder + u'/' + name);
            const QString kept = file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
            if (kept.startsWith(path))
                return kept.sliced(kept.indexOf(u'\n') + 1);
        }
        return u"(none)"_s;
    }
    void save() const
    {
        session->saveNow();
        session->finishWork();
    }
    void look() const
    {
        session->reloadIfChangedOnDisk();
        session->finishWork();
    }
    void overwrite() const
    {
        session->overwrite(session->theirs());
        session->finishWork();
    }

    QTemporaryDir folder;
    QString path;
    MemoryEditor *editor = nullptr;
    std::unique_ptr<DocumentSession> session;
};

} // namespace

class DocumentSessionTest : public QObject {
    Q_OBJECT

private slots:
    void showsATitleLineOnlyForNotes()
    {
        OpenNote note(u"Hello"_s);
        QCOMPARE(note.session->text(), u"# Plan\n\nHello"_s);
        QVERIFY(!note.session->isDirty());
        note.save();
        QCOMPARE(note.onDisk(), u"Hello"_s); // looking at a note doesn't change it
        note.editor->typeAtEnd(u"!"_s);
        note.save();
        QCOMPARE(note.onDisk(), u"# Plan\n\nHello!"_s);

        QCOMPARE(OpenNote(u"Hello"_s, u"Plan.txt"_s).session->text(), u"Hello"_s);
        QCOMPARE(OpenNote(u"Hello"_s, u"Plan.md"_s, false).session->text(), u"Hello"_s);
        MemoryEditor *editor = nullptr;
        QVERIFY(!DocumentSession::open(u"/nowhere/a.md"_s, true, MemoryEditor::factory(editor)));
    }

    void aDriveThatIsGoneHoldsNobodyUpForEver()
    {
        const OpenNote note(u"Hello"_s);
        const auto isSilent = std::make_shared<std::atomic<bool>>(true);
        SystemCalls::before = [isSilent] { isSilent->wait(true); };
        const auto patience = std::exchange(DocumentSession::patience, std::chrono::milliseconds(50));
        MemoryEditor *editor = nullptr;
        const auto opened = DocumentSession::open(note.session->file(), true, MemoryEditor::factory(editor));
        DocumentSession::patience = patience;
        *isSilent = false;
        isSilent->notify_all();
        QVERIFY(!opened);
        QCOMPARE(opened.error().code, ETIMEDOUT);
        QVERIFY(DocumentSession::open(note.session->file(), true, MemoryEditor::factory(editor)));
    }

    void savesByItselfWhileTypingGoesOn()
    {
        OpenNote note(u"# Plan\n"_s);
        QSignalSpy saved(note.session.get(), &DocumentSession::saved);
        QSignalSpy live(note.session.get(), &DocumentSession::liveChanged);
        bool wasDirty = false;
        connect(note.session.get(), &DocumentSession::liveChanged, this, [&] { wasDirty = note.session->isDirty(); });
        for (int i = 0; i < 5; ++i)
            note.editor->typeAtEnd(u"a"_s);
        QTRY_COMPARE(live.count(), 1);
        QVERIFY(wasDirty);
        QTRY_COMPARE(saved.count(), 1);
        QCOMPARE(note.onDisk(), u"# Plan\naaaaa"_s);
        QVERIFY(!note.session->isDirty());

        // What is typed while a save is under way is not taken for saved.
        note.editor->typeAtEnd(u"b"_s);
        note.session->saveNow();
        note.editor->typeAtEnd(u"c"_s);
        note.session->finishWork();
        QVERIFY(note.session->isDirty());
        note.save();
        QCOMPARE(note.onDisk(), u"# Plan\naaaaabc"_s);

        // Whoever waits for a save may close the note.
        OpenNote other(u"# Plan\n"_s);
        other.editor->typeAtEnd(u"a"_s);
        other.session->saveNow();
        other.session->afterWork([&] { other.session.reset(); });
        other.session->afterWork([&] { QFAIL("the note is closed"); });
        QTRY_VERIFY(!other.session);
        QCOMPARE(other.onDisk(), u"# Plan\na"_s);

        // Who comes after one that saves again waits for that save too.
        bool isSavingThen = true;
        note.editor->typeAtEnd(u"d"_s);
        note.session->saveNow();
        note.session->afterWork([&] {
            note.editor->typeAtEnd(u"e"_s);
            note.session->saveNow();
        });
        note.session->afterWork([&] { isSavingThen = note.session->isAtWork(); });
        note.session->finishWork();
        QVERIFY(!isSavingThen);
        QCOMPARE(note.onDisk(), u"# Plan\naaaaabcde"_s);

        note.editor->pendingCell = u"|cell|"_s;
        note.save();
        QVERIFY(note.onDisk().endsWith(u"|cell|"_s));
        note.editor->typeAtEnd(u"gone"_s);
        note.session->cancelPendingSave();
        note.save();
        QVERIFY(!note.onDisk().contains(u"gone"_s));
    }

    void takesChangesFromOutsideUnlessSomethingIsUnsaved()
    {
        OpenNote note(u"# Plan\nold"_s);
        note.write(u"# Plan\nnew"_s);
        note.look();
        QCOMPARE(note.session->text(), u"# Plan\nnew"_s);

        // Neither its date nor its size tells that it is another text.
        const auto date = FileDates::modified(note.path);
        note.write(u"# Plan\nNEW"_s);
        FileDates::setModified(note.path, *date);
        note.look();
        QCOMPARE(note.session->text(), u"# Plan\nNEW"_s);

        // A text that can't be read now stays news: its date isn't taken for known.
        OpenNote::write(note.path, QByteArray("\xFF\xFF\xFF\xFF\x80\xFF"));
        note.look();
        note.editor->typeAtEnd(u"er"_s);
        note.save();
        QCOMPARE(note.session->conflict(), Conflict::ChangedElsewhere);
        QCOMPARE(QFileInfo(note.path).size(), 6);

        note.write(u"# Plan\ntheirs"_s);
        note.look();
        note.save();
        QCOMPARE(note.session->text(), u"# Plan\nNEWer"_s);
        QCOMPARE(note.onDisk(), u"# Plan\ntheirs"_s);
        QCOMPARE(note.rescued(), u"# Plan\nNEWer"_s);
        note.editor->typeAtEnd(u"!"_s);
        note.save();
        QCOMPARE(note.rescued(), u"# Plan\nNEWer!"_s);

        QString told;
        note.session->requests().tell = [&told](const QString &message) { told = message; };
        QVERIFY(QFile::rename(note.path, note.path + u'~') && QDir().mkdir(note.path));
        note.session->resolveConflictUsingDisk();
        note.session->finishWork();
        QCOMPARE(told, u"読み直せませんでした：ファイルではなくフォルダです。"_s);
        QVERIFY(QDir().rmdir(note.path) && QFile::rename(note.path + u'~', note.path));

        // What the user gives up he can still have back.
        note.session->resolveConflictUsingDisk();
        note.session->finishWork();
        QCOMPARE(note.session->text(), u"# Plan\ntheirs"_s);
        QVERIFY(!note.session->conflict() && !note.session->isDirty());
        QCOMPARE(note.rescued(), u"(none)"_s);
        QCOMPARE(note.editor->undone, u"NEWer!"_s);

        // Nor does it have to be asked for once all that was written here is taken back.
        note.editor->typeAtEnd(u"?"_s);
        note.write(u"# Plan\nlater"_s);
        note.save();
        QCOMPARE(note.session->conflict(), Conflict::ChangedElsewhere);
        note.editor->setText(u"# Plan\ntheirs"_s);
        note.save();
        QTRY_COMPARE(note.session->text(), u"# Plan\nlater"_s);
        QVERIFY(!note.session->conflict());
    }

    /// A note like that would be opened with a title line, but nobody has opened it anew.
    void whatWasSavedHereIsNoNews()
    {
        OpenNote note(u"# Plan\ntext"_s);
        note.editor->setText(u"text"_s);
        note.save();
        note.look();
        QCOMPARE(note.session->text(), u"text"_s);
        note.editor->typeAtEnd(u"!"_s);
        note.save();
        QCOMPARE(note.onDisk(), u"text!"_s);
    }

    void findsNoConflictWhereThereIsNone()
    {
        OpenNote note(u"Hello"_s);
        note.write(u"Hello"_s); // touched
        note.editor->typeAtEnd(u"!"_s);
        note.save();
        QCOMPARE(note.onDisk(), u"# Plan\n\nHello!"_s);

        // Another computer added the title line that is shown here anyway.
        OpenNote untitled(u"Hello"_s);
        untitled.editor->typeAtEnd(u"!"_s);
        untitled.write(u"# Plan\n\nHello"_s);
        untitled.save();
        QCOMPARE(untitled.onDisk(), u"# Plan\n\nHello!"_s);

        note.editor->typeAtEnd(u"?"_s);
        note.write(note.session->text()); // the same edit came from another computer
        note.save();
        QVERIFY(!note.session->conflict() && !note.session->isDirty());

        // The program changed a link in the file and in the unsaved text alike.
        note.write(u"# Plan\n![](a.png)"_s);
        note.look();
        note.editor->typeAtEnd(u"\nmore"_s);
        note.write(u"# Plan\n![](b.png)"_s);
        note.session->changeUnsaved([](const QString &text) { return QString(text).replace(u"a.png"_s, u"b.png"_s); });
        note.save();
        QCOMPARE(note.onDisk(), u"# Plan\n![](b.png)\nmore"_s);

        const QString rewritten = u"# Plan\n![](a.png)\nmore"_s;
        note.editor->typeAtEnd(u"!"_s);
        note.write(rewritten);
        note.session->takeRewritten(rewritten, *FileDates::modified(note.path), [](const QString &text) { return QString(text).replace(u"b.png"_s, u"a.png"_s); });
        note.save();
        QCOMPARE(note.onDisk(), rewritten + u'!');
        note.editor->setText(u"# Plan\n![](b.png)\nmore"_s);
        note.save();

        note.editor->composition = u"か"_s;
        note.write(u"# Plan\n![](c.png)\nmore"_s);
        note.session->changeUnsaved([](const QString &text) { return QString(text).replace(u"b.png"_s, u"c.png"_s); });
        QCOMPARE(note.editor->displayedText(), u"# Plan\n![](b.png)\nmoreか"_s);
        note.editor->composition.clear();
        note.editor->typeAtEnd(u"可"_s);
        QTRY_COMPARE(note.onDisk(), u"# Plan\n![](c.png)\nmore可"_s);
    }

    void overwritesWhenTheUserSaysSo()
    {
        OpenNote note(u"# Plan\n"_s, u"folder/Plan.md"_s);
        note.editor->typeAtEnd(u"mine"_s);
        QDir(note.folder.path() + u"/folder"_s).removeRecursively();
        note.save();
        QCOMPARE(note.session->conflict(), Conflict::Missing);
        QVERIFY(!QFileInfo::exists(note.path));
        note.overwrite(); // the folder comes back with the note
        QCOMPARE(note.onDisk(), u"# Plan\nmine"_s);
        QVERIFY(!note.session->conflict());

        // Who decides while a save is still under way is heard, too.
        note.editor->typeAtEnd(u","_s);
        QDir(note.folder.path() + u"/folder"_s).removeRecursively();
        const auto decide = connect(note.session.get(), &DocumentSession::conflictChanged, this, [&note] {
            if (note.session->conflict()) {
                note.session->saveNow();
                note.session->overwrite({});
            }
        });
        note.save();
        disconnect(decide);
        QCOMPARE(note.onDisk(), u"# Plan\nmine,"_s);

        // A drive that was away for a while needs nobody's decision.
        const QString away = note.folder.path() + u"/away"_s;
        QVERIFY(QFile::rename(note.path, away));
        note.editor->typeAtEnd(u"!"_s);
        note.save();
        QCOMPARE(note.session->conflict(), Conflict::Missing);
        QVERIFY(QFile::rename(away, note.path));
        note.look();
        QVERIFY(!note.session->conflict());
        QCOMPARE(note.onDisk(), u"# Plan\nmine,!"_s);

        // Nobody has agreed to lose what they write while the question stands.
        note.write(u"theirs"_s);
        note.editor->typeAtEnd(u"?"_s);
        note.save();
        const auto asked = note.session->theirs();
        QCOMPARE(asked, "theirs");
        note.write(u"theirs, later"_s);
        note.look();
        note.session->overwrite(asked);
        note.session->finishWork();
        QCOMPARE(note.onDisk(), u"theirs, later"_s);
        QCOMPARE(note.session->conflict(), Conflict::ChangedElsewhere);
        note.overwrite();
        QCOMPARE(note.onDisk(), u"# Plan\nmine,!?"_s);
        QVERIFY(!note.session->conflict());
    }

    void writesTheFileAsItWasWritten()
    {
        OpenNote note(u"\uFEFF# Plan\r\na\r\n"_s);
        note.editor->typeAtEnd(u"b"_s);
        note.save();
        QCOMPARE(FileContents::read(note.path), "\xEF\xBB\xBF# Plan\r\na\r\nb");

        // Several programs wrote it, each with its own line ends.
        note.write(u"\uFEFF# Plan\r\na\nb\r\r\nc\r\nd\n"_s);
        note.look();
        note.editor->setText(u"# Plan\na\nb\n!\n?\nc\nd\n"_s);
        note.save();
        QCOMPARE(FileContents::read(note.path), "\xEF\xBB\xBF# Plan\r\na\nb\r!\r\n?\r\nc\r\nd\n");
        note.editor->setText(u"# Plan\na\nb\n"_s);
        note.save();
        QCOMPARE(FileContents::read(note.path), "\xEF\xBB\xBF# Plan\r\na\nb\r");

        // Nobody can tell whether this is Polish: the first change asks.
        const QByteArray polish = "# Plan\n\xBF\xF3\xB3w";
        OpenNote::write(note.path, polish);
        note.look();
        note.editor->typeAtEnd(u"b"_s);
        note.save();
        QCOMPARE(note.session->conflict(), Conflict::OldEncoding);
        QCOMPARE(FileContents::read(note.path), polish);
        note.session->resolveConflictUsingDisk();
        note.session->finishWork();
        QVERIFY(!note.session->conflict());
        QCOMPARE(note.session->text(), u"# Plan\n¿ó³w"_s);
        note.editor->typeAtEnd(u"b"_s);
        note.save();
        note.overwrite();
        QCOMPARE(note.onDisk(), u"# Plan\n¿ó³wb"_s);
        QVERIFY(!note.session->conflict());
    }

    void followsItsFile()
    {
        OpenNote note(u"Hello"_s);
        const QString moved = note.folder.path() + u"/elsewhere/Budget.md"_s;
        note.session->setSearch({note.folder.path(), [&](const QString &file) {
            note.session->follow(file);
            return true;
        }});
        QDir().mkpath(QFileInfo(moved).path());
        QVERIFY(QFile::rename(note.path, moved));
        note.editor->typeAtEnd(u"!"_s);
        note.save();
        QCOMPARE(note.session->file(), moved);
        QCOMPARE(note.editor->folder, QFileInfo(moved).path());
        QCOMPARE(note.onDisk(u"elsewhere/Budget.md"_s), u"# Plan\n\nHello!"_s);
        QVERIFY(!note.session->followsTitle());

        // A version that came together with the move is seen.
        QVERIFY(QFile::rename(moved, note.path));
        note.write(u"# Plan\ntheirs"_s);
        note.session->didMove(note.path);
        note.editor->typeAtEnd(u"?"_s);
        note.save();
        QCOMPARE(note.session->conflict(), Conflict::ChangedElsewhere);
    }

    /// A slow drive tells that a new note was made when its folder has another name already.
    void aNewNoteGoesWithItsFolder()
    {
        const QTemporaryDir folder;
        const QString before = folder.filePath(u"old"_s), now = folder.filePath(u"new"_s);
        OpenNote::write(before + u"/a.md"_s, "taken");
        MemoryEditor *editor = nullptr;
        const auto session = DocumentSession::create(before + u"/a.md"_s, u"# a\n"_s, MemoryEditor::factory(editor));
        while (!QFile::exists(before + u"/a 2.md"_s))
            QThread::msleep(1);
        QVERIFY(QFile::rename(before, now));
        session->follow(now + u"/a.md"_s);
        QTRY_VERIFY(!session->isAtWork());
        QCOMPARE(session->file(), now + u"/a 2.md"_s);
        editor->typeAtEnd(u"mine"_s);
        QTRY_VERIFY(!session->isDirty() || session->conflict());
        QVERIFY(!session->conflict());
        QCOMPARE(FileContents::read(now + u"/a 2.md"_s), "# a\nmine");
        QCOMPARE(FileContents::read(now + u"/a.md"_s), "taken");
    }

    void writesNothingIntoALentFile()
    {
        OpenNote note(u"# Plan\n"_s);
        const QString moved = note.folder.path() + u"/Budget.md"_s;
        auto loan = note.session->lendFile();
        note.editor->typeAtEnd(u"mine"_s);
        note.session->saveNow();
        QTest::qWait(50);
        QCOMPARE(note.onDisk(), u"# Plan\n"_s);
        QVERIFY(QFile::rename(note.path, moved));
        note.session->didMove(moved);
        loan.reset();
        QTRY_COMPARE(note.onDisk(u"Budget.md"_s), u"# Plan\nmine"_s);
        QCOMPARE(note.onDisk(), u"(none)"_s);

        loan = note.session->lendFile();
        note.editor->typeAtEnd(u"!"_s);
        QVERIFY(note.session->saveOrPreserve()); // whoever ends the program waits for no borrower
        QCOMPARE(note.onDisk(u"Budget.md"_s), u"# Plan\nmine!"_s);
    }

    void keepsTheTextWhileSavingFails()
    {
        OpenNote note(u""_s);
        QVERIFY(QFile::remove(note.path) && QFile::link(u"/proc/version"_s, note.path)); // where nobody can write
        note.session = *DocumentSession::open(note.path, false, MemoryEditor::factory(note.editor));
        const QString before = note.session->text();
        note.editor->replaceWholeText(before + u"[[link]]"_s); // the program, after a move
        QVERIFY(note.session->saveOrPreserve());
        QVERIFY(note.session->saveFailed());
        QCOMPARE(note.rescued(), u"(none)"_s);
        note.editor->replaceWholeText(before);
        note.editor->typeAtEnd(u"mine"_s);
        note.save();
        QVERIFY(note.session->saveFailed() && note.session->obstacle());
        QCOMPARE(note.rescued(), before + u"mine"_s);

        QVERIFY(QFile::remove(note.path));
        note.write(u"half of"_s); // what a save left that broke off
        note.editor->setText(before);
        note.save();
        QCOMPARE(note.rescued(), before);
        note.editor->typeAtEnd(u"mine"_s);
        note.write(before);
        note.save();
        QCOMPARE(note.onDisk(), before + u"mine"_s);
        QCOMPARE(note.rescued(), u"(none)"_s);

        // A drive can fail after it has taken the text.
        rlimit usual;
        ::getrlimit(RLIMIT_FSIZE, &usual);
        const rlimit tiny{1, usual.rlim_max};
        ::signal(SIGXFSZ, SIG_IGN);
        ::setrlimit(RLIMIT_FSIZE, &tiny);
        note.editor->typeAtEnd(u"more"_s);
        note.save();
        ::setrlimit(RLIMIT_FSIZE, &usual);
        QVERIFY(note.session->saveFailed());
        note.write(before + u"minemore"_s);
        note.editor->setText(before + u"mine"_s);
        note.save();
        QCOMPARE(note.onDisk(), before + u"mine"_s);

        // A drive that answers with an error says nothing about the file. It is asked again without anybody's doing.
        QVERIFY(QFile::remove(note.path) && QFile::link(u"/proc/self/mem"_s, note.path));
        note.editor->typeAtEnd(u"!"_s);
        note.save();
        QVERIFY(note.session->saveFailed() && !note.session->conflict());
        QVERIFY(QFile::remove(note.path));
        note.write(before + u"mine"_s);
        QTRY_COMPARE(note.onDisk(), before + u"mine!"_s);
    }

    void whoNeverPausesIsSavedToo()
    {
        OpenNote note(u""_s, u"Plan.md"_s, false);
        QElapsedTimer timer;
        timer.start();
        while (note.onDisk().isEmpty() && timer.elapsed() < 60'000) {
            note.editor->typeAtEnd(u"a"_s);
            QTest::qWait(50);
        }
        QVERIFY(!note.onDisk().isEmpty());
    }

    /// Opening another note can take as long as the drive is silent, and people end a program that stands still.
    void wordsAreSafeWhileNothingElseHappens()
    {
        OpenNote note(u"# Plan\n"_s);
        note.editor->typeAtEnd(u"mine"_s);
        {
            const Standstill opening;
            for (int tries = 0; !Standstill::isSafe() && tries < 1200; ++tries)
                QThread::msleep(50);
            QCOMPARE(note.rescued(), u"# Plan\nmine"_s);
        }
        note.editor->typeAtEnd(u"!"_s);
        QVERIFY(note.session->keepSafe()); // and nobody ends the program any more
        QVERIFY(!Standstill::isSafe());
        note.save();
        QCOMPARE(note.rescued(), u"(none)"_s);
    }

    /// What can't be saved is left beside the note, where people find it, unless the folder is gone: it isn't made again.
    void leavesACopyWhenItGoes()
    {
        const QString title = u"題"_s.repeated(80);
        OpenNote note(u"a"_s, u"sub/"_s + title + u".md"_s);
        note.editor->typeAtEnd(u"b"_s);
        note.write(u"theirs"_s);
        QVERIFY(note.session->saveOrPreserve());
        const QDir folder(note.folder.path() + u"/sub"_s);
        const auto copies = [&folder] { return folder.entryList({u"*（この*.md"_s}, QDir::Files, QDir::Name); };
        QCOMPARE(copies().size(), 1);
        const QString copy = u"sub/"_s + copies().first();
        QVERIFY(note.onDisk(copy).endsWith(u"ab"_s));
        QTRY_COMPARE(note.rescued(), u"(none)"_s);

        bool isPutAway = false;
        note.session->putAway([&isPutAway] { isPutAway = true; });
        QTRY_VERIFY(isPutAway);

        // From now on it is the user's.
        OpenNote::write(folder.filePath(copies().first()), "merged");
        QVERIFY(note.session->preserveUnsaved());
        QCOMPARE(copies().size(), 1); // the drive wasn't asked again
        QVERIFY(note.session->saveOrPreserve());
        QCOMPARE(note.onDisk(copy), u"merged"_s);
        QCOMPARE(copies().size(), 2);

        QVERIFY(QDir(folder).removeRecursively());
        note.editor->typeAtEnd(u"c"_s);
        QVERIFY(note.session->saveOrPreserve());
        QVERIFY(!folder.exists());
        note.session.reset();
        QVERIFY(note.rescued().endsWith(u"abc"_s));
    }

    void aPrivateNoteStaysPrivateWhenItsFileIsGone()
    {
        constexpr auto mine = QFile::ReadOwner | QFile::WriteOwner;
        OpenNote note(u"# Plan\n"_s);
        QVERIFY(QFile::setPermissions(note.path, mine));
        note.look();
        QVERIFY(QFile::remove(note.path));
        note.editor->typeAtEnd(u"secret"_s);
        QVERIFY(note.session->saveOrPreserve());
        const QFileInfoList copies = QDir(note.folder.path()).entryInfoList(QDir::Files);
        QCOMPARE(copies.size(), 1);
        QCOMPARE(copies.first().permissions() & ~(QFile::ReadUser | QFile::WriteUser), mine);
        note.overwrite();
        QCOMPARE(QFile::permissions(note.path) & ~(QFile::ReadUser | QFile::WriteUser), mine);
    }

    void findsATitle()
    {
        const QString body = u"買い物の一覧。りんごとみかんと牛乳とパンと卵とバターとチーズとトマトときゅうりとなすとピーマンを買う"_s;
        OpenNote note(u"# \n\n"_s, u"無題のメモ.md"_s);
        QSignalSpy committed(note.session.get(), &DocumentSession::titleCommitted);
        note.editor->typeAtEnd(body);
        QTRY_COMPARE(committed.count(), 1);
        QCOMPARE(note.session->text(), u"# 買い物の一覧\n\n"_s + body);
        QCOMPARE(note.editor->caretSelection().location, note.session->text().size());

        note.editor->moveCaret(4);
        QVERIFY(note.session->isEditingTitle());
        note.editor->moveCaret(20);
        note.editor->moveCaret(4); // straight back: not done yet
        QTest::qWait(5);
        QCOMPARE(committed.count(), 1);
        note.editor->moveCaret(20);
        QTRY_COMPARE(committed.count(), 2);

        OpenNote left(u"#\n\n牛乳を買う\n卵も"_s, u"無題のメモ 2.md"_s);
        left.session->titleFromFirstLineIfUntitled();
        QCOMPARE(left.session->text(), u"# 牛乳を買う\n\n卵も"_s);
    }

    void keepsTheOutline()
    {
        OpenNote note(u"# Plan\n## Café\ntext\n### c\n## b\n"_s);
        NoteOutline &outline = note.session->outline();
        QVERIFY(outline.isReady());
        QCOMPARE(outline.items().size(), 4);
        QCOMPARE(outline.titleHeading(), 0);
        QTRY_COMPARE(outline.stats(), (TextStats{22, 5}));

        outline.reveal(u" cafe\u0301 "_s);
        QVERIFY(!note.editor->revealed);
        note.editor->showInWindow();
        QTRY_COMPARE(note.editor->revealed, (TextRange{7, 7}));

        note.editor->fold({7});
        QCOMPARE(outline.visible().size(), 3);
        note.editor->events.viewportChanged(21, 22); // inside what is folded away
        QCOMPARE(outline.currentHeading(), 7);

        note.editor->typeAtEnd(u"## d\n"_s);
        QTRY_COMPARE(outline.items().size(), 5);
    }
};

QTEST_GUILESS_MAIN(DocumentSessionTest)
#include "DocumentSessionTest.moc"
