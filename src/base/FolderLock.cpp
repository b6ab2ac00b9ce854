/*
 * Holds an open folder's `flock` without waiting for it. Only EWOULDBLOCK gives nothing; after
 * other errors the caller still gets a value.
 */
#include "base/FolderLock.h"

#include <QFile>

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>

std::optional<FolderLock> FolderLock::take(const QString &folder)
{
    FileDescriptor opened(::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (opened && ::flock(*opened, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK)
        return {};
    return FolderLock(std::move(opened));
}
