/*
 * Opens the folder itself and calls `fsync` on it; if either fails, the caller isn't told.
 */
#include "base/FolderSync.h"

#include "base/FileDescriptor.h"

#include <QFile>

#include <fcntl.h>
#include <unistd.h>

void synchroniseFolder(const QString &folder)
{
    const FileDescriptor opened(::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (opened)
        ::fsync(*opened);
}
