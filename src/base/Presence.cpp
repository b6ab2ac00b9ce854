#include "base/Presence.h"

#include "base/FailingDrive.h"
#include "base/MountedDisks.h"

#include <QFile>

#include <sys/stat.h>

Presence presenceOf(const QString &path)
{
    struct stat status;
    if (::stat(QFile::encodeName(path).constData(), &status) == 0 || errno == EACCES)
        return Presence::There;
    return isDriveFailing(errno) || MountedDisks::isAway(path) ? Presence::Unknown : Presence::Missing;
}
