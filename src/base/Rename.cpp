#include "base/Rename.h"

#include "base/FailingDrive.h"
#include "base/FileContents.h"
#include "base/FolderBounds.h"
#include "base/Spelling.h"

#include <QFile>

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

/// For file systems of other computers, which know only the rename that replaces. A drive that fails may have done what it was asked
/// all the same: then the new name can be the only one that the file has.
int renameInSteps(const char *from, const char *to)
{
    struct stat status;
    if (::lstat(from, &status) != 0)
        return errno;
    if (S_ISDIR(status.st_mode)) {
        // A folder replaces nothing but an empty folder, and that only if it appears after this look.
        if (::lstat(to, &status) == 0)
            return EEXIST;
        return ::rename(from, to) == 0 ? 0 : errno;
    }
    // A second name for the same file can't replace anything; then the first one goes.
    if (::link(from, to) == 0) {
        if (::unlink(from) == 0 || errno == ENOENT)
            return 0;
        const int error = errno;
        if (!isDriveFailing(error))
            ::unlink(to);
        return error;
    }
    if (errno == EEXIST)
        return errno;
    // No second names here, whatever the drive calls that: take the name with an empty file, which nobody else can then do.
    const int placeholder = ::open(to, O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
    if (placeholder < 0)
        return errno;
    ::close(placeholder);
    if (::rename(from, to) == 0)
        return 0;
    const int error = errno;
    if (isDriveFailing(error) && !FileContents::open(QFile::decodeName(from)))
        return error;
    ::unlink(to);
    if (error != EPERM && error != EEXIST)
        return error;
    // Some servers rename only to free names, and then nothing needs to hold one. Another program may have tried that a moment ago.
    constexpr int patience = 5;
    for (int attempt = 1;; ++attempt) {
        if (::rename(from, to) == 0)
            return 0;
        const int second = errno;
        if (!isDriveFailing(second) && ::lstat(to, &status) == 0)
            return EEXIST;
        if ((second != EPERM && second != EEXIST) || attempt == patience)
            return second;
    }
}

} // namespace

int renameWithoutReplacing(const QString &from, const QString &to)
{
    if (FolderBounds::isBeyond(from) || FolderBounds::isBeyond(to))
        return FileError::LeadsOutside;
    const QByteArray source = QFile::encodeName(from);
    const QByteArray target = QFile::encodeName(to);
    if (::renameat2(AT_FDCWD, source.constData(), AT_FDCWD, target.constData(), RENAME_NOREPLACE) == 0)
        return 0;
    if (errno != EINVAL && errno != ENOSYS && errno != EOPNOTSUPP)
        return errno;
    return renameInSteps(source.constData(), target.constData());
}

FileResult<QString> renameToFreeName(const QString &from, const QString &to, NameTaken taken)
{
    // The look for a free name is only a guess: another program may take it meanwhile, and then the next one is tried.
    QString wanted = to;
    for (QString candidate = to;;) {
        const auto twin = taken == NameTaken::Number ? Spelling::twin(candidate) : std::nullopt;
        const int error = twin && *twin != from ? EEXIST : renameWithoutReplacing(from, candidate);
        if (error == 0)
            return Spelling::taken(candidate);
        const auto next = taken == NameTaken::Number ? FileNames::instead(wanted, error) : std::nullopt;
        if (!next)
            return FileError{error, to};
        candidate = *next;
    }
}
