#include "base/TemporaryItem.h"

#include "base/FailingDrive.h"
#include "base/FileContents.h"
#include "base/FolderBounds.h"
#include "base/FolderListing.h"
#include "base/Leftovers.h"
#include "base/MountedDisks.h"
#include "base/Rename.h"
#include "base/TemporaryName.h"

#include <QFile>
#include <QFileInfo>
#include <QMutex>
#include <QSet>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

FileDescriptor make(const QByteArray &path, TemporaryItem::Kind kind)
{
    if (kind == TemporaryItem::File)
        return FileDescriptor(::open(path.constData(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0666));
    if (::mkdir(path.constData(), 0777) != 0)
        return FileDescriptor();
    return FileDescriptor(::open(path.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
}

/// Answers 0 or errno.
int renameAs(unsigned way, const QString &from, const QString &to)
{
    return ::renameat2(AT_FDCWD, QFile::encodeName(from).constData(), AT_FDCWD, QFile::encodeName(to).constData(), way) == 0 ? 0 : errno;
}
int exchange(const QString &one, const QString &other) { return renameAs(RENAME_EXCHANGE, one, other); }
int renameInOneStep(const QString &from, const QString &to) { return renameAs(RENAME_NOREPLACE, from, to); }

/// Whether the file system knows no other rename than the one that replaces.
bool isWayUnknown(int error) { return error == EINVAL || error == ENOSYS || error == EOPNOTSUPP; }

/// Some encrypted drives take only much shorter names than others. Answers 0 or errno.
int hide(const QString &file, QString &hidden, int (*rename)(const QString &from, const QString &to))
{
    const int error = rename(file, hidden);
    const auto shorter = error == ENAMETOOLONG ? FileNames::instead(hidden, error) : std::nullopt;
    if (!shorter)
        return error;
    hidden = *shorter;
    return rename(file, hidden);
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

} // namespace

void TemporaryItem::removeLeftovers(const QString &folder)
{
    const auto entries = listFolder(folder);
    if (!entries)
        return;
    for (const FolderEntry &entry : *entries) {
        if (!TemporaryName::isOne(entry.name) || (entry.kind != FolderEntry::File && entry.kind != FolderEntry::Folder))
            continue;
        const QString path = folder + u'/' + entry.name;
        const FileDescriptor open(::open(QFile::encodeName(path).constData(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC));
        if (!open || ::flock(*open, LOCK_EX | LOCK_NB) != 0)
            continue;
        const auto former = TemporaryName::former(entry.name);
        const bool isEmpty = ::lseek(*open, 0, SEEK_END) == 0; // it only held a name for another one, or the disk never got its text
        if (former && !isEmpty)
            Leftovers::removeKnown(path, folder + u'/' + *former);
        else
            Leftovers::remove(path);
    }
}

bool TemporaryItem::removeLeftoversOnce(const QString &folder)
{
    static QMutex mutex;
    // Never destroyed: settings are still written when the program ends.
    static auto &seen = *new QSet<QString>;
    {
        const QMutexLocker locker(&mutex);
        if (seen.contains(folder))
            return false;
        seen.insert(folder);
    }
    removeLeftovers(folder);
    return true;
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
        m_path = folder + u'/' + TemporaryName::forNew();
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
        return isDriveFailing(reason) ? reason : FileError::ChangedSince;
    }
    const QString inside = u"/proc/self/fd/%1/"_s.arg(*folder);
    const QString there = inside + info.fileName();
    const QString made = inside + FileNames::fileName(m_path);
    QString item = inside + TemporaryName::forReplaced(info.fileName(), {contents, own});
    const auto leave = [&] {
        letGo();
        return Leftovers::removeKnown(item, there);
    };
    // Whoever finds the hidden file from now on, be it after a power cut, knows by its name what may go.
    int exchanged = hide(made, item, renameInOneStep);
    if (exchanged == 0) {
        m_path = FileNames::folderOf(m_path) + u'/' + FileNames::fileName(item);
        exchanged = exchange(item, there); // so that what really stood there can still be looked at, and put back
    }
    if (isWayUnknown(exchanged)) { // then it can only be looked at before
        const auto before = FileContents::read(there);
        return before == contents ? replace(target) : !before && isDriveFailing(errno) ? errno : FileError::ChangedSince;
    }
    if (exchanged != 0) { // it may have been done all the same
        leave();
        Leftovers::remove(made);
        return exchanged == ENOENT ? FileError::ChangedSince : exchanged;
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
    if (!old && error == ENOENT) { // another program has cleaned up here: what it didn't know has a name again
        letGo();
        return 0;
    }
    const bool isKnown = old == contents;
    if (isKnown && !isOpen) {
        letGo();
        Leftovers::remove(item);
        return 0;
    }
    const int back = exchange(item, there);
    // Whoever has moved the file in this moment meant what had stood there. What is hidden by now, or a file of another kind, may be
    // about to go: many programs put a file aside so while they write it anew.
    const QFileInfo moved(back == ENOENT ? QFile::symLinkTarget(u"/proc/self/fd/%1"_s.arg(*m_open)) : QString());
    if (!moved.fileName().isEmpty() && !moved.filePath().contains("/."_L1) && moved.suffix() == info.suffix())
        exchange(item, moved.filePath());
    const auto found = leave(); // if somebody wrote once more meanwhile, both versions stay
    if (back != 0 && back != ENOENT)
        return back;
    return isKnown && found != Leftovers::Found::News ? ETXTBSY : FileError::ChangedSince;
}

bool TemporaryItem::removeOnly(const QString &file, const QByteArray &contents)
{
    if (FileContents::read(file) != contents)
        return false;
    // Where nobody looks for it, nobody can replace it between the look and the end.
    QString hidden = FileNames::folderOf(file) + u'/' + TemporaryName::forReplaced(FileNames::fileName(file), {contents});
    const int error = hide(file, hidden, renameWithoutReplacing);
    if (error != 0 && !isDriveFailing(error)) // else it may be hidden all the same
        return false;
    return Leftovers::removeKnown(hidden, file) == Leftovers::Found::Known;
}

FileResult<QString> TemporaryItem::settle(const QString &target, NameTaken taken)
{
    auto place = renameToFreeName(m_path, target, taken);
    if (place)
        letGo();
    return place;
}
