/*
 * Keeps one inotify watch for each folder in a tree, and a table from watch numbers to paths by
 * which events are traced back. The constructor watches the folders above the root, then walks
 * down from it with `add`, which also serves folders that appear later. `remove` and `forget` keep
 * the table in step with the system's watches.
 */
#include "base/FolderWatches.h"

#include "base/MountedDisks.h"
#include "base/PathCheck.h"
#include "base/RightOfWay.h"

#include <QFile>
#include <QFileInfo>

#include <cerrno>
#include <sys/inotify.h>

namespace {

constexpr uint32_t contentChanges = IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | IN_CLOSE_WRITE | IN_ATTRIB;
constexpr uint32_t ownChanges = IN_DELETE_SELF | IN_MOVE_SELF;

} // namespace

FolderWatches::FolderWatches(const QString &root, const QStringList &hiddenFolders, const Visit &visit, const std::function<bool()> &goOn)
    : m_root(root)
    , m_hiddenFolders(hiddenFolders)
    , m_inotify(::inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
{
    if (!m_inotify)
        m_state = Incomplete;
    else if (!QFileInfo(root).isDir() || MountedDisks::isAway(root))
        m_state = RootMissing;
    else {
        watchAbove();
        add(root, visit, goOn);
        // No watch on the root, though no limit was met: it may have gone since the check above.
        if (m_folders.isEmpty() && m_state == Complete)
            m_state = RootMissing;
    }
}

std::optional<QString> FolderWatches::folder(int watch) const
{
    const auto found = m_folders.constFind(watch);
    return found == m_folders.cend() ? std::nullopt : std::optional(*found);
}

void FolderWatches::add(const QString &folder, const Visit &visit, const std::function<bool()> &goOn)
{
    // A stack in place of recursion, so a deep tree needs no deep calls.
    QStringList ahead{folder};
    while (!ahead.isEmpty() && goOn()) {
        const QString next = ahead.takeLast();
        giveWay();
        if (!watchOne(next))
            continue;
        // Only now the listing: what comes into the folder after it is reported.
        const auto entries = listFolder(next);
        if (!entries)
            continue;
        for (const FolderEntry &entry : *entries) {
            const QString path = next + u'/' + entry.name;
            // A hidden folder that isn't wanted is still shown to `visit`, but not entered.
            if (entry.kind == FolderEntry::Folder && isWatched(entry.name))
                ahead.append(path);
            visit(path, entry);
        }
    }
}

void FolderWatches::remove(const QString &folder)
{
    // With the slash, removing "/a/b" leaves "/a/bc" alone.
    const QString below = folder + u'/';
    m_folders.removeIf([&](QHash<int, QString>::iterator item) {
        if (*item != folder && !item->startsWith(below))
            return false;
        ::inotify_rm_watch(*m_inotify, item.key());
        return true;
    });
}

bool FolderWatches::watchOne(const QString &folder)
{
    const bool isRoot = folder == m_root;
    // The root may be a link and is followed. Below it, a folder that a link has replaced since
    // the listing is refused.
    const uint32_t mask = contentChanges | IN_ONLYDIR | IN_EXCL_UNLINK | (isRoot ? ownChanges : IN_DONT_FOLLOW);
    const int watch = ::inotify_add_watch(*m_inotify, QFile::encodeName(folder).constData(), mask);
    if (watch < 0) {
        // Only these two mean that watches have run out. `m_state` stays so, even if later folders
        // succeed.
        if (errno == ENOSPC || errno == ENOMEM)
            m_state = Incomplete;
        return false; // else it is gone already, or closed to this user
    }
    m_folders.insert(watch, folder);
    if (isRoot)
        m_above.append(watch);
    return true;
}

void FolderWatches::watchAbove()
{
    // A folder doesn't notice that one above it is moved.
    for (QString folder = QFileInfo(PathCheck::resolved(m_root).value_or(m_root)).path(); folder.size() > 1; folder = QFileInfo(folder).path()) {
        // For a root "/a/b/c" these are "/a/b" and "/a", without "/". They go into `m_above` only,
        // so `folder` finds no path for them.
        const int watch = ::inotify_add_watch(*m_inotify, QFile::encodeName(folder).constData(), ownChanges | IN_ONLYDIR);
        if (watch >= 0)
            m_above.append(watch);
    }
}
