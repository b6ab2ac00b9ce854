#include "base/FolderMaking.h"

#include "base/FileDescriptor.h"
#include "base/FileNames.h"
#include "base/FolderBounds.h"
#include "base/MountedDisks.h"
#include "base/Spelling.h"

#include <QFile>
#include <QFileInfo>

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

/// Gives it the group and these rights of its folder, as far as the user may.
void share(const QString &path, mode_t rights)
{
    struct stat around, own;
    const FileDescriptor item(::open(QFile::encodeName(path).constData(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    if (!item || ::fstat(*item, &own) != 0 || own.st_uid != ::geteuid()
        || ::stat(QFile::encodeName(QFileInfo(path).path()).constData(), &around) != 0)
        return;
    const mode_t mode = around.st_mode & rights;
    const bool hasGroup = own.st_gid == around.st_gid || ::fchown(*item, uid_t(-1), around.st_gid) == 0;
    // Another group gets no more than everybody.
    const mode_t allowed = hasGroup ? mode : (mode & ~mode_t(S_IRWXG | S_ISGID)) | ((mode & S_IRWXO) << 3);
    if ((own.st_mode & 07777) != allowed)
        ::fchmod(*item, allowed);
}

/// The disk may have gone just before a new folder was made, which then stands in the way when it is mounted again.
bool isMadeInItsPlace(const QString &folder)
{
    const bool isAway = MountedDisks::isAway(folder);
    if (isAway)
        ::rmdir(QFile::encodeName(folder).constData());
    return isAway;
}

} // namespace

int makeFolder(const QString &folder)
{
    if (MountedDisks::isAway(folder))
        return ENOMEDIUM;
    if (FolderBounds::leadsOut(folder))
        return FileError::LeadsOutside;
    if (::mkdir(QFile::encodeName(folder).constData(), 0777) != 0)
        return errno == EEXIST && QFileInfo(folder).isDir() ? 0 : errno;
    if (isMadeInItsPlace(folder))
        return ENOMEDIUM;
    share(folder, 07777);
    return 0;
}

int makeFolders(const QString &folder)
{
    const int error = makeFolder(folder);
    if (error != ENOENT)
        return error;
    const int above = makeFolders(QFileInfo(folder).path());
    return above == 0 ? makeFolder(folder) : above;
}

FileResult<QString> makeNewFolder(const QString &wanted)
{
    if (MountedDisks::isAway(wanted))
        return FileError{ENOMEDIUM, wanted};
    if (FolderBounds::isBeyond(wanted))
        return FileError{FileError::LeadsOutside, wanted};
    for (;;) {
        const QString free = FileNames::freeFile(wanted);
        if (::mkdir(QFile::encodeName(free).constData(), 0777) == 0)
            return isMadeInItsPlace(free) ? FileResult<QString>(FileError{ENOMEDIUM, free}) : Spelling::taken(free);
        if (errno != EEXIST) // else another program was faster
            return FileError{errno, free};
    }
}

void shareFile(const QString &file) { share(file, 0666); }
