#include "base/FileAttributes.h"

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

void copyExtendedAttributes(int from, int to)
{
    QByteArray names(64 * 1024, Qt::Uninitialized);
    const ssize_t length = ::flistxattr(from, names.data(), size_t(names.size()));
    if (length <= 0)
        return;
    names.truncate(length);
    QByteArray value(64 * 1024, Qt::Uninitialized);
    for (const QByteArray &name : names.split('\0')) {
        if (!isCarriedOver(name))
            continue;
        const ssize_t size = ::fgetxattr(from, name.constData(), value.data(), size_t(value.size()));
        if (size >= 0)
            ::fsetxattr(to, name.constData(), value.constData(), size_t(size), 0);
    }
}

} // namespace

bool FileAttributes::copy(int from, int to)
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
    ::fchmod(to, source.st_mode & 07777);
    copyExtendedAttributes(from, to);
    return isAlike;
}
