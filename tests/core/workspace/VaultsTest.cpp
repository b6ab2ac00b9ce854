/*
 * Runs a workspace on folders whose disk is mounted and taken away while it works. The notes lie
 * in the folder cipher, which is bound to places such as vault; the tests read cipher to see what
 * reached the disk, and look at the bare mount point to see that nothing was written below it. A
 * usual course is unlock, open, lock, some work, then end and start to imitate a new run, and
 * unlock again. Mounting needs an administrator, so without that right the tests are skipped.
 */
#include "base/AppFolders.h"
#include "base/AppSettings.h"
#include "base/MountedDisks.h"
#include "core/notes/AttachmentStore.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/RescuedTexts.h"
#include "core/workspace/Workspace.h"
#include "tests/base/ScratchFile.h"
#include "tests/core/session/MemoryEditor.h"
#include "tests/core/workspace/Agreeing.h"

#include <QDir>
#include <QDirIterator>
#include <QProcess>
#include <QTemporaryDir>
#include <QtTest>

#include <sys/mount.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

/// Notes on a disk that comes and goes, as an encrypted folder does, while people go on with theirs.
class VaultsTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    // Full paths of the places still mounted. unlock() adds them, lock() takes them out, and
    // cleanup() detaches the rest before the temporary folder is replaced.
    QStringList m_mounted;
    Agreeing m_user;
    std::unique_ptr<Workspace> m_workspace;
    MemoryEditor *m_editor = nullptr;

    QString path(const QString &name) const { return m_folder->filePath(name); }
    void write(const QString &name, const QString &text) const { writeScratchFile(path(name), text.toUtf8()); }
    // Gives (none) for a file that can't be opened, so that a missing note differs from an empty
    // one.
    QString read(const QString &name) const
    {
        QFile file(path(name));
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : u"(none)"_s;
    }
    bool unlock(const QString &place)
    {
        const QString folder = path(place);
        // A bind mount shows the same files in two places: what is written to vault/a.md can be
        // read as cipher/a.md, even after vault is detached.
        if (!QDir().mkpath(folder) || ::mount(qPrintable(path(u"cipher"_s)), qPrintable(folder), nullptr, MS_BIND, nullptr) != 0)
            return false;
        m_mounted.append(folder);
        return true;
    }
    /// One that is really encrypted.
    bool unlockEncrypted(const QString &place)
    {
        const QString folder = path(place), safe = path(u"safe"_s);
        if (!QDir().mkpath(folder) || !QDir().mkpath(safe))
            return false;
        // The password comes from a command, so nothing waits at a terminal, and the low scrypt
        // cost keeps the set-up quick. The first call creates the encrypted folder, the second
        // mounts it; a missing program gives a code other than 0 and so false.
        const QStringList quietly{u"-q"_s, u"-nosyslog"_s, u"-extpass"_s, u"echo x"_s};
        if (QProcess::execute(u"gocryptfs"_s, quietly + QStringList{u"-init"_s, u"-scryptn"_s, u"10"_s, safe}) != 0
            || QProcess::execute(u"gocryptfs"_s, quietly + QStringList{safe, folder}) != 0)
            return false;
        m_mounted.append(folder);
        return true;
    }
    QStringList files(const QString &folder) const
    {
        QStringList files;
        for (QDirIterator item(path(folder), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); item.hasNext();)
            files.append(QDir(path(folder)).relativeFilePath(item.next()));
        files.sort();
        return files;
    }
    /// Whatever is still open there. Answers whether nothing stays below it.
    bool lock(const QString &place)
    {
        const QString folder = path(place);
        // Off the list first, so cleanup() won't detach it again. MNT_DETACH takes the place away
        // at once even when files there are open, and the wait gives up after a few seconds if
        // something lies in the bare folder.
        return m_mounted.removeOne(folder) && ::umount2(qPrintable(folder), MNT_DETACH) == 0 && QTest::qWaitFor([&] { return isBare(place); });
    }
    // Without QDir::Hidden a folder with nothing but .trash in it would pass as empty.
    bool isBare(const QString &place) const { return QDir(path(place)).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot); }
    void start()
    {
        // The old workspace goes before the new one is made; assigning alone would build the new
        // one while the old still lives.
        m_workspace.reset();
        m_workspace = std::make_unique<Workspace>(m_user);
        m_workspace->openNotes().editorFactory = MemoryEditor::factory(m_editor);
    }
    // Returns false when the folder is refused, and otherwise waits for the library to finish
    // loading.
    bool open(const QString &folder) const
    {
        return m_workspace->openFolder(path(folder)) && QTest::qWaitFor([this] { return !m_workspace->library().isLoading(); });
    }
    /// As if the program had ended, and knew only what it has written down.
    void end()
    {
        QVERIFY(m_workspace->saveOrPreserveAll().isEmpty());
        m_workspace.reset();
        // What MountedDisks knows belongs to the process and not to the workspace, so it has to be
        // dropped by hand to imitate a new run.
        MountedDisks::forgetOthers({});
    }

private slots:
    void init()
    {
        // Settings and state outlast a test, and a remembered disk or folder from one would change
        // what the next one sees.
        for (const QString &key : {AppSettings::workspaceFolder.key, AppSettings::lastNote.key, AppSettings::recentFolders.key, AppSettings::disks.key, AppSettings::vaults.key})
            Settings::shared().remove(key);
        MountedDisks::forgetOthers({});
        QDir(AppFolders::state()).removeRecursively();
        m_user.asked.clear();
        m_folder = std::make_unique<QTemporaryDir>();
        write(u"cipher/a.md"_s, u"# a\n"_s);
        write(u"cipher/旅/b.md"_s, u"# b\n"_s);
        if (!unlock(u"vault"_s))
            QSKIP("only an administrator may mount disks");
        start();
    }
    void cleanup()
    {
        m_workspace.reset();
        for (const QString &folder : std::exchange(m_mounted, {}))
            ::umount2(qPrintable(folder), MNT_DETACH);
    }

    void aFolderWithoutItsDiskIsNotEmpty()
    {
        QVERIFY(open(u"vault"_s));
        // The place has to be written down before the end, since what the workspace holds in
        // memory is lost with it.
        QTRY_VERIFY(AppSettings::disks.value().contains(path(u"vault"_s)));
        end();
        QVERIFY(lock(u"vault"_s));

        QVERIFY(QFile::link(path(u"vault"_s), path(u"link"_s)));
        for (const QString &name : {u"vault"_s, u"link"_s}) {
            start();
            QVERIFY(!m_workspace->openFolder(path(name)));
            m_workspace->openChosenFolder(path(name), true); // with welcome notes, were it empty
            QTRY_COMPARE(m_user.asked.size(), 2);
            QVERIFY(m_user.asked.takeLast().contains(name));
            m_user.asked.clear();
            QVERIFY(isBare(u"vault"_s));
        }

        // Unless people keep other notes there, or want to.
        m_workspace->clearRecentFolders();
        QVERIFY(open(u"vault"_s));
        QVERIFY(open(u"cipher"_s));
        // Marks the place as a disk again by hand, so that it is refused while bare; one note of
        // its own is then enough to open it.
        AppSettings::disks.set({path(u"vault"_s)});
        start();
        QVERIFY(!m_workspace->openFolder(path(u"vault"_s)));
        write(u"vault/local.md"_s, u"# local\n"_s);
        QVERIFY(open(u"vault"_s));
        QVERIFY(QFile::remove(path(u"vault/local.md"_s)));
    }

    void linksWaitForTheirDisk()
    {
        write(u"notes/x.md"_s, u"# x\n"_s);
        write(u"notes/y.md"_s, u"[pic](private/p.png)\n"_s);
        // Seen from notes/private, this link leads out of the disk to notes/x.md, while the one in
        // y.md leads into it. So links have to follow in both directions.
        write(u"cipher/a.md"_s, u"[x](../x.md)\n"_s);
        write(u"cipher/p.png"_s, u"png"_s);
        QVERIFY(unlock(u"notes/private"_s));
        QVERIFY(open(u"notes"_s));
        QTRY_COMPARE(m_workspace->library().notes().size(), 4);
        QVERIFY(lock(u"notes/private"_s));
        FileOperations &files = m_workspace->files();
        // The name changes twice while the disk is away and once more after the restart. The link
        // still says x.md when the disk returns and must go from there to x3.md.
        files.rename(path(u"notes/x.md"_s), u"x1"_s);
        files.rename(path(u"notes/x1.md"_s), u"x2"_s);
        QVERIFY(QDir().mkpath(path(u"notes/in"_s)));
        // y.md goes one folder down, so its link needs ../ even though the picture it leads to
        // can't be seen now.
        files.move({path(u"notes/y.md"_s)}, path(u"notes/in"_s));
        QTRY_VERIFY(QFile::exists(path(u"notes/in/y.md"_s)));
        m_workspace->openNotes().links().finish();
        QTRY_VERIFY(!MoveRecord::isAnyLeft(path(u"notes"_s))); // nobody tries again meanwhile
        end();
        QVERIFY(isBare(u"notes/private"_s));

        start();
        QVERIFY(open(u"notes"_s));
        m_workspace->files().rename(path(u"notes/x2.md"_s), u"x3"_s);
        QTRY_VERIFY(QFile::exists(path(u"notes/x3.md"_s)));
        m_workspace->openNotes().links().finish();
        QVERIFY(unlock(u"notes/private"_s));
        QTRY_COMPARE(read(u"cipher/a.md"_s), u"[x](../x3.md)\n"_s);
        QTRY_COMPARE(read(u"notes/in/y.md"_s), u"[pic](../private/p.png)\n"_s);
    }

    void aDiskThatGoesWhileLinksFollowLeavesNoneDead_data()
    {
        QTest::addColumn<QString>("next");
        QTest::newRow("same place") << u"vault"_s;
        QTest::newRow("mounted elsewhere") << u"other"_s;
    }
    void aDiskThatGoesWhileLinksFollowLeavesNoneDead()
    {
        QFETCH(const QString, next);
        const auto name = [](int note) { return u"cipher/%1.md"_s.arg(note); };
        const auto countFollowed = [&] {
            int count = 0;
            for (int note = 0; note < 300; ++note)
                count += read(name(note)) == u"[](x.md)"_s;
            return count;
        };
        for (int note = 0; note < 300; ++note)
            write(name(note), u"[](a.md)"_s);
        QVERIFY(open(u"vault"_s));
        QTRY_COMPARE(m_workspace->library().notes().size(), 302);
        m_workspace->files().rename(path(u"vault/a.md"_s), u"x"_s);
        QTRY_VERIFY(countFollowed() > 0);
        QVERIFY(lock(u"vault"_s));
        QTest::qWait(500);
        QVERIFY(isBare(u"vault"_s));
        // If all 300 were done before the disk went, the case wasn't met. That depends on the
        // speed of the machine, so it warns and doesn't fail.
        const int followed = countFollowed();
        if (followed == 300)
            qWarning("The disk went too late");
        // At the same place the running workspace has to go on by itself; elsewhere a new run has
        // to find out that this is the disk it left unfinished.
        if (next != u"vault"_s) {
            end();
            start();
        }
        QVERIFY(unlock(next));
        if (next != u"vault"_s)
            QVERIFY(open(next));
        QTRY_COMPARE(countFollowed(), 300);
    }

    void aLockedFolderHoldsUpNothingElse()
    {
        write(u"notes/x.md"_s, u"# x\n"_s);
        QVERIFY(unlock(u"notes/private"_s));
        QVERIFY(open(u"notes"_s));
        QTRY_COMPARE(m_workspace->library().notes().size(), 3);
        QVERIFY(lock(u"notes/private"_s));
        // The note is made where the disk is missing, so it can't be saved and stays a problem;
        // archiving x.md below must come through nevertheless.
        const QString note = m_workspace->openNotes().create(path(u"notes/private/new.md"_s), u"# new"_s).file();
        m_editor->typeAtEnd(u"!"_s);
        QTRY_VERIFY(!m_workspace->openNotes().withUnsavedProblem().isEmpty());
        m_workspace->files().trash(note);
        m_workspace->files().archive({path(u"notes/x.md"_s)});
        QTRY_VERIFY(QFile::exists(path(u"notes/_Archive/x.md"_s)));
        QVERIFY(isBare(u"notes/private"_s));
    }

    void whatIsEncryptedStaysSo()
    {
        write(u"notes/x.md"_s, u"# x\n"_s);
        write(u"notes/.trash/Work/private/旅/old.md"_s, u"# old\n"_s); // folders that go there are merged
        write(u"notes/_Archive/Work/private/旅/old.md"_s, u"# old\n"_s);
        if (!unlockEncrypted(u"notes/Work/private"_s))
            QSKIP("needs gocryptfs");
        // The trash that the desktop standard puts at the top of a mounted disk, named after the
        // user's number, so that deleted notes stay on the encrypted disk.
        const QString vault = path(u"notes/Work/private"_s), trash = u"notes/Work/private/.Trash-%1"_s.arg(::getuid());
        for (const QString &name : {u"a.md"_s, u"b.md"_s, u"旅/c.md"_s, u"旅/d.png"_s, u"e.png"_s})
            write(u"notes/Work/private/"_s + name, u"secret"_s);
        QVERIFY(open(u"notes"_s));
        QTRY_COMPARE(m_workspace->attachments().files().size(), 2);
        FileOperations &operations = m_workspace->files();

        // Neither a note nor its folder can be archived, nor can a folder go in which it is unlocked.
        operations.archive({vault + u"/a.md"_s, path(u"notes/x.md"_s)});
        operations.archive({vault + u"/旅"_s});
        operations.archive({vault});
        QCOMPARE(m_user.asked.size(), 3);
        operations.trashFolder(path(u"notes/Work"_s));
        QTRY_COMPARE(m_user.asked.size(), 5); // and whether it may go
        QVERIFY(m_user.asked.last().contains(u"「private」"_s));
        QTRY_VERIFY(m_workspace->library().note(path(u"notes/_Archive/x.md"_s)) && !m_workspace->library().note(path(u"notes/x.md"_s)));

        // What is thrown away goes to a trash of its own.
        m_user.asked.clear();
        // Two notes in one call go to two trashes: a.md to that of the encrypted disk, x.md to
        // that of the workspace.
        operations.trashNotes({vault + u"/a.md"_s, path(u"notes/_Archive/x.md"_s)});
        QTRY_VERIFY(QFile::exists(path(u"notes/.trash/x.md"_s)));
        operations.trashAttachments({vault + u"/e.png"_s});
        operations.trashFolder(vault + u"/旅"_s);
        QTRY_COMPARE(files(trash + u"/files"_s), (QStringList{u"a.md"_s, u"e.png"_s, u"旅/c.md"_s, u"旅/d.png"_s}));
        QVERIFY2(m_user.asked.size() == 3, qPrintable(m_user.asked.join(u'\n')));

        // What came in stays, and so do pictures of its notes.
        operations.offerUndoOfImport({vault + u"/b.md"_s});
        m_workspace->undoManager().undo();
        QTRY_COMPARE(m_user.asked.size(), 4);
        QCOMPARE(AttachmentStore::of(path(u"notes"_s), vault + u"/b.md"_s).folder(), vault + u"/_Attachments"_s);
        QVERIFY(QDir().mkpath(vault + u"/_Attachments"_s));
        m_workspace->library().reloadFolders();
        const QList<FileNode> &folders = m_workspace->library().folders();
        QTRY_VERIFY(FileNode::contains(folders, vault) && !FileNode::contains(folders, vault + u"/_Attachments"_s));
        QCOMPARE(AttachmentStore::of(vault, vault + u"/b.md"_s).folder(), vault + u"/_Attachments"_s);

        // Where it can't have a trash, nothing goes to the user's.
        QVERIFY(QDir(path(trash)).removeRecursively());
        // An empty file under the name of the trash keeps a folder from being made there.
        write(trash, {});
        operations.trash(vault + u"/b.md"_s);
        QTRY_COMPARE(m_user.asked.size(), 6);
        QCOMPARE(read(u"notes/Work/private/b.md"_s), u"secret"_s);
        QVERIFY(lock(u"notes/Work/private"_s));
        // The vault's own names are not among them: what remains in the open part are the two old
        // notes and x.md.
        QCOMPARE(files(u"notes"_s).filter(u".md"_s), (QStringList{u".trash/Work/private/旅/old.md"_s, u".trash/x.md"_s, u"_Archive/Work/private/旅/old.md"_s}));

        // While it is locked, its notes may still be open, and people may begin new ones there.
        for (const bool isNextStart : {false, true}) {
            if (isNextStart) {
                end();
                start();
                QVERIFY(open(u"notes"_s));
            }
            QVERIFY(AttachmentStore::of(path(u"notes"_s), vault + u"/b.md"_s).importImage("picture", u"png"_s).error);
            QVERIFY(isBare(u"notes/Work/private"_s) && !QFile::exists(path(u"notes/_Attachments"_s)));
        }
    }

    void wordsComeBackWhereverTheDiskIs()
    {
        QVERIFY(open(u"vault"_s));
        m_workspace->openNotes().open(path(u"vault/旅/b.md"_s));
        QVERIFY(lock(u"vault"_s));
        m_editor->typeAtEnd(u"続き"_s);
        m_workspace->openNotes().create(path(u"vault/旅/無題のメモ.md"_s), u"# "_s);
        m_editor->typeAtEnd(u"新"_s);
        end();
        QVERIFY(isBare(u"vault"_s));

        start();
        write(u"notes/x.md"_s, u"# x\n"_s);
        QVERIFY(open(u"notes"_s));
        RescuedTexts texts(m_user);
        texts.bringBack(*m_workspace);
        QTRY_COMPARE(m_user.asked.size(), 1);
        QVERIFY(m_user.asked.first().contains(u"「b」: "_s + path(u"vault"_s)));
        QCOMPARE(read(u"cipher/旅/b.md"_s), u"# b\n"_s);

        // The same disk at another place: the texts were kept for files below vault and have to
        // find them below other.
        QVERIFY(unlock(u"other"_s));
        QVERIFY(open(u"other"_s));
        texts.bringBack(*m_workspace);
        QTRY_COMPARE(read(u"cipher/旅/b.md"_s), u"# b\n続き"_s);
        QTRY_COMPARE(read(u"cipher/旅/新.md"_s), u"# 新"_s);
        QVERIFY(isBare(u"vault"_s));
        QCOMPARE(m_user.asked.size(), 1);
    }

    void goesOnWhenTheDiskIsBack()
    {
        QVERIFY(open(u"vault"_s));
        m_workspace->openNotes().open(path(u"vault/a.md"_s));
        QVERIFY(lock(u"vault"_s));
        m_editor->typeAtEnd(u"続き"_s);
        QTest::qWait(1500); // it is to be saved by then
        QVERIFY(isBare(u"vault"_s));
        QVERIFY(unlock(u"vault"_s));
        QTRY_COMPARE(read(u"cipher/a.md"_s), u"# a\n続き"_s);
        QCOMPARE(m_workspace->library().notes().size(), 2);
    }
};

QTEST_GUILESS_MAIN(VaultsTest)
#include "VaultsTest.moc"
