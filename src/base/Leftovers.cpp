#include "base/Leftovers.h"

#include "base/FailingDrive.h"
#include "base/FileContents.h"
#include "base/Rename.h"
#include "base/SerialQueue.h"

#include <QDir>
#include <QFile>

#include <cerrno>
#include <chrono>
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

Leftovers::Found tryToRemoveOnly(const QString &path, const QByteArray &contents, const QString &visible)
{
    const auto found = FileContents::read(path);
    if (!found && isDriveFailing(errno))
        return Leftovers::Found::Unknown;
    if (found == contents) {
        Leftovers::remove(path);
        return Leftovers::Found::Known;
    }
    const auto place = renameToFreeName(path, visible, NameTaken::Number);
    if (!place && isDriveFailing(place.error().code))
        return Leftovers::Found::Unknown;
    if (!place && place.error().code != ENOENT)
        qWarning("A version of %s stays in %s: %s", qPrintable(visible), qPrintable(path), qPrintable(place.error().text()));
    return Leftovers::Found::News;
}

/// One that goes by way of an open folder holds only as long as that is open.
QString lastingPath(const QString &path)
{
    const QString folder = FileNames::folderOf(path);
    return folder.startsWith("/proc/self/fd/"_L1) ? QFile::symLinkTarget(folder) + u'/' + FileNames::fileName(path) : path;
}

/// Again and again, until `work` answers that it is done.
void later(const std::function<bool()> &work)
{
    static SerialQueue queue(u"Vantu.leftovers"_s);
    queue.after(2s, [work] {
        if (!work())
            later(work);
    });
}

} // namespace

void Leftovers::remove(const QString &path)
{
    if (!tryToRemove(path))
        later([path = lastingPath(path)] { return tryToRemove(path); });
}

Leftovers::Found Leftovers::removeOnly(const QString &path, const QByteArray &contents, const QString &visible)
{
    const Found found = tryToRemoveOnly(path, contents, visible);
    if (found == Found::Unknown) {
        later([path = lastingPath(path), contents, visible = lastingPath(visible)] {
            return tryToRemoveOnly(path, contents, visible) != Found::Unknown;
        });
    }
    return found;
}
