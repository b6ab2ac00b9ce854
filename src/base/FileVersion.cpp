/*
 * Records a file's device, inode, size and dates with one stat, and judges later whether a second
 * record means the same contents. Equal fields aren't enough for `isStill`: the last change must
 * also have been more than one clock tick old when `of` looked.
 */
#include "base/FileVersion.h"

#include <QFile>

#include <algorithm>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>

namespace {

constexpr qint64 second = 1'000'000'000;

/// The longest step of the clock that gave this time.
qint64 tick(FileTime time)
{
    // A date on a full second may come from a clock of whole seconds, so 2 s are assumed;
    // otherwise 20 ms.
    return time.nanoseconds % second == 0 ? 2 * second : second / 50;
}

FileTime from(const timespec &time) { return {time.tv_sec * second + time.tv_nsec}; }

} // namespace

std::optional<FileVersion> FileVersion::of(const QString &file)
{
    FileVersion version;
    // Before the stat, so that the age of the last change comes out too short rather than too
    // long.
    version.m_seen = FileTime::now();
    struct stat status;
    if (::stat(QFile::encodeName(file).constData(), &status) != 0)
        return {};
    version.m_device = status.st_dev;
    version.m_inode = status.st_ino;
    version.m_size = status.st_size;
    version.m_modified = from(status.st_mtim);
    version.m_changed = from(status.st_ctim);
    return version;
}

bool FileVersion::isStill(const std::optional<FileVersion> &later) const
{
    // Changed at 10.50 s and seen at 10.51 s: 10 ms is no more than 20 ms, so the answer is no.
    return later && later->m_device == m_device && later->m_inode == m_inode && later->m_size == m_size
        && later->m_modified == m_modified && later->m_changed == m_changed
        && m_seen.nanoseconds - m_changed.nanoseconds > tick(m_changed);
}

bool FileVersion::mayBeOld(const QString &file)
{
    constexpr quint32 drives[] = {FUSE_SUPER_MAGIC, NFS_SUPER_MAGIC, CIFS_SUPER_MAGIC, SMB2_SUPER_MAGIC};
    struct statfs drive;
    return ::statfs(QFile::encodeName(file).constData(), &drive) == 0
        && std::ranges::find(drives, quint32(drive.f_type)) != std::end(drives);
}

std::optional<quint64> FileVersion::diskOf(const QString &path)
{
    struct stat status;
    return ::stat(QFile::encodeName(path).constData(), &status) == 0 ? std::optional<quint64>(status.st_dev) : std::nullopt;
}
