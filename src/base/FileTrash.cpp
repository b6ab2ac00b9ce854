#include "base/FileTrash.h"

#include <QFile>

#include <cerrno>

FileResult<QString> FileTrash::moveToTrash(const QString &file)
{
    QString place;
    errno = 0;
    if (QFile::moveToTrash(file, &place))
        return place;
    return FileError{errno != 0 ? errno : EIO, file};
}
