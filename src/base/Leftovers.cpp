#include "base/Leftovers.h"

#include "base/FailingDrive.h"
#include "base/FileContents.h"
#include "base/FileDescriptor.h"
#include "base/MountedDisks.h"
#include "base/Rename.h"
#include "base/SerialQueue.h"
#include "base/TemporaryName.h"

#include <QDir>
#include <QFile>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <unistd.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// False while the drive fails.
bool tryToRemove(const QString &path)
{
    if (::unlink(QFile::encodeName(path).constData()) == 0 || (errno == EISDIR && QDir(path).removeRecursively()))
        return true;
    return !isDriveFailing(errno) && errno != EBUSY; // some drives say that of a file that somebody still reads
}

/// The system may remember for a while that such a file isn't there. Whoever makes it anew finds it.
bool tryToRemoveUnsure(const QString &path)
{
    if (MountedDisks::isAway(path))
        return false;
    const bool isThere = bool(FileDescriptor(::open(QFile::encodeName(path).constData(), O_CREAT | O_RDONLY | O_CLOEXEC, 0600)));
    return (isThere || !isDriveFailing(errno)) && tryToRemove(path);
}

Leftovers::Found tryToRemoveKnown(const QString &path, const QString &visible)
{
    const auto found = FileContents::read(path);
    if (!found && isDriveFailing(errno))
        return Leftovers::Found::Unknown;
    if (found && TemporaryName::isKnown(FileNames::fileName(path), *found)) {
        Leftovers::remove(path);
        return Leftovers::Found::Known;
    }
    // Whatever else a drive says (after errors, many are write-protected), the file is still hidden.
    const auto place = renameToFreeName(path, visible, NameTaken::Number);
    return place || isNothingThere(place.error().code) ? Leftovers::Found::News : Leftovers::Found::Unknown;
}

/// One that goes by way of an open folder holds only as long as that is open.
QString lastingPath(const QString &path)
{
    QString folder = FileNames::folderOf(path);
    if (!folder.startsWith("/proc/self/fd/"_L1))
        return path;
    folder = QFile::symLinkTarget(folder);
    constexpr auto deleted = " (deleted)"_L1; // the system says so, too, of a folder that a failing drive didn't find just now
    if (folder.endsWith(deleted))
        folder.chop(deleted.size());
    return folder + u'/' + FileNames::fileName(path);
}

/// Again and again, until `work` answers that it is done: less and less often, since a drive may stay write-protected.
void later(const std::function<bool()> &work, std::chrono::milliseconds pause = 2s)
{
    static SerialQueue queue(u"Vantu.leftovers"_s);
    queue.after(pause, [work, pause] {
        if (!work())
            later(work, std::min<std::chrono::milliseconds>(2 * pause, 5min));
    });
}

} // namespace

void Leftovers::remove(const QString &path)
{
    if (!tryToRemove(path))
        later([path = lastingPath(path)] { return tryToRemove(path); });
}

void Leftovers::removeUnsure(const QString &path)
{
    if (!tryToRemoveUnsure(path))
        later([path] { return tryToRemoveUnsure(path); });
}

Leftovers::Found Leftovers::removeKnown(const QString &path, const QString &visible)
{
    const Found found = tryToRemoveKnown(path, visible);
    if (found == Found::Unknown)
        later([path = lastingPath(path), visible = lastingPath(visible)] { return tryToRemoveKnown(path, visible) != Found::Unknown; });
    return found;
}
