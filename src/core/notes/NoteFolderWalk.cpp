/*
 * Walks a folder tree and looks at many files in parallel. `forEachItem` has `list` fetch one
 * whole level at a time, then calls `enters` and `visit` one after the other in the caller's
 * thread and gathers the folders that failed; `forEachNote` narrows this to note files.
 * `lookAtEach` works apart from the walk: it cuts its files into runs of the same folder, and each
 * `FolderLooks` adds or drops threads by how quickly the answers come.
 */
#include "core/notes/NoteFolderWalk.h"

#include "base/FolderBounds.h"
#include "base/RightOfWay.h"
#include "base/TemporaryItem.h"
#include "base/TemporaryName.h"
#include "core/notes/DiskFolders.h"
#include "core/notes/NotePaths.h"

#include <QElapsedTimer>
#include <QFile>
#include <QStringBuilder>
#include <QThreadPool>
#include <QtConcurrent>

#include <algorithm>
#include <cerrno>
#include <deque>
#include <limits>
#include <sys/stat.h>

namespace {

constexpr int mostThreads = 32; ///< They wait, and don't reckon.
constexpr qint64 hardlyFelt = 10'000'000; ///< Nanoseconds that somebody may wait for others.

struct Folder {
    QString path;
    FileResult<QList<FolderEntry>> entries = QList<FolderEntry>();
};

void list(std::vector<Folder> &folders)
{
    const auto listOne = [](Folder &folder) {
        giveWay();
        folder.entries = listFolder(folder.path);
        const auto isLeft = [](const FolderEntry &entry) { return TemporaryName::isOne(entry.name); };
        if (folder.entries && std::ranges::any_of(*folder.entries, isLeft) && TemporaryItem::removeLeftoversOnce(folder.path))
            folder.entries = listFolder(folder.path); // what somebody else wrote may have its name back
    };
    // The first level is a single folder, so a flat tree never needs the pool.
    if (folders.size() == 1)
        listOne(folders.front());
    else
        QtConcurrent::blockingMap(&NoteFolderWalk::manyLooks(), folders, listOne);
}

/// The files of a folder, looked at in as many threads as get their answers as quickly as one.
struct FolderLooks {
    // `next` is shared by the threads of this folder: `next++` gives each file to one of them, and
    // `end` is one past the last.
    qsizetype end = 0;
    std::atomic<qsizetype> next = 0;
    std::atomic<int> threads = 0;
    std::atomic<qint64> shortestTime = std::numeric_limits<qint64>::max(), latelyTime = 0;

    void start(QThreadPool &pool, const std::function<void(qsizetype file)> &look)
    {
        ++threads;
        pool.start([this, &pool, &look] {
            for (qsizetype file; (file = next++) < end;) {
                giveWay();
                QElapsedTimer timer;
                timer.start();
                look(file);
                const qint64 time = timer.nsecsElapsed();
                shortestTime = std::min<qint64>(shortestTime, time);
                // A running mean in which the newest look weighs half, so a drive that becomes
                // slow shows after a few files.
                latelyTime = (latelyTime + time) / 2;
                // If the shortest look took 2 ms, three times that is below 10 ms, so the limit is
                // 10 ms; with 8 ms it is 24 ms.
                const bool isQuick = latelyTime < std::max<qint64>(3 * shortestTime, hardlyFelt);
                // A thread may add another after each quick look, and the new one does the same,
                // so the number climbs fast on a quick drive.
                if (isQuick && next < end && threads < mostThreads)
                    start(pool, look);
                else if (!isQuick && --threads > 0)
                    return; // the others go on
                else if (!isQuick)
                    ++threads;
            }
        });
    }
};

/// A drive that fails doesn't say so: then it may.
bool leadsToFile(const QString &link)
{
    // `stat` follows the link, so a link to a folder gives false. Of the errors, a missing target
    // or a forbidden path gives false, and others such as EIO give true.
    struct stat status;
    if (::stat(QFile::encodeName(link).constData(), &status) == 0)
        return S_ISREG(status.st_mode);
    return errno != ENOENT && errno != ENOTDIR && errno != EACCES;
}

} // namespace

QThreadPool &NoteFolderWalk::manyLooks()
{
    static auto &pool = [] () -> QThreadPool & {
        auto &pool = *new QThreadPool; // never destroyed: nobody waits for a silent drive when the program ends
        pool.setMaxThreadCount(mostThreads);
        return pool;
    }();
    return pool;
}

void NoteFolderWalk::lookAtEach(qsizetype count, const std::function<const QString &(qsizetype file)> &path, const std::function<void(qsizetype file)> &look)
{
    // A deque, since the tasks keep pointers to their `FolderLooks`, and its atomics can't be
    // moved as a vector would need.
    std::deque<FolderLooks> folders;
    // The view points into the caller's string, so `path` must return a reference to one that
    // lives on, not to a temporary.
    const auto folderOf = [&path](qsizetype file) { return QStringView(path(file)).first(path(file).lastIndexOf(u'/') + 1); };
    for (qsizetype file = 0; file < count; ++file) {
        // Files /n/a, /n/b and /m/c give the ranges 0 to 2 and 2 to 3. If a folder's files were
        // not side by side, it would get several ranges, each with threads of its own.
        if (file == 0 || folderOf(file) != folderOf(file - 1))
            folders.emplace_back().next = file;
        folders.back().end = file + 1;
    }
    QThreadPool pool; // those of `manyLooks` may all wait for another drive, which is silent
    pool.setMaxThreadCount(mostThreads);
    for (FolderLooks &folder : folders)
        folder.start(pool, look);
    // The tasks refer to `folders`, `pool` and `look`, so nothing may return before the last is
    // done, including those that tasks have started.
    pool.waitForDone();
}

NoteFolderWalk::Unlisted NoteFolderWalk::forEachItem(const QString &folder, const Enters &enters, const Visit &visit)
{
    if (FolderBounds::leadsOut(folder))
        return {};
    Unlisted unlisted;
    for (std::vector<Folder> level{{folder}}; !level.empty();) {
        list(level);
        std::vector<Folder> next;
        for (const Folder &listed : level) {
            if (!listed.entries) {
                const int error = listed.entries.error().code;
                // Below the top, these two errors mean that the folder has gone since its parent
                // was listed: nothing in it is unknown then.
                if (listed.path == folder || (error != ENOENT && error != ENOTDIR))
                    unlisted.append({error, listed.path});
                continue;
            }
            for (const FolderEntry &entry : *listed.entries) {
                // `isOfDisk` is asked for names directly in `folder` alone; deeper down the same
                // name is an ordinary item.
                if (entry.name.startsWith(u'.') || (listed.path == folder && isOfDisk(entry.name)))
                    continue;
                const QString path = listed.path % u'/' % entry.name; // takes no more room than it needs
                if (entry.kind != FolderEntry::Folder)
                    visit(path, entry);
                else if (enters(path, entry))
                    next.push_back({path});
            }
        }
        level = std::move(next);
    }
    return unlisted;
}

NoteFolderWalk::Unlisted NoteFolderWalk::forEachNote(const QString &folder, const QSet<QString> &excluding,
                                                     const std::function<void(const QString &file)> &visit, const std::atomic<bool> *isLeft)
{
    // `isLeft` is asked before entering a folder, so files of the level already listed are still
    // visited after it turns true.
    return forEachItem(folder, [&](const QString &path, const FolderEntry &) { return !excluding.contains(path) && !(isLeft && *isLeft); },
                       [&visit](const QString &path, const FolderEntry &entry) {
                           // The listing tells the kind of most entries; just a link costs another
                           // question to the drive.
                           const bool isFile = entry.kind == FolderEntry::File || (entry.kind == FolderEntry::Link && leadsToFile(path));
                           if (isFile && NotePaths::isNote(entry.name))
                               visit(path);
                       });
}
