#include "base/FileWriter.h"

#include "base/FileAttributes.h"
#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/PathCheck.h"
#include "base/TemporaryItem.h"

#include <QFile>
#include <QFileInfo>

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

int writeAll(int descriptor, const QByteArray &data)
{
    for (qsizetype done = 0; done < data.size();) {
        const ssize_t written = ::write(descriptor, data.constData() + done, size_t(data.size() - done));
        if (written > 0)
            done += written;
        else if (written == 0 || errno != EINTR)
            return written == 0 ? ENOSPC : errno;
    }
    return 0;
}

/// Fills the new file and brings it to the disk. Where no attributes are kept the birth time stands in for the creation date.
int fill(int descriptor, const QByteArray &data, const FileWriter::Dates &dates, FileWriter::Durable durable)
{
    if (const int error = writeAll(descriptor, data))
        return error;
    const FileTime now = FileTime::now();
    FileDates::setCreated(descriptor, dates.created.value_or(now));
    // Many file systems go by a clock with ticks of milliseconds. Another program's change in the same tick would have the
    // same date, and pass for this text.
    FileDates::setModified(descriptor, dates.modified.value_or(now));
    // Some file systems have nothing to synchronise, and say so.
    return durable == FileWriter::Durable::Later || ::fsync(descriptor) == 0 || errno == EINVAL ? 0 : errno;
}

/// After this a new name outlives a power cut.
void synchroniseFolder(const QString &file)
{
    const FileDescriptor folder(::open(QFile::encodeName(QFileInfo(file).path()).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (folder)
        ::fsync(*folder);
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
    return ::access(path.constData(), W_OK) == 0 ? 0 : errno;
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

/// For a file that a new one can't stand for: it has several names, or another program goes on writing into it. Should the
/// writing break off, the whole text stands beside it under a numbered name.
int writeInPlace(TemporaryItem &whole, const QString &target, const QByteArray &data, FileTime modified,
                 const std::optional<QByteArray> &replaced)
{
    const FileDescriptor file(::open(QFile::encodeName(target).constData(), O_RDWR | O_CLOEXEC));
    if (!file)
        return errno;
    // What there is no room for must not begin.
    if (::fallocate(*file, FALLOC_FL_KEEP_SIZE, 0, std::max<qint64>(1, data.size())) != 0 && errno != EOPNOTSUPP && errno != ENOSYS)
        return errno;
    // Never under the file's own name, which may be free by now: who brings a new file takes that.
    const auto spare = whole.settle(FileNames::numbered(target, 2), NameTaken::Number);
    if (!spare)
        return spare.error().code;
    int error = replaced && FileContents::read(*file) != replaced ? ESTALE : 0;
    if (error == 0) {
        error = writeAll(*file, data);
        if (error != 0 || ::ftruncate(*file, data.size()) != 0 || (::fsync(*file) != 0 && errno != EINVAL))
            return error != 0 ? error : errno;
        FileDates::setModified(*file, modified);
        if (!isSameFile(*file, target))
            error = ESTALE; // another one took its place meanwhile
    }
    TemporaryItem::removeOnly(*spare, data);
    return error;
}

} // namespace

FileResult<FileTime> FileWriter::write(const QString &file, const QByteArray &data, const Dates &dates,
                                       const std::optional<QByteArray> &replaced, Durable durable)
{
    const auto target = PathCheck::resolved(file);
    if (!target)
        return FileError{ELOOP, file};
    const QByteArray path = QFile::encodeName(*target);
    const int refusal = permission(path);
    if (refusal != 0 && refusal != ENOENT)
        return FileError{refusal, file};

    TemporaryItem item(*target, TemporaryItem::File);
    if (item.error())
        return FileError{item.error(), file};
    Dates kept = dates;
    if (refusal == 0) {
        const FileDescriptor old = FileContents::open(*target);
        if (old)
            FileAttributes::copy(*old, item.descriptor());
        if (!kept.created)
            kept.created = FileDates::created(*target);
    }
    if (const int error = fill(item.descriptor(), data, kept, durable))
        return FileError{error, file};
    const FileTime modified = FileDates::modified(item.descriptor());
    int error = ETXTBSY;
    if (!hasOtherNames(path))
        error = replaced ? item.replaceOnly(*target, *replaced, data) : item.replace(*target);
    if (error == ETXTBSY)
        error = writeInPlace(item, *target, data, modified, replaced);
    if (error)
        return FileError{error, file};
    if (durable == Durable::Now)
        synchroniseFolder(*target);
    return modified;
}

FileResult<FileWriter::Created> FileWriter::create(const QString &file, const QByteArray &data, NameTaken taken, const Dates &dates, Durable durable)
{
    TemporaryItem item(file, TemporaryItem::File);
    if (item.error())
        return FileError{item.error(), file};
    if (const int error = fill(item.descriptor(), data, dates, durable))
        return FileError{error, file};
    const FileTime modified = FileDates::modified(item.descriptor());
    const auto place = item.settle(file, taken);
    if (!place)
        return place.error();
    if (durable == Durable::Now)
        synchroniseFolder(*place);
    return Created{*place, modified};
}

void FileWriter::synchronise(const QString &folder)
{
    const FileDescriptor descriptor(::open(QFile::encodeName(folder).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (descriptor)
        ::syncfs(*descriptor);
}
