/*
 * Checks that saving, creating and removing files loses no text when disks fill, drives fail, the
 * process dies or others write at the same time. Many tests set SystemCalls::before, a hook that
 * counts the system calls of a save and steps in at a chosen one; their loops move that moment on
 * until the save ends before it. The hook and the switches beside it, such as failing and obeys,
 * are shared state and have to be set back before the next test. Mounts, limits, changes of user
 * and sudden ends happen in a child process, whose short answer the test compares.
 */
#include "base/AppFolders.h"
#include "base/FileDates.h"
#include "base/FileWriter.h"
#include "base/RescueCopy.h"
#include "base/TemporaryItem.h"
#include "tests/base/ChildProcess.h"
#include "tests/base/SystemCalls.h"

#include <QDir>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <QTest>
#include <QThread>

#include <array>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <thread>

using namespace Qt::StringLiterals;

namespace {

// A file that is missing or can't be read gives a text of its own, so that it isn't taken for an
// empty one when texts are compared.
QByteArray contents(const QString &file)
{
    QFile open(file);
    return open.open(QIODevice::ReadOnly) ? open.readAll() : QByteArray("(unreadable)");
}

/// In memory, where it can be had: programs meet more often without a disk to wait for.
QString quickFolder()
{
    // QTemporaryDir puts random letters in place of the six X, so the many folders of one run
    // don't meet.
    return (QFileInfo(u"/dev/shm"_s).isWritable() ? u"/dev/shm"_s : QDir::tempPath()) + u"/vantu-XXXXXX"_s;
}

// Hidden entries count too, as a leftover with a dot in front would go unnoticed otherwise.
constexpr auto everything = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;

// Opening for writing empties the file but keeps it the same one, so its other names and whoever
// has it open see the new text. Where nothing has the name, a new file is made.
void overwrite(const QString &file, const QByteArray &text)
{
    QFile other(file);
    if (other.open(QIODevice::WriteOnly))
        other.write(text);
}

/// Of all files that people see.
QByteArrayList texts(const QString &folder)
{
    // The filter lacks QDir::Hidden, so a text that survives only under a name with a dot in front
    // doesn't count as found.
    QByteArrayList found;
    for (const QString &name : QDir(folder).entryList(QDir::Files))
        found.append(contents(folder + u'/' + name));
    return found;
}

/// Only a file that says "old".
void replaceOrRemove(bool replaces, const QString &file)
{
    // Callers judge by what lies in the folder afterwards, so the outcome is dropped in both
    // cases.
    if (replaces)
        (void)FileWriter::write(file, "saved", {}, "old");
    else
        TemporaryItem::removeOnly(file, "old");
}

/// Saves larger and larger versions until the disk takes no more. Empty when the last good version and nothing else is there.
QByteArray fillDisk(const QString &folder, const QList<int> &expectedErrors, const QString &otherName = {})
{
    // Each version is 10'000 bytes longer than the one before, so the length tells them apart
    // although all consist of the same letter. The findings are words instead of failed checks,
    // because this runs in a child process that hands a text back.
    const QString file = folder + u"/note.md"_s;
    QByteArray saved;
    for (int size = 10'000; size < 10'000'000; size += 10'000) {
        const QByteArray next(size, 'x');
        const auto result = FileWriter::write(file, next);
        if (result) {
            // The second name is given once, right after the first good save, so every later save
            // meets a file with two names. It has to lie on the same disk, as hard links can't
            // lead to another one, but outside the folder, whose listing must show note.md alone
            // in the end.
            if (saved.isEmpty() && !otherName.isEmpty() && ::link(QFile::encodeName(file).constData(), QFile::encodeName(otherName).constData()) != 0)
                return "no second name";
            saved = next;
            continue;
        }
        // A save that fails needs both: a code the caller expects for this kind of full disk, and
        // a text that can be shown to people.
        if (!expectedErrors.contains(result.error().code) || result.error().text().isEmpty())
            return "wrong error " + QByteArray::number(result.error().code);
        // If not even the first 10'000 bytes could be saved, there is no old file to keep and the
        // run proves nothing, so that counts as a failure too.
        if (saved.isEmpty() || contents(file) != saved)
            return "the old file is damaged";
        return QDir(folder).entryList(everything) == QStringList{u"note.md"_s} ? "old file" : "something is left";
    }
    return "never full";
}

} // namespace

// QTest calls the private slots one after another, initTestCase() first. The state folder is a
// member, so it lasts until the last test is done.
class FileWriterTest : public QObject {
    Q_OBJECT

    QTemporaryDir m_state{quickFolder()};

private slots:
    /// The project may lie where nobody else can go.
    void initTestCase()
    {
        // Qt writes these rights in hexadecimal, one digit each for owner, user, group and others:
        // 0x7755 is what chmod calls 0755. QTemporaryDir makes its folder for the owner alone, and
        // aFileKeepsItsOwner() has to get in as another user.
        QVERIFY(QFile::setPermissions(m_state.path(), QFile::Permissions(0x7755)));
        // Has to be set before a test asks for AppFolders::state(), so that tests don't work in
        // the state folder of whoever runs them.
        qputenv("XDG_STATE_HOME", QFile::encodeName(m_state.path()));
    }

    // Fills a small disk twice, first with a file that has one name and then with one that has
    // two. Where no disk can be mounted, only the first case is tried, against a limit on the size
    // of files.
    void aFullDiskKeepsTheOldFile()
    {
        QTemporaryDir folder;
        const QByteArray answer = ChildProcess::ask([&]() -> QByteArray {
            if (ChildProcess::mountSmallDisk(folder.path(), "size=300k")) {
                const QString one = folder.filePath(u"one"_s), two = folder.filePath(u"two"_s);
                QDir().mkdir(one);
                QDir().mkdir(two);
                const QByteArray answer = fillDisk(one, {ENOSPC});
                // The first round left the disk as full as it could get, so its file has to go
                // before the second round can save anything.
                QFile::remove(one + u"/note.md"_s);
                return answer == "old file" ? fillDisk(one, {ENOSPC}, two + u"/note.md"_s) : answer;
            }
            qWarning("No disk may be mounted here; a limit on file sizes takes its place");
            ::signal(SIGXFSZ, SIG_IGN);
            // A write beyond this limit raises SIGXFSZ, which would end the process; as the signal
            // is ignored, the write fails with EFBIG instead. A text of 100'000 bytes still fits,
            // the next one of 110'000 doesn't.
            const rlimit limit = {100'000, 100'000};
            ::setrlimit(RLIMIT_FSIZE, &limit);
            return fillDisk(folder.path(), {EFBIG});
        });
        QCOMPARE(answer, "old file");
    }

    /// Notes can't be saved then, and people write on.
    void aFullDiskKeepsTheLatestWords()
    {
        // Room is reserved first, then other files take all the rest of the disk. From then on a
        // copy of up to 50'000 bytes has to succeed each time, whether it is longer or shorter
        // than the last, while a copy without reserved room has to fail.
        const QByteArray answer = ChildProcess::ask([]() -> QByteArray {
            const QString folder = AppFolders::state();
            // The folder must be there before the disk is mounted on it.
            QDir().mkpath(folder);
            if (!ChildProcess::mountSmallDisk(folder, "size=300k"))
                return "no disk";
            RescueCopy copy;
            copy.reserve(50'000);
            QFile others(folder + u"/others"_s);
            // Unbuffered, so that a full disk shows at the very write that no longer fits; with a
            // buffer the loop below would learn of it too late.
            const bool isOpen = others.open(QIODevice::WriteOnly | QIODevice::Unbuffered);
            for (const int size : {40'000, 10'000, 45'000, 0, 45'000, 10'000, 49'000, 20'000}) {
                while (isOpen && others.write(QByteArray(4096, 'x')) > 0) { } // they take what is set free
                // Shows that the disk is really full for everybody else. If these 9000 bytes found
                // room, the copy below could succeed without its reserve and the round would prove
                // nothing.
                if (RescueCopy().keep(u"/b.md"_s, QByteArray(9000, 'b')) != ENOSPC)
                    return "room";
                // Zero stands for removing the copy, not for an empty text. The 45'000 bytes after
                // it show that the reserve outlasts a removal, though the others try to fill the
                // disk again in between.
                if (size == 0)
                    copy.remove(); // it could be saved after all
                else if (copy.keep(u"/a.md"_s, QByteArray(size, 'a')) != 0)
                    return "lost " + QByteArray::number(size);
            }
            RescueCopy::letGo();
            // One copy must be left, with the last text. It has 20'000 bytes and came after one of
            // 49'000, so a tail of the longer text would show in the length, and a trace of /b.md
            // in the number of copies.
            const auto left = RescueCopy::left();
            return left.size() == 1 ? QByteArray::number(left.front().text.size()) : "none";
        });
        if (answer == "no disk")
            QSKIP("No disk may be mounted here");
        QCOMPARE(answer, "20000");
    }

    /// As a stick is that wasn't taken out properly. Whoever opens a note there is told before he writes.
    void aWriteProtectedDriveIsKnownAsSuch()
    {
        const QTemporaryDir folder;
        const QByteArray answer = ChildProcess::ask([&]() -> QByteArray {
            const QString file = folder.filePath(u"note.md"_s);
            if (!ChildProcess::mountSmallDisk(folder.path(), "size=300k"))
                return "no disk";
            // Asked once while the disk still takes changes, so that a refusal that is there from
            // the start can't pass for one that comes from the write protection.
            const bool isFree = FileWriter::write(file, "text") && !FileWriter::refusal(file);
            ::mount(nullptr, folder.path().toUtf8().constData(), nullptr, MS_REMOUNT | MS_RDONLY, nullptr);
            const auto refusal = FileWriter::refusal(file);
            return isFree && refusal && refusal->code == EROFS ? "known" : "unknown";
        });
        if (answer == "no disk")
            QSKIP("No disk may be mounted here");
        QCOMPARE(answer, "known");
    }

    // Saves a second time through a symbolic link and then compares what a freshly made file would
    // not have by itself: the rights, the extended attribute and the date of creation. The link
    // must stay a link, with the new text in the file it leads to.
    void aSaveKeepsWhatBelongsToTheFile()
    {
        QTemporaryDir folder;
        const QString file = folder.filePath(u"メモ.md"_s);
        const auto first = FileWriter::write(file, "one");
        QVERIFY(first);
        // What a save returns is the date the file then has, so callers can compare the two later
        // without asking the drive again.
        QCOMPARE(FileDates::modified(file), *first);
        const auto created = FileDates::created(file);
        QCOMPARE(created, *first);

        const QByteArray path = QFile::encodeName(file);
        QCOMPARE(::chmod(path.constData(), 0640), 0);
        // Some file systems refuse such attributes. That is only remembered here, so that the
        // checks that don't need them still run before the test is skipped.
        const bool hasAttributes = ::setxattr(path.constData(), "user.colour", "red", 3, 0) == 0;
        // Somebody else may write what is new in the folder, and the group may not even read it.
        const QByteArray access = QByteArray::fromHex("0200000001000700ffffffff02000600ea03000004000000ffffffff10000600ffffffff20000000ffffffff");
        ::setxattr(QFile::encodeName(folder.path()).constData(), "system.posix_acl_default", access.constData(), size_t(access.size()), 0);
        // The target is relative and is looked up from the folder of the link, not from the
        // working folder.
        QVERIFY(QFile::link(u"メモ.md"_s, folder.filePath(u"link.md"_s)));
        // Lets the clock of the file system move on, as the second date has to be later than the
        // first.
        QTest::qSleep(20);
        const auto second = FileWriter::write(folder.filePath(u"link.md"_s), "two");
        QVERIFY(second);
        QVERIFY(*second > *first);
        QCOMPARE(contents(file), "two");
        QVERIFY(QFileInfo(folder.filePath(u"link.md"_s)).isSymLink());
        QCOMPARE(FileDates::modified(file), *second);
        struct stat status;
        QCOMPARE(::stat(path.constData(), &status), 0);
        // Only the nine bits for reading, writing and executing are compared; st_mode also holds
        // the type of the file.
        QCOMPARE(status.st_mode & 0777, 0640u);
        // A file made in this folder inherits the access list set above. The old file had none, so
        // the saved one may not have one either, even where the plain rights look the same.
        QVERIFY(::getxattr(path.constData(), "system.posix_acl_access", nullptr, 0) < 0);
        if (!hasAttributes)
            QSKIP("This file system keeps no extended attributes");
        // Stands after the skip: without extended attributes the date of creation isn't expected
        // to outlast a save.
        QCOMPARE(FileDates::created(file), created);
        char colour[8];
        QCOMPARE(::getxattr(path.constData(), "user.colour", colour, sizeof colour), 3);

        // A negative time with no round digits has to come back exactly, both as date of creation
        // and as date of change.
        const FileTime old{-1'234'567'891};
        QVERIFY(FileWriter::write(file, "three", {.created = old, .modified = old}));
        QCOMPARE(FileDates::of(file), (FileDates::Dates{old, old}));
    }

    // Both names lead to one file, and a save through one must show under the other. The new text
    // has 6 bytes and the old one 20, so a file written over but not shortened would give itself
    // away.
    void aFileKeepsAllItsNames()
    {
        const QTemporaryDir folder(quickFolder());
        const QString file = folder.filePath(u"note.md"_s);
        const QString other = folder.filePath(u"other.md"_s);
        QVERIFY(FileWriter::write(file, "a long first version"));
        QCOMPARE(::link(QFile::encodeName(file).constData(), QFile::encodeName(other).constData()), 0);
        const auto saved = FileWriter::write(file, "second", {}, "a long first version");
        QVERIFY(saved);
        QCOMPARE(contents(other), "second");
        QCOMPARE(FileDates::modified(other), *saved);
        // The fourth argument is the text the caller believes to be in the file. It says "second"
        // by now, so this save has to be refused and must leave the file as it is.
        QCOMPARE(FileWriter::write(file, "third", {}, "first").error().code, FileError::ChangedSince);
        QCOMPARE(contents(file), "second");
        QCOMPARE(QDir(folder.path()).entryList(everything), (QStringList{u"note.md"_s, u"other.md"_s}));
    }

    /// Whoever may write a file that belongs to others leaves it to them, wherever it lies.
    void aFileKeepsItsOwner()
    {
        if (::getuid() != 0)
            QSKIP("Only an administrator can be somebody else");
        constexpr uid_t somebody = 65534;
        QVERIFY(QDir().mkpath(AppFolders::state()));
        // The child saves as this user and needs to be able to write in the state folder. The last
        // check of the test wants that folder empty again.
        QCOMPARE(::chown(QFile::encodeName(AppFolders::state()).constData(), somebody, somebody), 0);
        for (const mode_t mode : {0777, 01777, 0755}) { // a folder for all, one where only owners replace files, one for its owner
            const QTemporaryDir folder(quickFolder());
            const QString file = folder.filePath(u"note.md"_s);
            const QByteArray path = QFile::encodeName(file);
            QVERIFY(FileWriter::write(file, "a long first version"));
            // The file stays with the administrator but anybody may write it, so the save is
            // allowed in all three folders, even in the one where somebody else can't make new
            // files.
            QCOMPARE(::chmod(path.constData(), 0666), 0);
            QCOMPARE(::chmod(QFile::encodeName(folder.path()).constData(), mode), 0);
            const QByteArray answer = ChildProcess::ask([&]() -> QByteArray {
                // The group has to change first: once the process has given up being the
                // administrator, it may no longer choose its group.
                if (::setgid(somebody) != 0 || ::setuid(somebody) != 0)
                    return "not somebody else";
                const auto saved = FileWriter::write(file, "second", {}, "a long first version");
                return saved ? "saved" : saved.error().text().toUtf8();
            });
            QCOMPARE(answer, "saved");
            QCOMPARE(contents(file), "second");
            struct stat status;
            QCOMPARE(::stat(path.constData(), &status), 0);
            // A new file put in place of the old one would belong to whoever saved, here 65534
            // instead of 0.
            QCOMPARE(status.st_uid, 0u);
            QCOMPARE(QDir(folder.path()).entryList(everything), QStringList(u"note.md"_s));
        }
        QCOMPARE(QDir(AppFolders::state()).entryList(everything), QStringList());
    }

    /// The text and its name, and before a file is written over, the text elsewhere.
    void whatIsSavedOutlivesAPowerCut()
    {
        const QTemporaryDir folder(quickFolder());
        const QString file = folder.filePath(u"note.md"_s);
        // Counts from zero for each write. A failed one gives -1, which matches no expected count,
        // so it can't pass by having synchronised the right number of times.
        const auto synchronised = [](const auto &write) {
            SystemCalls::synchronised = 0;
            return write() ? SystemCalls::synchronised : -1;
        };
        QCOMPARE(synchronised([&] { return bool(FileWriter::create(file, "new")); }), 2);
        QCOMPARE(synchronised([&] { return bool(FileWriter::write(file, "saved")); }), 2);
        // With a second name the file is written over in place, so the save below needs one step
        // more than the two of the save before.
        QCOMPARE(::link(QFile::encodeName(file).constData(), QFile::encodeName(file + u'2').constData()), 0);
        QCOMPARE(synchronised([&] { return bool(FileWriter::write(file, "again")); }), 3);
    }

    /// A sync program brings version after version, while saves replace only what they have read.
    void aSaveReplacesNothingUnseen()
    {
        // The other thread swaps its versions in, while this one saves only over the text it has
        // just read. In the end each version must turn up somewhere: replaced knowingly by one of
        // the two, or still in the folder.
        const QTemporaryDir folder(quickFolder());
        const QString notes = folder.filePath(u"notes"_s);
        QVERIFY(QDir().mkdir(notes));
        const QString file = notes + u"/note.md"_s;
        QVERIFY(FileWriter::write(file, "first"));
        // The only thing both threads touch while they run. The counter and the set of the other
        // thread are read here after join(), so they need no lock.
        std::atomic<bool> isDone = false;
        int brought = 0;
        QSet<QByteArray> replacedThere;
        std::thread other([&] {
            const QString made = folder.filePath(u"made"_s);
            while (!isDone) {
                QFile version(made);
                if (!version.open(QIODevice::WriteOnly))
                    return;
                version.write("version " + QByteArray::number(++brought));
                version.close();
                FileDates::setModified(made, {brought * 1'000'000'000LL});
                ::renameat2(AT_FDCWD, QFile::encodeName(made).constData(), AT_FDCWD, QFile::encodeName(file).constData(), RENAME_EXCHANGE);
                // After the exchange this name holds what was in the file until then. If the
                // exchange failed, it still holds the new version, which never reached the file
                // and so rightly counts as accounted for.
                replacedThere.insert(contents(made));
                // Somebody else gives the folder another name, and the old one back.
                QFile::rename(notes, notes + u'2');
                QFile::rename(notes + u'2', notes);
            }
        });
        QSet<QByteArray> replacedHere;
        QElapsedTimer timer;
        timer.start();
        // Goes on past half a second until at least one save has got through, as a slow machine
        // may lose the race many times.
        while (timer.elapsed() < 500 || replacedHere.isEmpty()) {
            const QByteArray text = contents(file);
            if (FileWriter::write(file, "saved", {}, text))
                replacedHere.insert(text);
        }
        isDone = true;
        other.join();

        // Version numbers start at 1 and have no gaps, so counting up to the last one brought
        // covers them all.
        QSet<QByteArray> found = replacedHere + replacedThere;
        for (const QString &name : QDir(notes).entryList(QDir::Files)) // hidden ones would go as leftovers
            found.insert(contents(notes + u'/' + name));
        for (int version = 1; version <= brought; ++version)
            QVERIFY2(found.contains("version " + QByteArray::number(version)), qPrintable(u"%1 of %2"_s.arg(version).arg(brought)));
        QVERIFY(!replacedHere.isEmpty());
    }

    /// Two changes from outside between any system calls of a save.
    void aSaveIsSafeAtEveryMoment()
    {
        const auto find = [](const QString &folder) {
            QSet<QByteArray> found;
            for (const QString &name : QDir(folder).entryList(QDir::Files))
                found.insert(contents(folder + u'/' + name));
            return found;
        };
        // One number holds three choices: the remainder by 2 says whether the file has a second
        // name, kind / 2 % 3 how the first change is made and kind / 6 how the second is. Kind 11
        // has a second name, removes the file first and then writes it in place.
        for (int kind = 0; kind < 2 * 3 * 3; ++kind) {
            int moments = 0;
            // Goes through all pairs with first <= second. With 3 calls these are 1 1, 1 2, 1 3, 2
            // 2, 2 3 and 3 3. The number of calls is known only after a save, so zero lets the
            // first round through.
            for (int first = 1, second = 1; first <= moments || moments == 0; second < moments ? ++second : second = ++first) {
                const QTemporaryDir folder(quickFolder());
                const QString file = folder.filePath(u"note.md"_s);
                QFile::remove(file);
                QVERIFY(FileWriter::create(file, "old"));
                // The second name lies beside the folder, so the texts found in the folder don't
                // include it. The temporary folder doesn't take it along either, which is why each
                // round removes it.
                if (kind % 2 == 1)
                    QCOMPARE(::link(QFile::encodeName(file).constData(), QFile::encodeName(folder.path() + u".linked"_s).constData()), 0);
                QSet<QByteArray> written;
                QSet<QByteArray> replaced;
                // Way 0 removes the file and makes a new one, way 1 writes it in place, and way 2
                // only removes it. What the file said just before is noted as replaced, as it went
                // by the will of somebody else and needn't be found later.
                const auto act = [&](int way, const QByteArray &text) {
                    replaced.insert(contents(file));
                    if (way != 1) // else in place
                        QFile::remove(file);
                    QFile other(file);
                    if (way == 2 || !other.open(QIODevice::WriteOnly))
                        return;
                    other.write(text);
                    written.insert(text);
                };
                int calls = 0;
                SystemCalls::before = [&] {
                    ++calls;
                    // Where both numbers are the same, both changes happen at one moment, the
                    // second right after the first.
                    if (calls == first)
                        act(kind / 2 % 3, "one");
                    if (calls == second)
                        act(kind / 6, "two");
                };
                const auto saved = FileWriter::write(file, "saved", {}, "old");
                // The hook refers to variables of this round, so it must be gone before they are,
                // and before the checks below touch the files.
                SystemCalls::before = nullptr;
                if (saved)
                    written.insert("saved");
                moments = std::max(moments, calls);
                QFile::remove(folder.path() + u".linked"_s);
                const QString place = u"kind %1, calls %2 and %3 of %4"_s.arg(kind).arg(first).arg(second).arg(calls);
                // Holds only if each text in written is found. If the save had covered "one"
                // unseen, "one" would be neither in the folder nor among the replaced texts.
                QVERIFY2((find(folder.path()) + replaced).contains(written), qPrintable(place));
                QVERIFY2(saved || saved.error().code == FileError::ChangedSince, qPrintable(place + u": error %1"_s.arg(saved ? 0 : saved.error().code)));
            }
        }
    }

    /// Somebody writes the file during a save, and somebody moves it then.
    void aFileThatMovesDuringASaveStaysOne()
    {
        // The move comes strictly after the writing, so the pairs are 1 2, 1 3 and so on up to the
        // last call, then 2 3. The 2 in calls only lets the first round begin.
        for (int first = 1, second = 2, calls = 2; first < calls; second < calls ? ++second : second = ++first + 1) {
            const QTemporaryDir folder(quickFolder());
            const QString file = folder.filePath(u"note.md"_s);
            QVERIFY(FileWriter::create(file, "old"));
            calls = 0;
            SystemCalls::before = [&] {
                if (++calls == first) {
                    overwrite(file + u'2', "theirs");
                    // Unlike QFile::rename(), std::rename() replaces a file that has the name
                    // already, so another file with "theirs" takes the place in one step.
                    std::rename(qPrintable(file + u'2'), qPrintable(file));
                }
                if (calls == second)
                    QFile::rename(file, folder.filePath(u"moved.md"_s));
            };
            (void)FileWriter::write(file, "saved", {}, "old");
            SystemCalls::before = nullptr;
            // If the save ended before the second moment, nothing was moved and there is nothing
            // to compare. Otherwise one file must be left; a "saved" beside the moved one would
            // make two of one note.
            if (calls >= second)
                QCOMPARE(texts(folder.path()), QByteArrayList{"theirs"});
        }
    }

    /// Some programs move a file aside before they write it anew, and remove the old one then.
    void whatOthersWroteDoesNotGoWithABackup()
    {
        // One name that people see, one hidden, and one in a hidden folder, which has to be made
        // before anything can be moved there.
        for (const QString &name : {u"note.md~"_s, u".note.md"_s, u".versions/note~1.md"_s}) {
            for (int first = 1, second = 2, calls = 2; first < calls; second < calls ? ++second : second = ++first + 1) {
                const QTemporaryDir folder(quickFolder());
                const QString file = folder.filePath(u"note.md"_s);
                QDir(folder.path()).mkdir(u".versions"_s);
                QVERIFY(FileWriter::create(file, "old"));
                calls = 0;
                // Says whether the file still read "theirs" when it was moved aside. If so, the
                // other program removed that text itself with its backup. If not, the save had put
                // it elsewhere and must bring it back. It starts as true for rounds that end
                // before the move.
                bool isSeen = true;
                SystemCalls::before = [&] {
                    if (++calls == first)
                        overwrite(file, "theirs");
                    if (calls == second) {
                        isSeen = contents(file) == "theirs";
                        QFile::rename(file, folder.filePath(name));
                    }
                };
                (void)FileWriter::write(file, "saved", {}, "old");
                SystemCalls::before = nullptr;
                QFile::remove(folder.filePath(name));
                QVERIFY2(isSeen || texts(folder.path()).contains("theirs"), QByteArray::number(first) + ' ' + QByteArray::number(second));
            }
        }
    }

    /// From any system call of a save on, for some calls or for longer.
    void aDriveThatFailsForAWhileKeepsNothingElse()
    {
        // The folders are kept until the end, since another thread may still be removing leftovers
        // in them after the save has returned.
        std::vector<std::unique_ptr<QTemporaryDir>> folders;
        int calls = 1, first = 1, length = 0;
        SystemCalls::before = [&, here = QThread::currentThread()] { // what is left is removed in another one
            // With first = 3 and length = 2, calls 3 and 4 fail and call 5 works again. A length
            // of 0 switches the failures off, so that opening and reading files between saves
            // isn't disturbed.
            if (QThread::currentThread() == here && length > 0)
                SystemCalls::failing = ++calls >= first && calls < first + length ? SystemCalls::Everything : SystemCalls::Nothing;
        };
        for (const int some : {1, 2, 3, 5, 1000}) {
            // Goes one call beyond the last, so each length also gets a round in which nothing
            // fails.
            for (calls = 1, first = 1; first <= calls + 1; ++first) {
                folders.push_back(std::make_unique<QTemporaryDir>(quickFolder()));
                const QString file = folders.back()->filePath(u"note.md"_s);
                QVERIFY(FileWriter::create(file, "old"));
                calls = 0;
                length = some;
                const bool isSaved = bool(FileWriter::write(file, "saved", {}, "old"));
                length = 0;
                SystemCalls::failing = SystemCalls::Nothing;
                const QByteArray text = contents(file);
                // A save may report an error although the new text is in place, but it may not
                // report success while the old one is still there. A mixture or an empty file is
                // wrong in either case.
                QVERIFY2(text == "saved" || (text == "old" && !isSaved), text + QByteArray::number(first) + ' ' + QByteArray::number(some));
            }
        }
        for (const auto &folder : folders)
            QTRY_COMPARE_WITH_TIMEOUT(QDir(folder->path()).entryList(everything), QStringList(u"note.md"_s), 20'000);
        SystemCalls::before = nullptr;
    }

    /// Somebody writes the file during a save, and right after that the drive fails, or only its answers are lost.
    void whatOthersWroteBeforeTheDriveFailedStays()
    {
        std::vector<std::unique_ptr<QTemporaryDir>> folders;
        QString file;
        int calls = 0, moment = 0, delay = 0, length = 0;
        SystemCalls::before = [&, here = QThread::currentThread()] { // what is left is removed in another one
            if (QThread::currentThread() != here || length == 0)
                return;
            QFile other(file);
            if (++calls == moment && other.open(QIODevice::WriteOnly))
                other.write("theirs");
            // With moment = 4 and delay = 2, the file is written at call 4 and the failures begin
            // at call 6. A length of 2 then lets calls 6 and 7 fail.
            const int since = calls - moment - delay;
            SystemCalls::failing = since >= 0 && since < length ? SystemCalls::Everything : SystemCalls::Nothing;
        };
        // The remainder by 2 says whether the drive obeys in spite of its errors, kind / 2 % 3
        // picks how long it fails and kind / 6 how many calls later that begins. Kind 23 obeys,
        // fails for 1000 calls and begins 3 calls after the writing.
        for (int kind = 0; kind < 2 * 3 * 5; ++kind) {
            SystemCalls::obeys = kind % 2 == 1;
            delay = kind / 6;
            for (moment = 1;; ++moment) {
                folders.push_back(std::make_unique<QTemporaryDir>(quickFolder()));
                file = folders.back()->filePath(u"note.md"_s);
                QVERIFY(FileWriter::create(file, "old"));
                calls = 0;
                length = std::array{1, 2, 1000}[kind / 2 % 3];
                (void)FileWriter::write(file, "saved", {}, "old");
                length = 0;
                SystemCalls::failing = SystemCalls::Nothing;
                if (calls < moment) // the save was over
                    break;
            }
            // In the last round the save ended before anybody else wrote, so its folder can't hold
            // "theirs" and would fail the check below.
            folders.pop_back();
        }
        SystemCalls::obeys = false;
        for (const auto &folder : folders) {
            const QDir there(folder->path());
            // The hidden leftovers have to go first, as a text may still be on its way back to a
            // visible name until then.
            QTRY_COMPARE_WITH_TIMEOUT(there.entryList({u".*"_s}, everything), QStringList(), 20'000);
            QSet<QByteArray> found;
            for (const QString &name : there.entryList(everything))
                found.insert(contents(there.filePath(name)));
            // "old" was written over by somebody else and may not return. "saved" may lie beside
            // "theirs", so it isn't looked at.
            QVERIFY2(found.contains("theirs") && !found.contains("old"), found.values().join(' '));
        }
        SystemCalls::before = nullptr;
    }

    /// The drive does what it is asked, but every answer is an error. Then it takes no changes any more, and the program ends.
    void whatADriveHidesComesBackAtTheNextStart()
    {
        // Kinds 0 and 1 let the renames answer with errors from the first call on, kinds 2 and 3
        // everything from the chosen moment on. Even kinds replace the file, odd ones remove it.
        for (int kind = 0; kind < 2 * 2; ++kind) {
            for (int moment = 1, calls = 0;; ++moment) {
                const QTemporaryDir folder(quickFolder());
                const QString file = folder.filePath(u"note.md"_s);
                QVERIFY(FileWriter::create(file, "old"));
                calls = 0;
                SystemCalls::before = [&, here = QThread::currentThread()] {
                    if (QThread::currentThread() == here && ++calls == moment)
                        overwrite(file, "theirs");
                    if (kind < 2 || calls >= moment)
                        SystemCalls::failing = kind < 2 ? SystemCalls::Renames : SystemCalls::Everything;
                };
                SystemCalls::obeys = true;
                replaceOrRemove(kind % 2 == 0, file);
                SystemCalls::before = nullptr;
                SystemCalls::obeys = false;
                // The first cleaning meets a drive that refuses to change names. It may not give
                // up the hidden text for that, as the second cleaning, on a working drive, has to
                // bring it back.
                SystemCalls::failing = SystemCalls::Names;
                SystemCalls::error = EROFS;
                TemporaryItem::removeLeftovers(folder.path());
                SystemCalls::failing = SystemCalls::Nothing;
                SystemCalls::error = EIO;
                // Comes after the switches are set back, so that leaving the loop here doesn't
                // pass the failures on to the next round or test.
                if (calls < moment) // it was over
                    break;
                TemporaryItem::removeLeftovers(folder.path());
                QVERIFY2(texts(folder.path()).contains("theirs"), QByteArray::number(kind) + ' ' + QByteArray::number(moment));
            }
        }
    }

    /// At any moment, and at any moment before, somebody else wrote the file.
    void whatAKilledProcessHidesComesBackAtTheNextStart()
    {
        for (const bool replaces : {true, false}) {
            int killed = 1;
            // Each round ends the process one call later. When no child was ended early any more,
            // the work was over before that call and the loop stops.
            for (int end = 1; killed > 0; ++end) {
                killed = 0;
                // Calls are counted from 1, so moment 0 means that nobody else wrote. Where moment
                // and end are the same, the other text is written first and the process ends right
                // after it.
                for (int moment = 0; moment <= end; ++moment) {
                    const QTemporaryDir folder(quickFolder());
                    // The sign takes three bytes in UTF-8, so this name has 80 * 3 + 3 = 243
                    // bytes. Linux file systems commonly allow 255, which leaves little room for a
                    // longer name made from it.
                    const QString file = folder.filePath((replaces ? QString(u"note.md"_s) : QString(80, u'長') + u".md"_s));
                    QVERIFY(FileWriter::create(file, "old"));
                    const QByteArray answer = ChildProcess::ask([&] {
                        int calls = 0;
                        SystemCalls::before = [&] {
                            if (++calls == moment)
                                overwrite(file, "theirs");
                            // Ends the process at once, without destructors or other tidying up,
                            // so only what is on the drive can help at the next start.
                            if (calls == end)
                                ::_exit(0);
                        };
                        replaceOrRemove(replaces, file);
                        return QByteArray("over");
                    });
                    if (answer == "over")
                        continue;
                    ++killed;
                    TemporaryItem::removeLeftovers(folder.path());
                    const QByteArrayList found = texts(folder.path());
                    const QByteArray place = found.join(' ') + QByteArray::number(moment) + ' ' + QByteArray::number(end);
                    // If nobody else wrote, one file may be left or none, as a removal may have
                    // got through, but never two. Otherwise the other text must be there, and the
                    // one it replaced must not.
                    QVERIFY2(moment == 0 ? found.size() <= 1 : found.contains("theirs") && !found.contains("old"), place);
                    QCOMPARE(QDir(folder.path()).entryList({u".*"_s}, everything), QStringList());
                }
            }
        }
    }

    /// As a shell does it, which opens the file and then starts the program that writes into it.
    void whatIsAppendedMeanwhileStays()
    {
        const QTemporaryDir folder(quickFolder());
        const QString file = folder.filePath(u"note.md"_s);
        int moments = 1;
        for (int first = 1; first <= moments; ++first) {
            // Goes one beyond the last call, which stands for a program that writes only after the
            // save has returned.
            for (int second = first; second <= moments + 1; ++second) {
                QFile::remove(file);
                QVERIFY(FileWriter::create(file, "old"));
                QFile other(file);
                int calls = 0;
                SystemCalls::before = [&] {
                    ++calls;
                    // Must not make a new file, so the old one has to be found under its name at
                    // each moment of the save; otherwise " more" is never written and the check
                    // below fails. Without a buffer the text arrives at the chosen call and not
                    // when the file is closed.
                    if (calls == first)
                        other.open(QIODevice::Append | QIODevice::ExistingOnly | QIODevice::Unbuffered);
                    if (calls == second && other.isOpen())
                        other.write(" more");
                };
                const auto saved = FileWriter::write(file, "saved", {}, "old");
                SystemCalls::before = nullptr;
                moments = calls;
                if (second > calls && other.isOpen())
                    other.write(" more");
                other.close();
                const QByteArray text = contents(file);
                // An open file stays the one that was opened, even if its name goes to another. A
                // save that only swapped the two would leave " more" in the file nobody sees.
                QVERIFY2(text == (saved ? "saved more" : "old more"), text + QByteArray::number(first) + ' ' + QByteArray::number(second));
                QCOMPARE(QDir(folder.path()).entryList(everything), QStringList(u"note.md"_s));
            }
        }
    }

    /// A program that watches the folder may write the file at once, within one tick of the file system's clock.
    void aChangeRightAfterASaveHasAnotherDate()
    {
        const QTemporaryDir folder(quickFolder());
        const QString file = folder.filePath(u"note.md"_s);
        // Whether both writes fall into one tick is chance, so it is tried 200 times. With equal
        // dates, whoever compares only dates would take the changed file for the saved one.
        for (int round = 0; round < 200; ++round) {
            const auto saved = FileWriter::write(file, "saved");
            QCOMPARE(FileDates::modified(file), *saved);
            QFile other(file);
            QVERIFY(other.open(QIODevice::WriteOnly));
            other.write("changed");
            // The text may wait in the buffer until here, so the date is looked at only after
            // closing.
            other.close();
            QVERIFY(FileDates::modified(file) != *saved);
        }
    }

    void aNewFileReplacesNothing()
    {
        QTemporaryDir folder;
        QFile halfWritten(folder.filePath(u".~vantu-abcdefgh"_s)); // by another program, which goes on with it
        // The lock is held while create() works in the same folder, as a sign that the file is
        // still in use.
        QVERIFY(halfWritten.open(QIODevice::WriteOnly) && ::flock(halfWritten.handle(), LOCK_EX) == 0);
        const QString file = folder.filePath(u"a.b.md"_s);
        QVERIFY(FileWriter::create(file, "one"));
        // Succeeds only if the file is still there, so it also shows that create() has left it
        // alone.
        QVERIFY(halfWritten.remove());
        QCOMPARE(FileWriter::create(file, "two").error().code, EEXIST);
        // The number goes before the last ending, not before the first dot.
        QCOMPARE(FileWriter::create(file, "two", NameTaken::Number)->file, folder.filePath(u"a.b 2.md"_s));
        QVERIFY(QFile::setPermissions(file, QFile::ReadOwner)); // a copy of what is private is private, and may be changed
        const auto copy = FileWriter::create(file, "two", NameTaken::Number, {}, FileWriter::Durable::Now, FileWriter::rights(file));
        // The mask leaves out the digit for the current user, which depends on who runs the test.
        // Owner, group and others remain.
        QCOMPARE(QFile::permissions(copy->file) & 0xf0ff, QFile::ReadOwner | QFile::WriteOwner);
        QCOMPARE(contents(file), "one");
        QCOMPARE(FileWriter::write(folder.filePath(u"none/a.md"_s), "x").error().code, ENOENT);
        QCOMPARE(FileWriter::write(folder.path(), "x").error().code, EISDIR);
        // The file and its two numbered copies; the refused saves and the one under the taken name
        // may have left nothing behind.
        QCOMPARE(QDir(folder.path()).entryList(everything).size(), 3);
    }
};

// Needs no display, as it sets up an application without a user interface.
QTEST_GUILESS_MAIN(FileWriterTest)
#include "FileWriterTest.moc"
