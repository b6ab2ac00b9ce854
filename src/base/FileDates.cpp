#include "base/FileDates.h"

#include "base/FileAttributes.h"

#include <QFile>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>

namespace {

FileTime fromStat(const struct statx_timestamp &time)
{
    return {time.tv_sec * 1'000'000'000 + time.tv_nsec};
}

/// What the system takes to set one of a file's two times and leave the other.
struct ModificationOnly {
    explicit ModificationOnly(FileTime date)
    {
        constexpr qint64 second = 1'000'000'000;
        const qint64 rest = (date.nanoseconds % second + second) % second; // dates before 1970 are negative
        times[1] = {(date.nanoseconds - rest) / second, rest};
    }
    timespec times[2] = {{0, UTIME_OMIT}, {}};
};

std::optional<struct statx> look(const QByteArray &path, unsigned mask)
{
    struct statx status;
    if (::statx(AT_FDCWD, path.constData(), 0, mask, &status) != 0)
        return {};
    return status;
}

std::optional<FileTime> storedCreation(const QByteArray &path)
{
    char value[32];
    const ssize_t size = ::getxattr(path.constData(), FileAttributes::created, value, sizeof value);
    if (size <= 0)
        return {};
    bool ok = false;
    const qint64 nanoseconds = QByteArray::fromRawData(value, size).toLongLong(&ok);
    return ok ? std::optional(FileTime{nanoseconds}) : std::nullopt;
}

} // namespace

std::optional<FileDates::Stamp> FileDates::stamp(const QString &file)
{
    const auto status = look(QFile::encodeName(file), STATX_MTIME | STATX_CTIME | STATX_SIZE);
    return status ? std::optional(Stamp{fromStat(status->stx_mtime), fromStat(status->stx_ctime), qint64(status->stx_size)}) : std::nullopt;
}

std::optional<FileDates::Dates> FileDates::of(const QString &file)
{
    const QByteArray path = QFile::encodeName(file);
    const auto status = look(path, STATX_MTIME | STATX_BTIME);
    if (!status)
        return {};
    const FileTime modified = fromStat(status->stx_mtime);
    if (const auto stored = storedCreation(path))
        return Dates{*stored, modified};
    return Dates{status->stx_mask & STATX_BTIME ? fromStat(status->stx_btime) : modified, modified};
}

std::optional<FileTime> FileDates::created(const QString &file)
{
    const auto dates = of(file);
    return dates ? std::optional(dates->created) : std::nullopt;
}

std::optional<FileTime> FileDates::modified(const QString &file)
{
    const auto status = look(QFile::encodeName(file), STATX_MTIME);
    return status ? std::optional(fromStat(status->stx_mtime)) : std::nullopt;
}

bool FileDates::setModified(const QString &file, FileTime date)
{
    return ::utimensat(AT_FDCWD, QFile::encodeName(file).constData(), ModificationOnly(date).times, 0) == 0;
}

FileTime FileDates::born(int descriptor)
{
    struct statx status;
    const bool isKnown = ::statx(descriptor, "", AT_EMPTY_PATH, STATX_BTIME, &status) == 0 && (status.stx_mask & STATX_BTIME);
    return isKnown ? fromStat(status.stx_btime) : FileTime{};
}

FileTime FileDates::modified(int descriptor)
{
    struct stat status = {};
    ::fstat(descriptor, &status);
    return {status.st_mtim.tv_sec * 1'000'000'000 + status.st_mtim.tv_nsec};
}

bool FileDates::setCreated(int descriptor, FileTime date)
{
    const QByteArray value = QByteArray::number(date.nanoseconds);
    return ::fsetxattr(descriptor, FileAttributes::created, value.constData(), size_t(value.size()), 0) == 0;
}

bool FileDates::setModified(int descriptor, FileTime date)
{
    return ::futimens(descriptor, ModificationOnly(date).times) == 0;
}
