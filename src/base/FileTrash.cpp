#include "base/FileTrash.h"

#include "base/FolderBounds.h"

#include <QDir>
#include <QFile>
#include <QStandardPaths>

#include <cerrno>

using namespace Qt::StringLiterals;

FileResult<QString> FileTrash::moveToTrash(const QString &file)
{
    if (FolderBounds::isBeyond(file))
        return FileError{FileError::LeadsOutside, file};
    // Without the user's data folder Qt moves the file to "files" in the current folder and calls that a success.
    const QString home = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + u"/Trash"_s;
    if (!QDir().mkpath(home))
        return FileError{EACCES, home};
    QString place;
    errno = 0;
    if (QFile::moveToTrash(file, &place))
        return place;
    return FileError{errno != 0 ? errno : EIO, file};
}
