/*
 * Runs the file operations on real temporary folders and compares what is there afterwards with a
 * list of strings. `Tree` makes files from such a list and reads them back into one, so a test can
 * show in one comparison what moved, what stayed and whose contents lie where. The switches of
 * `SystemCalls` stand in for odd drives and for others who write at a bad moment. They belong to
 * the whole process, so a test that sets them here has to put them back, while a child process
 * takes its own with it.
 */
#include "base/FileDates.h"
#include "base/FileMover.h"
#include "base/FileReference.h"
#include "base/FileTrash.h"
#include "base/FolderCopy.h"
#include "base/FolderMaking.h"
#include "base/FileWriter.h"
#include "base/PathCheck.h"
#include "tests/base/ChildProcess.h"
#include "tests/base/SystemCalls.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>
#include <QThread>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// `System` is needed for broken links, which `QDir` leaves out otherwise.
constexpr auto everything = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;

/// A folder with these files; each holds its first path. "a -> b" is a link.
class Tree {
public:
    explicit Tree(const QStringList &items, const QString &place = {})
        : root(place.isEmpty() ? folder.path() : place)
    {
        // Missing parent folders are made on the way, so the items may come in any order. The
        // target of a link is stored as given and so counts from the link's own folder; it needn't
        // exist.
        for (const QString &item : items) {
            const QStringList link = item.split(u" -> "_s);
            const QString path = at(link.first());
            QDir().mkpath(QFileInfo(path).path());
            if (link.size() == 2)
                QFile::link(link.last(), path);
            else if (item.endsWith(u'/'))
                QDir().mkpath(path);
            else
                write(path, item.toUtf8());
        }
    }

    QString at(const QString &item) const { return root + u'/' + item; }

    /// Everything there is: "path" for an untouched file, "path=contents" for others, "path/" for an empty folder.
    QStringList items(const QString &below = {}) const
    {
        QStringList found;
        const QString prefix = below.isEmpty() ? below : below + u'/';
        // Sorted by name, so the expected lists have to be in that order, with capitals before
        // small letters.
        for (const QFileInfo &info : QDir(at(below)).entryInfoList(everything, QDir::Name)) {
            const QString item = prefix + info.fileName();
            // Links are asked for first, because `isDir` follows them: a link to a folder would be
            // listed with that folder's contents, and one that leads back up would never end.
            if (info.isSymLink()) {
                found.append(item + u" -> "_s + QFile(info.filePath()).symLinkTarget().remove(root + u'/'));
            } else if (info.isDir()) {
                const QStringList inside = items(item);
                found += inside.isEmpty() ? QStringList{item + u'/'} : inside;
            } else {
                QFile file(info.filePath());
                const QString text = file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : u"(unreadable)"_s;
                // As a file is created with its path as contents, a moved one shows where it came
                // from: "x/y/a.md=a.md".
                found.append(text == item ? item : item + u'=' + text);
            }
        }
        return found;
    }

    static void write(const QString &path, const QByteArray &text)
    {
        // Replaces what the file held before. The folder has to exist, or nothing is written.
        QFile file(path);
        if (file.open(QIODevice::WriteOnly))
            file.write(text);
    }

private:
    // Has to stand before `root`: members are initialised in the order of their declaration, and
    // `root` takes its path from here.
    QTemporaryDir folder;

public:
    const QString root;
};

} // namespace

class FileMoverTest : public QObject {
    Q_OBJECT

private slots:
    void moves_data()
    {
        QTest::addColumn<QStringList>("before");
        QTest::addColumn<QString>("from");
        QTest::addColumn<QString>("to");
        QTest::addColumn<int>("error");
        QTest::addColumn<QStringList>("after");
        // An `error` of 0 means that the move succeeds. Where it fails, `after` repeats `before`,
        // as a refused move may leave no trace.
        const auto row = [](const char *name, const QStringList &before, const QString &from, const QString &to, int error, const QStringList &after) {
            QTest::newRow(name) << before << from << to << error << after;
        };
        row("into a missing folder", {u"a.md"_s}, u"a.md"_s, u"x/y/a.md"_s, 0, {u"x/y/a.md=a.md"_s});
        row("taken", {u"a"_s, u"b"_s}, u"a"_s, u"b"_s, EEXIST, {u"a"_s, u"b"_s});
        row("taken by an empty folder", {u"a/"_s, u"b/"_s}, u"a"_s, u"b"_s, EEXIST, {u"a/"_s, u"b/"_s});
        // A test for existence that follows links would find this name free, and the link would be
        // lost.
        row("taken by a broken link", {u"a"_s, u"b -> none"_s}, u"a"_s, u"b"_s, EEXIST, {u"a"_s, u"b -> none"_s});
        row("a folder into itself", {u"a/x"_s}, u"a"_s, u"a/b/a"_s, FileError::IntoItself, {u"a/x"_s});
        row("a folder into itself by a link", {u"a/x"_s, u"b -> a"_s}, u"a"_s, u"b/a"_s, FileError::IntoItself, {u"a/x"_s, u"b -> a"_s});
        // The link itself moves, not its folder. Its stored target "a" now counts from inside `a`,
        // hence "a/a".
        row("a link into its folder", {u"a/x"_s, u"b -> a"_s}, u"b"_s, u"a/b"_s, 0, {u"a/b -> a/a"_s, u"a/x"_s});
        row("onto itself", {u"a"_s}, u"a"_s, u"a"_s, 0, {u"a"_s});
        // The new name differs from the old one in case alone, so the file is not in its own way.
        // With a second file of that name, as in the next row, it is taken.
        row("other case", {u"plan.md"_s}, u"plan.md"_s, u"Plan.md"_s, 0, {u"Plan.md=plan.md"_s});
        row("other case, taken", {u"plan"_s, u"Plan"_s}, u"plan"_s, u"Plan"_s, EEXIST, {u"Plan"_s, u"plan"_s});
        // Names that differ in case alone count as the same, even where the file system would keep
        // both.
        row("taken in other case", {u"a"_s, u"Plan.md"_s}, u"a"_s, u"plan.md"_s, EEXIST, {u"Plan.md"_s, u"a"_s});
        // "ハ" with a combining mark and the single character "パ" are the same name, though their
        // bytes differ.
        row("taken, composed otherwise", {u"a"_s, u"ハ\u309Aン/x"_s}, u"a"_s, u"パン"_s, EEXIST, {u"a"_s, u"ハ\u309Aン/x"_s});
        row("from beside a twin", {u"plan.md"_s, u"Plan.md"_s}, u"plan.md"_s, u"b.md"_s, 0, {u"Plan.md"_s, u"b.md=plan.md"_s});
        row("nothing there", {u"a"_s}, u"b"_s, u"c"_s, ENOENT, {u"a"_s});
    }

    void moves()
    {
        QFETCH(QStringList, before);
        QFETCH(QString, from);
        QFETCH(QString, to);
        QFETCH(int, error);
        QFETCH(QStringList, after);
        const Tree tree(before);
        const auto result = FileMover::move(tree.at(from), tree.at(to));
        QCOMPARE(result ? 0 : result.error().code, error);
        if (result)
            QCOMPARE(*result, tree.at(to));
        QCOMPARE(tree.items(), after);
    }

    void aNameThatIsTooLongIsCut()
    {
        const Tree tree({u"a.md"_s, u"b.md"_s});
        // A name may have 255 bytes, and "長" takes 3, so 100 of them are too long. 82 of them, "…"
        // and ".md" make 246 + 3 + 3 = 252, which leaves room for " 2". With 83, the number would
        // bring it to 257.
        const QString wanted = tree.at(u"長"_s.repeated(100) + u".md"_s), cut = u"長"_s.repeated(82) + u"…"_s;
        QCOMPARE(FileMover::move(tree.at(u"a.md"_s), wanted).error().code, ENAMETOOLONG);
        const auto first = FileMover::move(tree.at(u"a.md"_s), wanted, NameTaken::Number);
        QVERIFY(first);
        QCOMPARE(*first, tree.at(cut + u".md"_s));
        // The file already has the name that the wish is cut to, and it isn't numbered because of
        // itself.
        QCOMPARE(*FileMover::move(*first, wanted, NameTaken::Number), *first);
        const auto second = FileWriter::create(wanted, "b", NameTaken::Number);
        QVERIFY(second);
        QCOMPARE(second->file, tree.at(cut + u" 2.md"_s));
    }

    void aMergeListsWhatItMoved()
    {
        const QStringList before = {u"in/Work/a.md"_s, u"in/Work/sub/b.md"_s, u"in/Work/y"_s, u"out/Work/a.md"_s, u"out/Work/sub/c.md"_s, u"out/Work/z"_s};
        const Tree tree(before);
        // Once `b.md` has left, a new file appears in its old folder, which then can't be removed
        // as empty. The merge has to leave that file alone and still succeed.
        SystemCalls::before = [&tree] {
            if (!QFile::exists(tree.at(u"in/Work/sub/b.md"_s)))
                Tree::write(tree.at(u"in/Work/sub/late"_s), "written meanwhile");
        };
        const auto merge = FileMover::merge(tree.at(u"in/Work"_s), tree.at(u"out/Work"_s));
        SystemCalls::before = nullptr;
        QVERIFY(!merge.error);
        // `rmdir` takes empty folders only, so this also shows that nothing but the late file was
        // left behind.
        QVERIFY(QFile::remove(tree.at(u"in/Work/sub/late"_s)) && QDir().rmdir(tree.at(u"in/Work/sub"_s)) && QDir().rmdir(tree.at(u"in/Work"_s)));
        QCOMPARE(tree.items(), (QStringList{u"in/"_s, u"out/Work/a 2.md=in/Work/a.md"_s, u"out/Work/a.md"_s,
                                            u"out/Work/sub/b.md=in/Work/sub/b.md"_s, u"out/Work/sub/c.md"_s, u"out/Work/y=in/Work/y"_s, u"out/Work/z"_s}));
        // Taken back from the last move to the first. The source folders are gone by now, and
        // `move` makes them again.
        for (qsizetype i = merge.moved.size(); i-- > 0;)
            QVERIFY(FileMover::move(merge.moved[i].to, merge.moved[i].from));
        QCOMPARE(tree.items(), before);
    }

    void racingMoversLoseNothing_data()
    {
        QTest::addColumn<bool>("isOldFileSystem");
        QTest::addColumn<bool>("isOldServer");
        QTest::newRow("the system's own way") << false << false;
        QTest::newRow("a file system that only knows to replace") << true << false;
        QTest::newRow("a server that renames only to free names") << false << true;
    }

    void racingMoversLoseNothing()
    {
        QFETCH(bool, isOldFileSystem);
        QFETCH(bool, isOldServer);
        constexpr int rounds = 300;
        const Tree tree({u"one/"_s, u"two/"_s, u"three/"_s, u"goal/"_s});
        const QStringList runners = {u"one"_s, u"two"_s, u"three"_s};
        QList<pid_t> children;
        for (const QString &runner : runners) {
            // Each text names its runner and round, such as "one17", so that all 900 can be told
            // apart later.
            for (int i = 0; i < rounds; ++i)
                Tree::write(tree.at(runner + u"/%1"_s.arg(i)), (runner + QString::number(i)).toUtf8());
        }
        for (const QString &runner : runners) {
            children.append(ChildProcess::start([&] {
                // Set after the fork, so it holds for this child alone.
                SystemCalls::isOldServer = isOldServer;
                // The exit code tells what went wrong: 2 when the file system couldn't be
                // imitated, 1 when a move failed. `_exit` runs no destructors, so a child doesn't
                // delete the folder that the others still work in.
                if (isOldFileSystem && !ChildProcess::forbidRenameWithoutReplacing())
                    ::_exit(2);
                for (int i = 0; i < rounds; ++i) {
                    if (!FileMover::move(tree.at(runner + u"/%1"_s.arg(i)), tree.at(u"goal/%1.md"_s.arg(i)), NameTaken::Number))
                        ::_exit(1);
                }
            }));
        }
        for (const pid_t child : std::as_const(children)) {
            int status = -1;
            ::waitpid(child, &status, 0);
            // 0 stands for a normal end with code 0; a child that was killed gives another status.
            QCOMPARE(status, 0);
        }
        QSet<QString> texts;
        const QStringList items = tree.items(u"goal"_s);
        for (const QString &item : items)
            texts.insert(item.section(u'=', 1));
        // The number of files shows that none was replaced, and the number of different texts that
        // none is there twice in place of another.
        QCOMPARE(items.size(), 3 * rounds);
        QCOMPARE(texts.size(), 3 * rounds);
        // Three runners want "goal/0.md", so the last of them has to end up with the number 3.
        QVERIFY(QFileInfo::exists(tree.at(u"goal/0 3.md"_s)));
    }

    /// It does all that it is asked, and answers one call with an error.
    void aDriveThatLosesAnAnswerLosesNoFile()
    {
        // Each round lets one call fail, the first in round 1, the second in round 2 and so on. If
        // a move makes five calls, round 6 meets no failure, counts 5 and is the last.
        for (const auto &[isNetworkDrive, isOldServer] : {std::pair(false, false), {true, false}, {false, true}}) {
            int moment = 0, calls = 0;
            do {
                // A fresh tree for each round, as the round before may have moved the file.
                const Tree tree({u"a.md"_s});
                SystemCalls::isNetworkDrive = isNetworkDrive;
                SystemCalls::isOldServer = isOldServer;
                SystemCalls::obeys = true;
                ++moment;
                calls = 0;
                SystemCalls::before = [&] { SystemCalls::failing = ++calls == moment ? SystemCalls::Everything : SystemCalls::Nothing; };
                (void)FileMover::move(tree.at(u"a.md"_s), tree.at(u"b.md"_s));
                // Put back before the tree is read, so that the check itself meets no failure.
                SystemCalls::before = nullptr;
                SystemCalls::failing = SystemCalls::Nothing;
                SystemCalls::obeys = SystemCalls::isNetworkDrive = SystemCalls::isOldServer = false;
                const QStringList items = tree.items();
                // The file may be at either place, or at both, but has to be whole in one of them.
                QVERIFY2(items.contains(u"a.md"_s) || items.contains(u"b.md=a.md"_s), qPrintable(items.join(u' ')));
            } while (calls >= moment);
        }
    }

    void movesFoldersToAnotherDisk()
    {
        const Tree tree({u"disk/"_s, u"full/"_s, u"a/x.md"_s, u"a/sub/y"_s, u"a/link -> ../none"_s, u"b.md"_s});
        // Read before the move, as the copy on the other disk has to carry the same dates.
        const auto dates = FileDates::of(tree.at(u"a/x.md"_s));
        // The disk is mounted in a child, so it is gone with it and this process never sees it.
        // The checks in there can't use the macros of the test, and answer with a text instead.
        const QByteArray answer = ChildProcess::ask([&]() -> QByteArray {
            if (!ChildProcess::mountSmallDisk(tree.at(u"disk"_s), "size=300k"))
                return "no disk";
            // A rename can't cross from one disk to another, so the folder has to be copied and
            // then removed.
            const auto place = FileMover::move(tree.at(u"a"_s), tree.at(u"disk/a"_s));
            if (!place || FileDates::of(tree.at(u"disk/a/x.md"_s)) != dates)
                return "not moved, or other dates";
            // 1,000,000 bytes don't fit on a disk of 300k, neither as a file nor within a folder.
            for (const QString &name : {u"big"_s, u"full/big"_s})
                Tree::write(tree.at(name), QByteArray(1'000'000, 'x'));
            Tree::write(tree.at(u"full/a"_s), "copied before there is no more room");
            if (const auto full = FileMover::move(tree.at(u"big"_s), tree.at(u"disk/big"_s)); full || full.error().code != ENOSPC)
                return "the disk isn't full";
            // The list takes in the disk too, so a half-made copy there would show as well as a
            // file missing from the source.
            const QStringList before = tree.items();
            if (FileMover::move(tree.at(u"full"_s), tree.at(u"disk/full"_s)) || tree.items() != before)
                return "a folder was moved in part";
            // Tidied for the list at the end, where `big` appears with its one remaining byte.
            QDir(tree.at(u"full"_s)).removeRecursively();
            QFile(tree.at(u"big"_s)).resize(1);

            // Somebody writes as soon as the copy is there.
            Tree::write(tree.at(u"note"_s), "early");
            SystemCalls::before = [&] {
                QThread::msleep(10); // later dates are others
                // The source changes between its copying and its removal. The mover has to notice
                // and keep it, whatever it answers, so the result is ignored and only the late
                // text counts.
                if (QFile::exists(tree.at(u"disk/note"_s)) && QFile::exists(tree.at(u"note"_s)))
                    Tree::write(tree.at(u"note"_s), "late");
            };
            (void)FileMover::move(tree.at(u"note"_s), tree.at(u"disk/note"_s));
            SystemCalls::before = nullptr;
            if (!tree.items().contains(u"note=late"_s))
                return "what was written last is gone";
            QFile::remove(tree.at(u"note"_s));
            QFile::remove(tree.at(u"disk/note"_s));
            return tree.items().join(u' ').toUtf8();
        });
        // Some systems don't let an ordinary user mount anything, not even in a namespace of his
        // own.
        if (answer == "no disk")
            QSKIP("No disk may be mounted here");
        // The link was copied as it stood: "../none" now counts from `disk/a` and means
        // `disk/none`.
        QCOMPARE(answer, "b.md big=x disk/a/link -> disk/none disk/a/sub/y=a/sub/y disk/a/x.md=a/x.md");
    }

    void copies()
    {
        const Tree tree({u"a/x.md"_s, u"a/sub/y"_s, u"a/link -> x.md"_s, u"b -> a"_s});
        const FileTime old{1'000'000'001};
        // A date long past can't be mistaken for the time of copying.
        QVERIFY(FileDates::setModified(tree.at(u"a/x.md"_s), old));
        QVERIFY(FileDates::setModified(tree.at(u"a/sub"_s), old));
        QCOMPARE(*FolderCopy::copy(tree.at(u"a"_s), tree.at(u"a"_s), NameTaken::Number), tree.at(u"a 2"_s));
        QCOMPARE(FileNames::freeFile(tree.at(u"a\0b"_s)), tree.at(u"ab"_s)); // and doesn't look for ever
        // The link's target is relative, so in the copy it leads to the copy's own `x.md`.
        QCOMPARE(tree.items(u"a 2"_s), (QStringList{u"a 2/link -> a 2/x.md"_s, u"a 2/sub/y=a/sub/y"_s, u"a 2/x.md=a/x.md"_s}));
        QCOMPARE(FileDates::modified(tree.at(u"a 2/x.md"_s)), old);
        // Files put into a folder change its date, so the copier has to set this one after the
        // contents.
        QCOMPARE(FileDates::modified(tree.at(u"a 2/sub"_s)), old);
        QCOMPARE(FileDates::of(tree.at(u"a 2/x.md"_s)), FileDates::of(tree.at(u"a/x.md"_s)));
        const QStringList before = tree.items();
        QCOMPARE(FolderCopy::copy(tree.at(u"a"_s), tree.at(u"a 2"_s)).error().code, EEXIST);
        // `b` leads to `a`, so the goal lies inside the folder to be copied, though the path
        // doesn't look so.
        QCOMPARE(FolderCopy::copy(tree.at(u"a"_s), tree.at(u"b/sub/a"_s)).error().code, FileError::IntoItself);
        QCOMPARE(FolderCopy::copy(tree.root, tree.at(u"copy"_s)).error().code, FileError::IntoItself);
        // The refused copies left nothing behind, not even the missing folders on the way.
        QCOMPARE(tree.items(), before);
    }

    void findsAMovedFile()
    {
        const Tree tree({u"a.md"_s, u"x/b.md"_s});
        const auto reference = FileReference::to(tree.at(u"a.md"_s));
        if (!reference)
            QSKIP("This file system has no birth times");
        // New folder and new name at once, so the path is of no help in finding it.
        QVERIFY(QFile::rename(tree.at(u"a.md"_s), tree.at(u"x/c.md"_s)));
        QCOMPARE(reference->find(tree.root), tree.at(u"x/c.md"_s));
        QVERIFY(!reference->isAt(tree.at(u"x/b.md"_s)));
        QVERIFY(QFile::remove(tree.at(u"x/c.md"_s)));
        // A new file often gets the inode number of one just deleted. By that number alone it
        // would pass for the lost file, so the time of birth has to differ too.
        Tree::write(tree.at(u"new.md"_s), "often the same number");
        QCOMPARE(reference->find(tree.root), std::nullopt);
    }

    void trashKeepsTheFile()
    {
        const Tree tree({u"a.md"_s});
        // A link goes to the trash by itself; the file that it leads to has to stay.
        QVERIFY(QFile::link(u"a.md"_s, tree.at(u"link.md"_s)));
        const auto link = FileTrash::moveToTrash(tree.at(u"link.md"_s));
        QVERIFY(link && QFile::remove(*link));
        QCOMPARE(tree.items(), QStringList{u"a.md"_s});
        const auto place = FileTrash::moveToTrash(tree.at(u"a.md"_s));
        QVERIFY(place);
        QVERIFY(QFileInfo::exists(*place));
        QCOMPARE(tree.items(), QStringList());
        // The trash of Linux desktops keeps files in `files` and, beside it in `info`, a note of
        // the same name with ".trashinfo" that tells where each came from.
        const QFileInfo note(QFileInfo(*place).path() + u"/../info/"_s + QFileInfo(*place).fileName() + u".trashinfo"_s);
        QVERIFY2(note.isAbsolute() && note.exists(), "the file manager couldn't restore it");
        // This is the trash of whoever runs the test, so it is cleared again.
        QVERIFY(QFile::remove(*place) && QFile::remove(note.filePath()));
        QCOMPARE(FileTrash::moveToTrash(tree.at(u"a.md"_s)).error().code, ENOENT);
    }

    void pathsInsideAFolder_data()
    {
        QTest::addColumn<QString>("path");
        QTest::addColumn<bool>("isInside");
        QTest::newRow("below") << u"in/a/b"_s << true;
        // A path is judged by where it would be, so that it can be asked about before the file is
        // made.
        QTest::newRow("not yet there") << u"in/new/er"_s << true;
        QTest::newRow("itself") << u"in/."_s << false;
        QTest::newRow("up and out") << u"in/new/../../out"_s << false;
        // A plain comparison of the beginnings would take "inner" for something in "in".
        QTest::newRow("beside, with the same start") << u"inner/a"_s << false;
        QTest::newRow("by a link out") << u"in/away/x"_s << false;
        // The link's target doesn't exist, but would be outside, and a file made through it would
        // be too.
        QTest::newRow("by a link to what isn't there") << u"in/nowhere/x"_s << false;
        QTest::newRow("by a link in") << u"back/x"_s << true;
        // Such a path leads nowhere, and what can't be followed doesn't count as inside.
        QTest::newRow("links in a circle") << u"in/circle/x"_s << false;
    }

    void pathsInsideAFolder()
    {
        QFETCH(QString, path);
        QFETCH(bool, isInside);
        const Tree tree({u"in/a/"_s, u"out/"_s, u"inner/"_s, u"in/away -> ../out"_s, u"in/nowhere -> ../none"_s, u"back -> in/a"_s, u"in/circle -> circle"_s});
        QCOMPARE(PathCheck::isInside(tree.at(path), tree.at(u"in"_s)), isInside);
    }

    // Names are compared without regard to case or to how a character is composed, and numbers are
    // added so that a name stays within 255 bytes. In the last check, 42 pairs of 6 bytes and "
    // 2.md" would make 257; with 41 pairs it is 251.
    void names()
    {
        const Tree tree({u"か\u3099/Memo.md"_s, u"か\u3099/memo.md"_s, u"Straße.md"_s});
        // Both files in the folder would match; the one with the exact case wins over its twin.
        QCOMPARE(FileNames::find(tree.at(u"が/memo.md"_s)), tree.at(u"か\u3099/memo.md"_s));
        QCOMPARE(FileNames::find(tree.at(u"が/MEMO.md"_s)), tree.at(u"か\u3099/Memo.md"_s));
        QCOMPARE(FileNames::find(tree.at(u"が/None.md"_s)), std::nullopt);
        // The folder is there in its two-character form, so the name is taken and gets a number.
        QCOMPARE(*makeNewFolder(tree.at(u"が"_s)), tree.at(u"が 2"_s));
        QCOMPARE(FileWriter::create(tree.at(u"straße.md"_s), "x", NameTaken::Number)->file, tree.at(u"straße 2.md"_s));
        // The number goes before the last suffix. A dot in the folder's name doesn't count, nor
        // does one that begins the file's name, as in ".profile".
        QCOMPARE(FileNames::numbered(u"/x.y/a.b.md"_s, 2), u"/x.y/a.b 2.md"_s);
        QCOMPARE(FileNames::numbered(u"/x.y/Notes"_s, 10), u"/x.y/Notes 10"_s);
        QCOMPARE(FileNames::numbered(u".profile"_s, 2), u".profile 2"_s);
        // "が" in two characters is 6 bytes and never cut in between.
        QCOMPARE(FileNames::numbered(u"か\u3099"_s.repeated(42) + u".md"_s, 2), u"か\u3099"_s.repeated(41) + u" 2.md"_s);
    }
};

// Runs without a graphical interface, so no display is needed.
QTEST_GUILESS_MAIN(FileMoverTest)
#include "FileMoverTest.moc"
