#include "base/RescueCopy.h"

#include "base/AppFolders.h"
#include "base/FileContents.h"
#include "base/FolderListing.h"
#include "base/MountedDisks.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QUuid>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <linux/fs.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

/// Once there was a copy. For signal handlers.
char trueFolder[PATH_MAX];

QByteArray pathOf(const QString &name) { return QFile::encodeName(AppFolders::state() + u'/' + name); }

/// Answers the open folder. Nobody else may look into it, whatever the files allowed that the texts belong to.
FileDescriptor makeFolder()
{
    const QString folder = AppFolders::state();
    QDir().mkpath(folder);
    const QByteArray path = QFile::encodeName(folder);
    ::chmod(path.constData(), 0700);
    return FileDescriptor(::open(path.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
}

/// Begins the name of a copy that isn't complete yet.
constexpr QChar unfinished = u'.';

/// Between a file, its disk, `beside` what lies near it, and what stands for the texts that it may hold: no path has it.
constexpr char separator[] = "//";
constexpr char beside = '~';
/// Begins the size of the text, and that of what follows it: the text that it was written over. Anything behind is older.
constexpr char sizes = '=';

/// One holds the latest copy while the next is written.
constexpr size_t mostSpares = 2;

/// Some file systems take new room for all that is written over, unless they are told not to while a file is empty.
void forbidCopying(int empty)
{
    int flags = 0;
    if (::ioctl(empty, FS_IOC_GETFLAGS, &flags) != 0)
        return;
    flags |= FS_NOCOW_FL;
    ::ioctl(empty, FS_IOC_SETFLAGS, &flags);
}

bool takeRoom(int file, qint64 bytes)
{
    int flags = 0;
    if (::ioctl(file, FS_IOC_GETFLAGS, &flags) != 0 || !(flags & FS_NOCOW_FL))
        return ::fallocate(file, FALLOC_FL_KEEP_SIZE, 0, bytes) == 0;
    // These hold the room only where something is written.
    const qint64 size = ::lseek(file, 0, SEEK_END);
    return size >= bytes || (FileContents::write(file, QByteArray(bytes - size, '\0')) == 0 && ::fsync(file) == 0);
}

QByteArray sparePath() { return pathOf(unfinished + QUuid::createUuid().toString(QUuid::WithoutBraces)); }

/// `line`: the first one of a copy. `texts`: what follows it.
RescueCopy::Left read(const QByteArray &line, const QByteArray &texts)
{
    const qsizetype end = line.indexOf(separator);
    RescueCopy::Left left{QFile::decodeName(line.first(end)), texts, line.sliced(end), {}};
    for (qsizetype start = end + 2, next; (next = line.indexOf(separator, start)) > 0; start = next + 2) {
        const QByteArray field = line.sliced(start, next - start);
        if (field.startsWith('/'))
            left.disk = QFile::decodeName(field);
        if (const qsizetype path = field.indexOf('/'); field.startsWith(beside) && path > 0)
            left.nearby = {QFile::decodeName(field.sliced(path)), {field.sliced(1, path - 1).toLongLong()}};
        if (field.startsWith(sizes)) {
            const QByteArrayList each = field.sliced(1).split('+');
            left.text = texts.left(each.first().toLongLong());
            if (each.size() > 1)
                left.overwritten = texts.mid(left.text.size(), each[1].toLongLong());
        }
    }
    return left;
}

QByteArray mark(const QString &text) { return QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256).toHex(); }

} // namespace

RescueCopy::RescueCopy() : m_name(QUuid::createUuid().toString(QUuid::WithoutBraces)) {}

RescueCopy::Spare::~Spare()
{
    if (file)
        ::unlink(path.constData());
}

bool RescueCopy::reserve(qint64 bytes)
{
    const FileDescriptor folder = makeFolder();
    while (folder && m_spares.size() < mostSpares) {
        const QByteArray path = sparePath();
        std::unique_ptr<Spare> spare(new Spare{path, FileDescriptor(::open(path.constData(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0600))});
        if (!spare->file)
            return false;
        ::flock(*spare->file, LOCK_EX | LOCK_NB);
        forbidCopying(*spare->file);
        if (!takeRoom(*spare->file, bytes))
            return false;
        m_spares.push_back(std::move(spare));
    }
    return folder && std::ranges::all_of(m_spares, [bytes](const auto &spare) { return takeRoom(*spare->file, bytes); });
}

int RescueCopy::keep(const QString &file, const QByteArray &text, const QStringList &replaced, const std::optional<NearbyFile> &nearby,
                     const std::optional<QByteArray> &overwritten)
{
    QByteArray line = QFile::encodeName(file);
    if (const QString disk = MountedDisks::holding(file); !disk.isEmpty())
        line += separator + QFile::encodeName(disk);
    if (nearby)
        line += separator + (beside + QByteArray::number(nearby->modified.nanoseconds)) + QFile::encodeName(nearby->path);
    for (const QString &other : replaced)
        line += separator + mark(other);
    line += separator + (sizes + QByteArray::number(text.size()));
    if (overwritten)
        line += '+' + QByteArray::number(overwritten->size());
    const FileDescriptor folder = makeFolder();
    if (!folder || (!*trueFolder && !::realpath(QFile::encodeName(AppFolders::state()).constData(), trueFolder)))
        return errno;
    // The first line says whose text it is, to people too who look here themselves.
    const QByteArray whole = line + '\n' + text + overwritten.value_or(QByteArray());
    int error = write(whole);
    if ((error == ENOSPC || error == EDQUOT) && writeOverSpare(whole))
        error = 0;
    if (error == 0)
        ::fsync(*folder);
    return error;
}

int RescueCopy::write(const QByteArray &whole)
{
    const QByteArray made = pathOf(unfinished + m_name);
    ::unlink(made.constData());
    FileDescriptor copy(::open(made.constData(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0600));
    if (!copy)
        return errno;
    ::flock(*copy, LOCK_EX | LOCK_NB);
    int error = FileContents::write(*copy, whole);
    if (error == 0 && (::fsync(*copy) != 0 || ::rename(made.constData(), pathOf(m_name).constData()) != 0))
        error = errno;
    if (error != 0) {
        ::unlink(made.constData());
        return error;
    }
    m_open = std::move(copy);
    return 0;
}

/// Others take at once what is set free on a full disk: so nothing is deleted or cut off, and the last copy becomes the next spare.
bool RescueCopy::writeOverSpare(const QByteArray &whole)
{
    const auto takes = [&whole](const auto &spare) {
        return ::lseek(*spare->file, 0, SEEK_SET) == 0 && FileContents::write(*spare->file, whole) == 0 && ::fsync(*spare->file) == 0;
    };
    const auto found = std::ranges::find_if(m_spares, takes);
    if (found == m_spares.end())
        return false;
    Spare &spare = **found;
    if (::renameat2(AT_FDCWD, spare.path.constData(), AT_FDCWD, pathOf(m_name).constData(), m_open ? RENAME_EXCHANGE : 0) != 0)
        return false;
    std::swap(m_open, spare.file);
    if (!spare.file)
        m_spares.erase(found);
    return true;
}

void RescueCopy::remove()
{
    const QByteArray path = pathOf(m_name), spare = sparePath();
    const bool wasSpare = m_open && m_spares.size() == mostSpares - 1;
    if (wasSpare && ::rename(path.constData(), spare.constData()) == 0)
        m_spares.emplace_back(new Spare{spare, std::move(m_open)});
    else if (m_open)
        ::unlink(path.constData());
    m_open = FileDescriptor();
}

std::vector<RescueCopy::Left> RescueCopy::left()
{
    std::vector<Left> found;
    const auto entries = listFolder(AppFolders::state());
    if (!entries)
        return found; // there never was any
    for (const FolderEntry &entry : *entries) {
        if (entry.kind != FolderEntry::File)
            continue;
        RescueCopy copy(entry.name);
        copy.m_open = FileDescriptor(::open(pathOf(entry.name).constData(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC));
        struct stat status;
        if (!copy.m_open || ::flock(*copy.m_open, LOCK_EX | LOCK_NB) != 0 || ::fstat(*copy.m_open, &status) != 0 || status.st_nlink == 0)
            continue; // somebody takes care of it, or has just brought it up to date
        const auto bytes = FileContents::read(*copy.m_open);
        if (entry.name.startsWith(unfinished))
            copy.remove();
        else if (const qsizetype line = bytes ? bytes->indexOf('\n') : -1; line > 0) {
            found.push_back(read(bytes->first(line) + separator, bytes->sliced(line + 1)));
            found.back().copy = std::move(copy);
        }
    }
    return found;
}

void RescueCopy::letGo()
{
    // Where a descriptor leads, the system says without asking any drive.
    char place[PATH_MAX];
    const size_t length = std::strlen(trueFolder);
    for (int descriptor = 3; length > 0 && descriptor < 1024; ++descriptor) {
        char link[32];
        std::snprintf(link, sizeof link, "/proc/self/fd/%d", descriptor);
        if (::readlink(link, place, sizeof place) > ssize_t(length) && std::strncmp(place, trueFolder, length) == 0)
            ::flock(descriptor, LOCK_UN);
    }
}

bool RescueCopy::Left::mayReplace(const QString &text) const { return replaced.contains(separator + mark(text)); }

bool RescueCopy::Left::isTorn(const QByteArray &contents) const
{
    if (!overwritten || contents.size() > std::max(text.size(), overwritten->size()) || contents.size() < std::min(text.size(), overwritten->size()))
        return false;
    constexpr qsizetype sector = 512; // no disk writes less at once
    for (qsizetype start = 0; start < contents.size(); start += sector) {
        const QByteArray piece = contents.mid(start, sector);
        if (!text.mid(start, sector).startsWith(piece) && !overwritten->mid(start, sector).startsWith(piece))
            return false;
    }
    return true;
}
