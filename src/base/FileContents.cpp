/*
 * Opens files by path, reads them whole and writes through descriptors, with errno or an errno
 * code as the reason for a failure. Reading by path goes through `open`, which turns away what
 * isn't a regular file, and then through the reading by descriptor, which checks that again for
 * descriptors from elsewhere.
 */
#include "base/FileContents.h"

#include "base/MountedDisks.h"

#include <QFile>

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

FileDescriptor FileContents::open(const QString &file)
{
    // Opening a pipe would wait for somebody who writes into it.
    FileDescriptor opened(::open(QFile::encodeName(file).constData(), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    struct stat status;
    if (!opened || ::fstat(*opened, &status) != 0) {
        errno = MountedDisks::reason(errno, file);
        return FileDescriptor();
    }
    if (S_ISREG(status.st_mode))
        return opened;
    // The swap hands the old descriptor to the temporary, which closes it here. Closing may change
    // errno, so the reason is set after it.
    opened = FileDescriptor();
    errno = S_ISDIR(status.st_mode) ? EISDIR : EINVAL;
    return opened;
}

std::optional<QByteArray> FileContents::read(const QString &file)
{
    const FileDescriptor opened = open(file);
    return opened ? read(*opened) : std::nullopt;
}

std::optional<QByteArray> FileContents::read(int descriptor)
{
    struct stat status;
    if (::fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode))
        return {};
    if (status.st_size > mostBytes) {
        errno = EFBIG;
        return {};
    }
    // A file of 5 bytes gets room for 6: the first `pread` gives 5, the second has room for 1 and
    // gives 0, which is the end.
    QByteArray bytes(status.st_size + 1, Qt::Uninitialized); // one more, so that the end shows at once
    for (qsizetype size = 0, end = -1;;) {
        const ssize_t got = ::pread(descriptor, bytes.data() + size, size_t(bytes.size() - size), size);
        if (got < 0 && errno != EINTR)
            return {};
        size += std::max<ssize_t>(got, 0);
        if (got == 0) {
            // `end` starts at -1, so the first empty answer asks `goesOn`. If the file is said to
            // be longer, it is read once more from there, and a second empty answer at the same
            // size ends it.
            if (size == end || !goesOn(descriptor, size)) {
                bytes.resize(size);
                return bytes;
            }
            end = size;
        }
        if (size > mostBytes) {
            errno = EFBIG;
            return {};
        }
        if (size == bytes.size())
            bytes.resize(2 * size + 4096); // it has grown, or says nothing of its size
    }
}

bool FileContents::goesOn(int descriptor, qsizetype size)
{
    struct stat status;
    return ::fstat(descriptor, &status) == 0 && status.st_size > size;
}

int FileContents::write(int descriptor, const QByteArray &data)
{
    // A write may take only a part, so the next one goes on behind it; one that a signal
    // interrupted is repeated.
    for (qsizetype done = 0; done < data.size();) {
        const ssize_t written = ::write(descriptor, data.constData() + done, size_t(data.size() - done));
        if (written > 0)
            done += written;
        else if (written == 0 || errno != EINTR)
            return written == 0 ? ENOSPC : errno;
    }
    return 0;
}
