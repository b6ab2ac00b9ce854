/*
 * Sorts the system's answer about a path by its error code: a refusal still tells something, a
 * failing drive doesn't.
 */
#include "base/Presence.h"

#include "base/FailingDrive.h"
#include "base/MountedDisks.h"

#include <QFile>

#include <fcntl.h>
#include <sys/stat.h>

Presence presenceOf(const QString &path)
{
    struct stat status;
    if (::stat(QFile::encodeName(path).constData(), &status) == 0 || errno == EACCES)
        return Presence::There;
    return isDriveFailing(errno) || MountedDisks::isAway(path) ? Presence::Unknown : Presence::Missing;
}

bool isDriveAnswering(const QString &path)
{
    struct statx status;
    // Any error but a drive's failure is an answer too, so the path needn't exist.
    return ::statx(AT_FDCWD, QFile::encodeName(path).constData(), AT_STATX_FORCE_SYNC, STATX_BASIC_STATS, &status) == 0 || !isDriveFailing(errno);
}
