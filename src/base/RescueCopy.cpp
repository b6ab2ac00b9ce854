#include "base/RescueCopy.h"

#include "base/AppFolders.h"
#include "base/FileContents.h"
#include "base/FolderListing.h"
#include "base/MountedDisks.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QUuid>

#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <sys/file.h>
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

/// The first line of a copy.
RescueCopy::Left read(const QByteArray &line)
{
    const qsizetype end = line.indexOf(separator);
    RescueCopy::Left left{QFile::decodeName(line.first(end)), {}, line.sliced(end), {}};
    for (qsizetype start = end + 2, next; (next = line.indexOf(separator, start)) > 0; start = next + 2) {
        const QByteArray field = line.sliced(start, next - start);
        if (field.startsWith('/'))
            left.disk = QFile::decodeName(field);
        if (const qsizetype path = field.indexOf('/'); field.startsWith(beside) && path > 0)
            left.nearby = {QFile::decodeName(field.sliced(path)), {field.sliced(1, path - 1).toLongLong()}};
    }
    return left;
}

QByteArray mark(const QString &text) { return QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256).toHex(); }

} // namespace

RescueCopy::RescueCopy() : m_name(QUuid::createUuid().toString(QUuid::WithoutBraces)) {}

int RescueCopy::keep(const QString &file, const QByteArray &text, const QStringList &replaced, const std::optional<NearbyFile> &nearby)
{
    QByteArray line = QFile::encodeName(file);
    if (const QString disk = MountedDisks::holding(file); !disk.isEmpty())
        line += separator + QFile::encodeName(disk);
    if (nearby)
        line += separator + (beside + QByteArray::number(nearby->modified.nanoseconds)) + QFile::encodeName(nearby->path);
    for (const QString &other : replaced)
        line += separator + mark(other);
    const FileDescriptor folder = makeFolder();
    if (!folder || (!*trueFolder && !::realpath(QFile::encodeName(AppFolders::state()).constData(), trueFolder)))
        return errno;
    const QByteArray made = pathOf(unfinished + m_name);
    ::unlink(made.constData());
    FileDescriptor copy(::open(made.constData(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0600));
    if (!copy)
        return errno;
    ::flock(*copy, LOCK_EX | LOCK_NB);
    // The first line says whose text it is, to people too who look here themselves.
    int error = FileContents::write(*copy, line + '\n' + text);
    if (error == 0 && (::fsync(*copy) != 0 || ::rename(made.constData(), pathOf(m_name).constData()) != 0))
        error = errno;
    if (error != 0) {
        ::unlink(made.constData());
        return error;
    }
    ::fsync(*folder);
    m_open = std::move(copy);
    return 0;
}

void RescueCopy::remove()
{
    if (m_open)
        ::unlink(pathOf(m_name).constData());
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
            found.push_back(read(bytes->first(line) + separator));
            found.back().text = bytes->sliced(line + 1);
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
