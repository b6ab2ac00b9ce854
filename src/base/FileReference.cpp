/*
 * Knows a file by its device, inode number and birth time, whatever its path. `to` takes this
 * identity, and `isAt` and `find` take a fresh one of each candidate and compare.
 */
#include "base/FileReference.h"

#include "base/FolderListing.h"

#include <QFile>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>

std::optional<FileReference> FileReference::to(const QString &file)
{
    struct statx status;
    if (::statx(AT_FDCWD, QFile::encodeName(file).constData(), 0, STATX_INO | STATX_BTIME, &status) != 0)
        return {};
    if (!(status.stx_mask & STATX_BTIME))
        return {}; // the number alone soon belongs to another file
    FileReference reference;
    reference.m_device = makedev(status.stx_dev_major, status.stx_dev_minor);
    reference.m_inode = status.stx_ino;
    reference.m_born = {status.stx_btime.tv_sec * 1'000'000'000 + status.stx_btime.tv_nsec};
    return reference;
}

bool FileReference::isAt(const QString &file) const
{
    return to(file) == *this;
}

std::optional<QString> FileReference::find(const QString &root) const
{
    // The listings tell the numbers, so that only files with the right one are looked at.
    QStringList folders{root};
    while (!folders.isEmpty()) {
        const QString folder = folders.takeLast();
        const auto entries = listFolder(folder);
        if (!entries)
            continue;
        for (const FolderEntry &entry : *entries) {
            const QString path = folder + u'/' + entry.name;
            // The number from the listing is only a cheap filter, since another disk below `root`
            // can use the same one; `isAt` then compares device and birth time too. Links are left
            // out because statx follows them and would report the link's path as the file's.
            if (entry.inode == m_inode && entry.kind != FolderEntry::Link && isAt(path))
                return path;
            if (entry.kind == FolderEntry::Folder)
                folders.append(path);
        }
    }
    return {};
}
