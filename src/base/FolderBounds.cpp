/*
 * Finds out whether a path below the entered folder passes through a link that resolves outside
 * it. `leadsOut` asks the drive about one part of the path after another and records the offending
 * link, and `linkIn` answers from these records alone. Both share one state under a mutex, and
 * `enter` empties the records.
 */
#include "base/FolderBounds.h"

#include "base/FileNames.h"
#include "base/PathCheck.h"

#include <QFile>
#include <QMutex>
#include <QSet>

#include <unistd.h>

namespace {

struct Bounds {
    QMutex mutex;
    QString folder;
    QSet<QString> links; ///< that were found to lead out
};

Bounds &bounds()
{
    static auto &bounds = *new Bounds; // never destroyed: files are still written when the program ends
    return bounds;
}

bool isLink(const QString &path)
{
    char target;
    // One byte will do: readlink cuts a longer target short, and fails on what is no link.
    return ::readlink(QFile::encodeName(path).constData(), &target, 1) >= 0;
}

} // namespace

void FolderBounds::enter(const QString &folder)
{
    const QMutexLocker locker(&bounds().mutex);
    bounds().folder = folder;
    bounds().links.clear();
}

bool FolderBounds::leadsOut(const QString &folder)
{
    QString root;
    {
        // Only the copying is locked, so that a slow drive doesn't block other threads.
        const QMutexLocker locker(&bounds().mutex);
        root = bounds().folder;
    }
    if (root.isEmpty() || !folder.startsWith(root + u'/'))
        return false;
    // For the root "/a" and the folder "/a/b/c" this tests "/a/b", then "/a/b/c".
    for (qsizetype end = root.size(); end < folder.size();) {
        end = folder.indexOf(u'/', end + 1);
        end = end < 0 ? folder.size() : end;
        const QString link = folder.first(end);
        if (!isLink(link) || PathCheck::isInside(link, root))
            continue;
        const QMutexLocker locker(&bounds().mutex);
        bounds().links.insert(link);
        return true;
    }
    return false;
}

bool FolderBounds::isBeyond(const QString &file) { return leadsOut(FileNames::folderOf(file)); }

QString FolderBounds::linkIn(const QString &path)
{
    const QMutexLocker locker(&bounds().mutex);
    for (qsizetype end = path.size(); end > bounds().folder.size(); end = path.lastIndexOf(u'/', end - 1)) {
        if (bounds().links.contains(path.first(end)))
            return path.first(end);
    }
    return path;
}
