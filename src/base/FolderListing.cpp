/*
 * Reads one folder with `readdir` and gives each item's name, kind and inode, without "." and
 * "..". It answers a whole list or an error; what was read before a failure is dropped.
 */
#include "base/FolderListing.h"

#include "base/MountedDisks.h"

#include <QFile>

#include <cerrno>
#include <dirent.h>
#include <fcntl.h>
#include <memory>
#include <sys/stat.h>

namespace {

FolderEntry::Kind kindOf(DIR *folder, const dirent *entry)
{
    unsigned type = entry->d_type;
    // Some file systems don't tell the kind. If `fstatat` fails too, the item counts as `Other`.
    if (type == DT_UNKNOWN) {
        struct stat status;
        if (::fstatat(::dirfd(folder), entry->d_name, &status, AT_SYMLINK_NOFOLLOW) == 0)
            type = IFTODT(status.st_mode);
    }
    switch (type) {
    case DT_REG:
        return FolderEntry::File;
    case DT_DIR:
        return FolderEntry::Folder;
    case DT_LNK:
        return FolderEntry::Link;
    default:
        return FolderEntry::Other;
    }
}

} // namespace

FileResult<QList<FolderEntry>> listFolder(const QString &folder)
{
    const auto isAway = [&folder, wasAway = MountedDisks::isAway(folder)] { return wasAway || MountedDisks::isAway(folder); }; // it may go just now
    const std::unique_ptr<DIR, int (*)(DIR *)> open(::opendir(QFile::encodeName(folder).constData()), ::closedir);
    if (!open) {
        // Kept first, since `isAway` may change errno.
        const int error = errno;
        return FileError{isAway() ? ENOMEDIUM : error, folder};
    }
    QList<FolderEntry> entries;
    for (;;) {
        // `readdir` answers null both at the end and on failure; only errno, cleared before, tells
        // which.
        errno = 0;
        const dirent *entry = ::readdir(open.get());
        if (!entry) {
            if (errno != 0)
                return FileError{errno, folder};
            // A disk that goes meanwhile may leave a list that merely looks complete.
            if (isAway())
                return FileError{ENOMEDIUM, folder};
            return entries;
        }
        const QByteArray name = QByteArray::fromRawData(entry->d_name, qsizetype(std::char_traits<char>::length(entry->d_name)));
        if (name != "." && name != "..")
            entries.append({QFile::decodeName(name), kindOf(open.get(), entry), entry->d_ino});
    }
}
