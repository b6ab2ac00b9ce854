#include "base/FileAttributes.h"

#include "base/FileDates.h"

#include <QByteArray>
#include <QList>

#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

constexpr const char *accessList = "system.posix_acl_access";

/// The user's own attributes and the access list; what the system labels itself it labels anew.
bool isCarriedOver(const QByteArray &name)
{
    return name.startsWith("user.") || name == accessList;
}

/// Answers the names of those that there were.
QList<QByteArray> copyExtendedAttributes(int from, int to)
{
    const QByteArray source = "/proc/self/fd/" + QByteArray::number(from); // also one that nobody may read by
    QByteArray names(64 * 1024, Qt::Uninitialized);
    names.truncate(std::max<ssize_t>(0, ::listxattr(source.constData(), names.data(), size_t(names.size()))));
    QByteArray value(64 * 1024, Qt::Uninitialized);
    const QList<QByteArray> all = names.split('\0');
    for (const QByteArray &name : all) {
        if (!isCarriedOver(name))
            continue;
        const ssize_t size = ::getxattr(source.constData(), name.constData(), value.data(), size_t(value.size()));
        if (size >= 0)
            ::fsetxattr(to, name.constData(), value.constData(), size_t(size), 0);
    }
    return all;
}

} // namespace

bool FileAttributes::copy(int from, int to, std::optional<FileTime> remembered)
{
    struct stat source, target;
    if (::fstat(from, &source) != 0 || ::fstat(to, &target) != 0)
        return false;
    // Only an administrator may give files away; where that fails, at least the group may do.
    const bool isAlike = (target.st_uid == source.st_uid && target.st_gid == source.st_gid)
        || ::fchown(to, source.st_uid, source.st_gid) == 0;
    if (!isAlike && ::fchown(to, uid_t(-1), source.st_gid) != 0)
        source.st_mode &= ~mode_t(S_ISUID | S_ISGID);
    ::fremovexattr(to, accessList); // a folder may give what is new there other rights
    if (::fstat(to, &target) != 0 || (target.st_mode & 07777) != (source.st_mode & 07777))
        ::fchmod(to, source.st_mode & 07777);
    if (!copyExtendedAttributes(from, to).contains(created))
        FileDates::setCreated(to, FileDates::created(from, remembered));
    return isAlike;
}
