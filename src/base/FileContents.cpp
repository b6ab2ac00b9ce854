#include "base/FileContents.h"

#include "base/FileDescriptor.h"

#include <QFile>

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>

std::optional<QByteArray> FileContents::read(const QString &file)
{
    const FileDescriptor open(::open(QFile::encodeName(file).constData(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    return open ? read(*open) : std::nullopt;
}

std::optional<QByteArray> FileContents::read(int descriptor)
{
    struct stat status;
    if (::fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode))
        return {};
    QByteArray bytes;
    for (qsizetype size = 0;;) {
        bytes.resize(std::max<qsizetype>(status.st_size, size) + 1); // one more, so that the end shows at once
        const ssize_t got = ::pread(descriptor, bytes.data() + size, size_t(bytes.size() - size), size);
        if (got < 0 && errno != EINTR)
            return {};
        size += std::max<ssize_t>(got, 0);
        if (got == 0) {
            bytes.resize(size);
            return bytes;
        }
    }
}
