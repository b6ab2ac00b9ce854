#include "base/FileWriter.h"

#include "base/FailingDrive.h"
#include "base/FileAttributes.h"
#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FolderBounds.h"
#include "base/FolderSync.h"
#include "base/PathCheck.h"
#include "base/RescueCopy.h"
#include "base/TemporaryItem.h"

#include <QFile>
#include <QFileInfo>
#include <QUuid>

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

/// Fills the file that shall stand there and brings it to the disk. One that replaces another `carries` its creation date.
int fill(int descriptor, const QByteArray &data, const FileWriter::Dates &dates, FileWriter::Durable durable, bool carries = false)
{
    if (const int error = FileContents::write(descriptor, data))
        return error;
    const FileTime now = FileTime::now();
    if (dates.created || !carries)
        FileDates::setCreated(descriptor, dates.created.value_or(now));
    // Many file systems go by a clock with ticks of milliseconds. Another program's change in the same tick would have the
    // same date, and pass for this text.
    FileDates::setModified(descriptor, dates.modified.value_or(now));
    // Some file systems have nothing to synchronise, and say so.
    return durable == FileWriter::Durable::Later || ::fsync(descriptor) == 0 || errno == EINVAL ? 0 : errno;
}

/// Whether the existing file may be written. Replacing it needs only the folder's permission, but a write-protected
/// file is protected on purpose.
int permission(const QByteArray &path)
{
    struct stat status;
    if (::stat(path.constData(), &status) != 0)
        return errno;
    if (!S_ISREG(status.st_mode))
        return S_ISDIR(status.st_mode) ? EISDIR : EINVAL;
    // Of the user's own files their mode tells all, and a slow drive needn't be asked again.
    const bool isSure = status.st_uid == ::geteuid() && status.st_mode & S_IWUSR;
    return isSure || ::access(path.constData(), W_OK) == 0 ? 0 : errno;
}

bool isSameFile(int descriptor, const QString &path)
{
    struct stat open, there;
    return ::fstat(descriptor, &open) == 0 && ::stat(QFile::encodeName(path).constData(), &there) == 0
        && open.st_dev == there.st_dev && open.st_ino == there.st_ino;
}

bool hasOtherNames(const QByteArray &path)
{
    struct stat status;
    return ::stat(path.constData(), &status) == 0 && status.st_nlink > 1;
}

/// Answers `ChangedSince` when another program has written the file. Nearly always its dates say that nobody has, and it needn't be
/// read; the drive itself is asked for them, since the system may remember what they were seconds ago.
int checkUnchanged(const QString &file, const QByteArray &contents, const std::optional<FileDates::Stamp> &since)
{
    struct statx now;
    if (::statx(AT_FDCWD, QFile::encodeName(file).constData(), AT_STATX_FORCE_SYNC, STATX_MTIME, &now) == 0 && FileDates::stamp(file) == since)
        return 0;
    const auto found = FileContents::read(file);
    if (found == contents)
        return 0;
    return !found && isDriveFailing(errno) ? errno : FileError::ChangedSince;
}

/// Whether a file that can be written can't be replaced: its folder takes no new ones, keeps it for its owner, or it is a
/// mounted one. A full disk is none of these: there the old text must stay.
bool isHeldInPlace(int error) { return error == EACCES || error == EPERM || error == EBUSY; }

/// For a file that a new one can't stand for. The whole text is safe elsewhere first: should the writing break off, it stays
/// there.
FileResult<FileTime> writeInPlace(const QString &target, const QByteArray &data, const FileWriter::Dates &dates,
                                  const std::optional<QByteArray> &replaced)
{
    const FileDescriptor file(::open(QFile::encodeName(target).constData(), O_RDWR | O_CLOEXEC));
    if (!file)
        return FileError{replaced && errno == ENOENT ? FileError::ChangedSince : errno, target};
    // What there is no room for must not begin.
    if (::fallocate(*file, FALLOC_FL_KEEP_SIZE, 0, std::max<qint64>(1, data.size())) != 0 && errno != EOPNOTSUPP && errno != ENOSYS)
        return FileError{errno, target};
    // The next attempt brings the same copy up to date, and no other run of the program ever does.
    static const QString run = QUuid::createUuid().toString(QUuid::WithoutBraces);
    RescueCopy whole(u"%1-%2"_s.arg(run).arg(qHash(target)));
    const auto overwritten = replaced ? replaced : FileContents::read(*file);
    if (const int error = whole.keep(target, data, {}, {}, overwritten))
        return FileError{error, target};
    const FileTime created = dates.created.value_or(FileDates::created(*file, dates.remembered)); // a new date may hide it
    // Last before the writing: what others write in between would be lost.
    if (replaced && FileContents::read(*file) != replaced) {
        whole.remove();
        return FileError{FileError::ChangedSince, target};
    }
    int error = FileContents::write(*file, data);
    if (error == 0 && (::ftruncate(*file, data.size()) != 0 || (::fsync(*file) != 0 && errno != EINVAL)))
        error = errno;
    if (error != 0)
        return FileError{error, target};
    FileDates::setCreated(*file, created);
    FileDates::setModified(*file, dates.modified.value_or(FileTime::now())); // only the file's owner may
    whole.remove();
    if (!isSameFile(*file, target))
        return FileError{FileError::ChangedSince, target}; // another one took its place meanwhile
    return FileDates::modified(*file);
}

} // namespace

std::optional<FileError> FileWriter::refusal(const QString &file)
{
    const QByteArray path = QFile::encodeName(file);
    int error = permission(path);
    if (error == 0 && ::access(path.constData(), W_OK) != 0) // the whole drive may be write-protected
        error = errno;
    return error == 0 || error == ENOENT ? std::nullopt : std::optional(FileError{error, file});
}

std::optional<mode_t> FileWriter::rights(const QString &file)
{
    struct stat status;
    return ::stat(QFile::encodeName(file).constData(), &status) == 0 ? std::optional<mode_t>(status.st_mode & 0777) : std::nullopt;
}

FileResult<FileTime> FileWriter::write(const QString &file, const QByteArray &data, const Dates &dates,
                                       const std::optional<QByteArray> &replaced, Durable durable)
{
    if (FolderBounds::isBeyond(file))
        return FileError{FileError::LeadsOutside, file};
    const auto target = PathCheck::resolved(file);
    if (!target)
        return FileError{ELOOP, file};
    const QByteArray path = QFile::encodeName(*target);
    const auto before = FileDates::stamp(*target);
    const int refusal = permission(path);
    if (refusal != 0 && refusal != ENOENT)
        return FileError{refusal, file};
    const bool isThere = refusal == 0;
    if (isThere && hasOtherNames(path))
        return writeInPlace(*target, data, dates, replaced);

    TemporaryItem item(*target, TemporaryItem::File);
    if (item.error())
        return isThere && isHeldInPlace(item.error()) ? writeInPlace(*target, data, dates, replaced) : FileError{item.error(), file};
    if (isThere) {
        const FileDescriptor old(::open(path.constData(), O_PATH | O_CLOEXEC));
        if (old && !FileAttributes::copy(*old, item.descriptor(), dates.remembered))
            return writeInPlace(*target, data, dates, replaced);
    }
    if (const int error = fill(item.descriptor(), data, dates, durable, isThere))
        return FileError{error, file};
    const FileTime modified = FileDates::modified(item.descriptor());
    const int news = replaced ? checkUnchanged(*target, *replaced, before) : 0;
    const int error = news != 0 ? news : replaced ? item.replaceOnly(*target, *replaced, data) : item.replace(*target);
    if (error == ETXTBSY || (isThere && isHeldInPlace(error)))
        return writeInPlace(*target, data, dates, replaced);
    if (error)
        return FileError{error, file};
    if (durable == Durable::Now)
        synchroniseFolder(FileNames::folderOf(*target));
    return modified;
}

FileResult<FileWriter::Created> FileWriter::create(const QString &file, const QByteArray &data, NameTaken taken, const Dates &dates, Durable durable,
                                                    std::optional<mode_t> rights)
{
    TemporaryItem item(file, TemporaryItem::File);
    if (item.error())
        return FileError{item.error(), file};
    if (rights)
        ::fchmod(item.descriptor(), *rights | S_IWUSR); // before anything is in it
    if (const int error = fill(item.descriptor(), data, dates, durable))
        return FileError{error, file};
    const FileTime modified = FileDates::modified(item.descriptor());
    const auto place = item.settle(file, taken);
    if (!place)
        return place.error();
    if (durable == Durable::Now)
        synchroniseFolder(FileNames::folderOf(*place));
    return Created{*place, modified};
}

void FileWriter::synchronise(const QString &folder)
{
    const FileDescriptor descriptor(::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (descriptor)
        ::syncfs(*descriptor);
}
