/*
 * Reads and sets the dates of files, by path through `statx` or by open descriptor, all as
 * nanoseconds since 1970. A creation date is first looked for in the extended attribute; only
 * without a readable one does `creation` work it out from the file's own times and the remembered
 * one. `setCreated` writes the text that `storedCreation` parses, so the two must keep the same
 * format. By path a failed look gives nothing, while the descriptor functions that read fall back
 * to a time of 0.
 */
#include "base/FileDates.h"

#include "base/FileAttributes.h"

#include <QFile>

#include <algorithm>
#include <cstdlib>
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
        // The system wants nanoseconds from 0 to 999,999,999, also before 1970. For -1 the rest is
        // 999,999,999 and the seconds are -1; plain division would give 0 seconds and -1
        // nanoseconds, which is refused.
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

/// Archives write these days for files of which they know none.
bool isDate(FileTime time)
{
    // 3652 days lead from 1970 to the first day of 1980: ten years with two leap days. A day on
    // both sides is left out, so a start that a time zone has shifted is still no date.
    constexpr qint64 day = 86'400'000'000'000, in1980 = 3652 * day;
    return std::abs(time.nanoseconds) > day && std::abs(time.nanoseconds - in1980) > day;
}

// Born in 2023, modified in 2020 and remembered from 2018 gives 2018; without the memory, 2020. If
// the modification says 1980-01-01, it is passed over and 2023 counts. An implausible result gives
// way to any plausible remembered date, even a later one.
FileTime creation(const struct statx &status, std::optional<FileTime> remembered)
{
    const FileTime modified = fromStat(status.stx_mtime);
    // `statx` succeeds also where the file system has no birth time, and only the mask tells. The
    // modification then stands in for it.
    const FileTime born = status.stx_mask & STATX_BTIME ? fromStat(status.stx_btime) : modified;
    FileTime oldest = isDate(modified) ? std::min(born, modified) : born;
    if (remembered && isDate(*remembered))
        oldest = isDate(oldest) ? std::min(oldest, *remembered) : *remembered;
    return oldest;
}

std::optional<FileTime> storedCreation(const QByteArray &path)
{
    // A 64-bit number takes at most 20 characters with its sign. A longer value makes `getxattr`
    // fail, and counts as none, as does one that is no number.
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

std::optional<FileDates::Dates> FileDates::of(const QString &file, std::optional<FileTime> remembered)
{
    const QByteArray path = QFile::encodeName(file);
    const auto status = look(path, STATX_MTIME | STATX_BTIME);
    if (!status)
        return {};
    // What is stored wins even over an older remembered date.
    const auto stored = storedCreation(path);
    return Dates{stored ? *stored : creation(*status, remembered), fromStat(status->stx_mtime)};
}

std::optional<FileTime> FileDates::created(const QString &file)
{
    const auto dates = of(file);
    return dates ? std::optional(dates->created) : std::nullopt;
}

std::optional<FileTime> FileDates::arrived(const QString &file)
{
    const auto status = look(QFile::encodeName(file), STATX_BTIME | STATX_CTIME);
    // Without a birth time, the last change of the inode stands in: it can be later than the
    // arrival, since renaming or new rights may move it too.
    return status ? std::optional(fromStat(status->stx_mask & STATX_BTIME ? status->stx_btime : status->stx_ctime)) : std::nullopt;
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

FileTime FileDates::created(int descriptor, std::optional<FileTime> remembered)
{
    if (const auto stored = storedCreation("/proc/self/fd/" + QByteArray::number(descriptor))) // also one that nobody may read by
        return *stored;
    // Zeroed, because the result of `statx` isn't checked: after a failure the mask is empty and
    // both times are 0, so a plausible remembered date is answered, or else 0.
    struct statx status = {};
    ::statx(descriptor, "", AT_EMPTY_PATH, STATX_MTIME | STATX_BTIME, &status);
    return creation(status, remembered);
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
    // Decimal digits without a closing zero byte. The flag 0 below lets the call both make the
    // attribute and replace it.
    const QByteArray value = QByteArray::number(date.nanoseconds);
    return ::fsetxattr(descriptor, FileAttributes::created, value.constData(), size_t(value.size()), 0) == 0;
}

bool FileDates::setModified(int descriptor, FileTime date)
{
    return ::futimens(descriptor, ModificationOnly(date).times) == 0;
}
