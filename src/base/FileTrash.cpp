#include "base/FileTrash.h"

#include "base/FolderBounds.h"
#include "base/MountedDisks.h"
#include "base/Vaults.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QStandardPaths>

#include <cerrno>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

FileResult<QString> FileTrash::moveToTrash(const QString &file)
{
    if (FolderBounds::isBeyond(file))
        return FileError{FileError::LeadsOutside, file};
    // Without the user's data folder Qt moves the file to "files" in the current folder and calls that a success.
    const QString home = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + u"/Trash"_s;
    if (!QDir().mkpath(home))
        return FileError{EACCES, home};
    if (const QStringList vaults = Vaults::within(file); !vaults.isEmpty())
        return FileError{EBUSY, vaults.first()};
    if (const QString vault = Vaults::around(file, home); !vault.isEmpty() && !MountedDisks::isAway(vault)) {
        // Without a trash there Qt takes the user's.
        const QString trash = vault + u"/.Trash-"_s + QString::number(::getuid());
        ::mkdir(QFile::encodeName(trash).constData(), S_IRWXU);
        if (const QFileInfo info(trash); !info.isDir() || info.isSymLink())
            return FileError{EACCES, trash};
    }
    QString place;
    errno = 0;
    if (QFile::moveToTrash(file, &place))
        return place;
    return FileError{errno != 0 ? errno : EIO, file};
}
