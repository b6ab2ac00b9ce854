#include "base/TemporaryItem.h"

#include "base/FailingDrive.h"
#include "base/FileContents.h"
#include "base/FolderBounds.h"
#include "base/FolderListing.h"
#include "base/Leftovers.h"
#include "base/MountedDisks.h"
#include "base/Rename.h"

#include <QFile>
#include <QFileInfo>
#include <QMutex>
#include <QRandomGenerator>
#include <QSet>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

constexpr QStringView prefix = u".~vantu-";
constexpr int randomLength = 8;

QString randomName()
{
    QString name = prefix.toString();
    for (int i = 0; i < randomLength; ++i)
        name += QChar(u'a' + QRandomGenerator::system()->bounded(26));
    return name;
}

FileDescriptor make(const QByteArray &path, TemporaryItem::Kind kind)
{
    if (kind == TemporaryItem::File)
        return FileDescriptor(::open(path.constData(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0666));
    if (::mkdir(path.constData(), 0777) != 0)
        return FileDescriptor();
    return FileDescriptor(::open(path.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
}

/// Answers 0 or errno; EINVAL where the file system can't do it.
int exchange(const QString &one, const QString &other)
{
    const QByteArray first = QFile::encodeName(one);
    const QByteArray second = QFile::encodeName(other);
    return ::renameat2(AT_FDCWD, first.constData(), AT_FDCWD, second.constData(), RENAME_EXCHANGE) == 0 ? 0 : errno;
}

/// Whether somebody has the file open to write into it. Only then is it refused a lease; where there are none, nobody knows.
bool isBeingWritten(int file)
{
    ::fcntl(file, F_SETSIG, SIGURG); // should anybody break the lease at once: this signal does no harm
    const bool isRefused = ::fcntl(file, F_SETLEASE, F_RDLCK) != 0 && errno == EAGAIN;
    ::fcntl(file, F_SETLEASE, F_UNLCK);
    return isRefused;
}

/// Locks a new item. False when somebody took it for a leftover in the moment before.
bool claim(int descriptor)
{
    ::flock(descriptor, LOCK_EX); // a file system without locks has no leftovers removed either
    struct stat status;
    return ::fstat(descriptor, &status) != 0 || status.st_nlink > 0;
}

/// Once a folder is enough: this process removes its own.
void removeLeftoversOnce(const QString &folder)
{
    static QMutex mutex;
    // Never destroyed: settings are still written when the program ends.
    static auto &seen = *new QSet<QString>;
    {
        const QMutexLocker locker(&mutex);
        if (seen.contains(folder))
            return;
        seen.insert(folder);
    }
    TemporaryItem::removeLeftovers(folder);
}

} // namespace

bool TemporaryItem::isTemporaryName(QStringView name)
{
    return name.size() == prefix.size() + randomLength && name.startsWith(prefix);
}

void TemporaryItem::removeLeftovers(const QString &folder)
{
    const auto entries = listFolder(folder);
    if (!entries)
        return;
    for (const FolderEntry &entry : *entries) {
        if (!isTemporaryName(entry.name) || (entry.kind != FolderEntry::File && entry.kind != FolderEntry::Folder))
            continue;
        const QString path = folder + u'/' + entry.name;
        const FileDescriptor open(::open(QFile::encodeName(path).constData(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC));
        if (open && ::flock(*open, LOCK_EX | LOCK_NB) == 0)
            Leftovers::remove(path);
    }
}

TemporaryItem::TemporaryItem(const QString &target, Kind kind)
{
    const QString folder = QFileInfo(target).path();
    if (MountedDisks::isAway(folder)) {
        m_error = ENOMEDIUM; // once the disk is back, nobody would see it any more
        return;
    }
    if (FolderBounds::leadsOut(folder)) {
        m_error = FileError::LeadsOutside;
        return;
    }
    removeLeftoversOnce(folder);
    do {
        m_path = folder + u'/' + randomName();
        m_open = make(QFile::encodeName(m_path), kind);
        if (!m_open && errno != EEXIST) {
            m_error = errno;
            if (isDriveFailing(m_error) && kind == File)
                Leftovers::removeUnsure(m_path);
            else if (isDriveFailing(m_error))
                Leftovers::remove(m_path);
            return;
        }
    } while (!m_open || !claim(*m_open));
    if (MountedDisks::isAway(folder)) { // it has gone meanwhile
        m_open = FileDescriptor();
        ::remove(QFile::encodeName(m_path).constData());
        m_error = ENOMEDIUM;
    }
}

TemporaryItem::~TemporaryItem()
{
    if (!m_open || m_isSettled)
        return;
    m_open = FileDescriptor(); // network drives only hide a file that is open
    Leftovers::remove(m_path);
}

void TemporaryItem::letGo()
{
    m_isSettled = true;
    m_open = FileDescriptor(); // as long as it is open, others see a file that is being written
}

int TemporaryItem::replace(const QString &target)
{
    if (::rename(QFile::encodeName(m_path).constData(), QFile::encodeName(target).constData()) != 0)
        return errno;
    letGo();
    return 0;
}

int TemporaryItem::replaceOnly(const QString &target, const QByteArray &contents, const QByteArray &own)
{
    // By way of the open folder: somebody may give it another name while the two files change places.
    const QFileInfo info(target);
    const FileDescriptor folder(::open(QFile::encodeName(info.path()).constData(), O_PATH | O_DIRECTORY | O_CLOEXEC));
    if (!folder) {
        const int reason = MountedDisks::reason(errno, info.path());
        return isDriveFailing(reason) ? reason : ESTALE;
    }
    const QString inside = u"/proc/self/fd/%1/"_s.arg(*folder);
    const QString there = inside + info.fileName();
    const QString item = inside + QFileInfo(m_path).fileName();
    // Whichever of the two known texts is left hidden in the end, nobody needs it; anything else gets a name.
    const auto leave = [&] {
        letGo();
        return Leftovers::removeOnly(item, {contents, own}, there);
    };
    // The two files change places, so that what really stood there can still be looked at, and put back.
    if (const int error = exchange(item, there)) {
        if (error == EINVAL || error == ENOSYS || error == EOPNOTSUPP) { // then it can only be looked at before
            const auto before = FileContents::read(there);
            return before == contents ? replace(target) : !before && isDriveFailing(errno) ? errno : ESTALE;
        }
        if (isDriveFailing(error))
            leave(); // they may have changed places all the same
        return error == ENOENT ? ESTALE : error;
    }
    FileDescriptor replaced = FileContents::open(item);
    const bool isOpen = replaced && isBeingWritten(*replaced); // before the look: whoever is done by now has written all
    const auto old = replaced ? FileContents::read(*replaced) : std::nullopt;
    const int error = errno;
    replaced = FileDescriptor(); // network drives only hide a file that is open
    if (!old && isDriveFailing(error)) {
        leave();
        return error;
    }
    const bool isKnown = old == contents;
    if (isKnown && !isOpen) {
        letGo();
        Leftovers::remove(item);
        return 0;
    }
    const int back = exchange(item, there);
    const auto found = leave(); // if somebody wrote once more meanwhile, both versions stay
    if (isDriveFailing(back))
        return back;
    return isKnown && found != Leftovers::Found::News ? ETXTBSY : ESTALE;
}

bool TemporaryItem::removeOnly(const QString &file, const QByteArray &contents)
{
    // Where nobody looks for it, nobody can replace it between the look and the end.
    const QString hidden = QFileInfo(file).path() + u'/' + randomName();
    if (FileContents::read(file) != contents)
        return false;
    const int error = renameWithoutReplacing(file, hidden);
    if (error != 0 && !isDriveFailing(error)) // else it may be hidden all the same
        return false;
    return Leftovers::removeOnly(hidden, {contents}, file) == Leftovers::Found::Known;
}

FileResult<QString> TemporaryItem::settle(const QString &target, NameTaken taken)
{
    auto place = renameToFreeName(m_path, target, taken);
    if (place)
        letGo();
    return place;
}
