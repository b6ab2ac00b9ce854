/*
 * Builds a copy inside a hidden folder beside the target, then renames it into place. The
 * constructor does all the copying: it walks the source recursively and keeps the error that ended
 * it in `m_error`, which `settle` reports instead of renaming. What was copied is noted in
 * `m_copied`, and `removeSource` works through that list to take the originals away. A move is
 * therefore construction, a successful `settle`, then `removeSource`, in this order.
 */
#include "base/StagedCopy.h"

#include "base/FileAttributes.h"
#include "base/FileDates.h"
#include "base/PortableName.h"
#include "base/Rename.h"

#include <QFile>

#include <cerrno>
#include <fcntl.h>
#include <limits.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// O_EXCL turns a name that is already there into EEXIST, by which `copyEntry` notices two names
// that the drive takes for one.
int openNew(const QString &path)
{
    return ::open(QFile::encodeName(path).constData(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
}

int copyInMemory(int from, int to)
{
    QByteArray buffer(256 * 1024, Qt::Uninitialized);
    for (;;) {
        const ssize_t length = ::read(from, buffer.data(), size_t(buffer.size()));
        if (length == 0)
            return 0;
        if (length < 0 && errno == EINTR)
            continue;
        if (length < 0)
            return errno;
        // A write may take less than it was given: if 600 of 1000 bytes went out, the next round
        // starts at 600 with the other 400. An interrupted one counts as 0 bytes and is repeated.
        for (ssize_t done = 0; done < length;) {
            const ssize_t written = ::write(to, buffer.constData() + done, size_t(length - done));
            if (written < 0 && errno != EINTR)
                return errno;
            done += qMax(written, ssize_t(0));
        }
    }
}

/// Inside the system as far as it goes (some file systems then share the data), and the rest by hand.
int copyContents(int from, int to)
{
    constexpr size_t step = 1 << 30;
    // Without offsets the call advances both descriptors, so `copyInMemory` goes on just where
    // this stopped. An error here isn't answered: the plain read and write then decide whether the
    // copy fails.
    while (::copy_file_range(from, nullptr, to, nullptr, step, 0) > 0) { }
    return copyInMemory(from, to);
}

std::optional<FolderEntry::Kind> kindOf(const QString &path)
{
    struct stat status;
    // lstat, so that a link counts as a link and not as what it leads to.
    if (::lstat(QFile::encodeName(path).constData(), &status) != 0)
        return {};
    switch (status.st_mode & S_IFMT) {
    case S_IFREG:
        return FolderEntry::File;
    case S_IFDIR:
        return FolderEntry::Folder;
    case S_IFLNK:
        return FolderEntry::Link;
    default:
        return FolderEntry::Other;
    }
}

} // namespace

StagedCopy::StagedCopy(const QString &from, const QString &target, std::function<bool()> isStopped, CopyChanges *changes)
    : m_from(from)
    , m_target(target)
    , m_isStopped(std::move(isStopped))
    , m_changes(changes)
    , m_stage(target, TemporaryItem::Folder)
    , m_error(m_stage.error())
{
    const auto kind = kindOf(from);
    if (!kind)
        m_error = errno;
    // While `m_error` is 0, `kind` surely has a value.
    if (m_error == 0)
        m_error = copyItem(from, *kind, copyPath());
}

FileResult<QString> StagedCopy::settle(NameTaken taken)
{
    if (m_error != 0)
        return FileError{m_error, m_from};
    const auto place = renameToFreeName(copyPath(), m_target, taken);
    // Only a failure for which `portableInstead` has another name gets a second try, and that one
    // uses NameTaken::Number whatever `taken` says.
    const auto portable = place ? std::nullopt : portableInstead(m_target, place.error().code);
    return portable ? renameToFreeName(copyPath(), *portable, NameTaken::Number) : place;
}

QString StagedCopy::copyPath() const
{
    // Inside the stage folder rather than the folder itself: `settle` moves only the copy out, and
    // `m_stage` still removes its own folder in the end.
    return m_stage.path() + u"/copy"_s;
}

int StagedCopy::copyItem(const QString &from, FolderEntry::Kind kind, const QString &to)
{
    // Asked once per item, so a file that has been begun is copied to its end.
    if (m_isStopped && m_isStopped())
        return ECANCELED;
    switch (kind) {
    case FolderEntry::File:
        return copyFile(from, to);
    case FolderEntry::Link:
        return copyLink(from, to);
    case FolderEntry::Folder:
        return copyFolder(from, to);
    case FolderEntry::Other:
        break; // sockets, pipes and devices hold nothing
    }
    // A socket asked for by itself is an error; one inside a folder is passed over. It isn't noted
    // in `m_copied`, so `removeSource` leaves it and the folder around it.
    return from == m_from ? EINVAL : 0;
}

int StagedCopy::copyFile(const QString &from, const QString &to)
{
    const FileDescriptor source(::open(QFile::encodeName(from).constData(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC));
    if (!source)
        return errno;
    const FileTime modified = FileDates::modified(*source); // before reading: a later change is a change
    const FileDescriptor target(openNew(to));
    if (!target)
        return errno;
    if (const int error = copyContents(*source, *target))
        return error;
    FileAttributes::copy(*source, *target);
    // After the contents, since writing sets the date anew.
    FileDates::setModified(*target, modified);
    m_copied.append({from, FolderEntry::File, modified});
    return 0;
}

int StagedCopy::copyLink(const QString &from, const QString &to)
{
    char target[PATH_MAX + 1];
    const ssize_t length = ::readlink(QFile::encodeName(from).constData(), target, PATH_MAX);
    if (length < 0)
        return errno;
    // readlink doesn't terminate its answer; the array's extra byte has room for this even at
    // PATH_MAX.
    target[length] = '\0';
    if (::symlink(target, QFile::encodeName(to).constData()) != 0)
        return errno;
    m_copied.append({from, FolderEntry::Link, {}});
    return 0;
}

int StagedCopy::copyFolder(const QString &from, const QString &to)
{
    const FileDescriptor source(::open(QFile::encodeName(from).constData(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    if (!source || ::mkdir(QFile::encodeName(to).constData(), 0700) != 0)
        return errno;
    const FileTime modified = FileDates::modified(*source);
    const auto entries = listFolder(from);
    if (!entries)
        return entries.error().code;
    for (const FolderEntry &entry : *entries) {
        if (const int error = copyEntry(from, entry, to))
            return error;
    }
    const FileDescriptor target(::open(QFile::encodeName(to).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (!target)
        return errno;
    // Only now that the folder is filled: a read-only mode would refuse new entries. Its date
    // comes last, as each new entry changes it.
    FileAttributes::copy(*source, *target);
    struct stat status;
    if (::fstat(*target, &status) == 0) // a folder from a read-only medium could else be neither moved nor used
        ::fchmod(*target, (status.st_mode & 07777) | S_IRWXU);
    FileDates::setModified(*target, modified);
    m_copied.append({from, FolderEntry::Folder, modified});
    return 0;
}

// Without `m_changes` the first error ends the whole copy. With it, an entry that fails is noted
// and answered with 0, so that its neighbours are still copied.
int StagedCopy::copyEntry(const QString &from, const FolderEntry &entry, const QString &to)
{
    const QString source = from + u'/' + entry.name, wanted = to + u'/' + entry.name;
    if (!m_changes)
        return copyItem(source, entry.kind, wanted);
    QString copy = wanted;
    int error = copyItem(source, entry.kind, copy);
    if (error == EEXIST) // "Readme.md" and "README.md" are one name there
        error = copyItem(source, entry.kind, copy = FileNames::freeFile(wanted));
    else if (const auto portable = portableInstead(wanted, error))
        error = copyItem(source, entry.kind, copy = FileNames::freeFile(*portable));
    // Being stopped, or a full or read-only drive, would meet the next entries too.
    if (error == ECANCELED || error == ENOSPC || error == EDQUOT || error == EROFS)
        return error;
    if (error != 0) {
        m_changes->unread.append(source);
        ::remove(QFile::encodeName(copy).constData()); // as far as it came
    } else if (copy != wanted) {
        // For "/copy/sub/Readme.md" in the stage the key is "/sub/Readme.md", with its leading
        // slash; the value is a bare name without folders.
        m_changes->names.insert(wanted.sliced(copyPath().size()), FileNames::fileName(copy));
    }
    return 0;
}

void StagedCopy::removeSource() const
{
    // The copy must outlive a power cut before the original goes. Where the disk fails at that, both stay.
    if (::syncfs(m_stage.descriptor()) != 0)
        return;
    // Contents come before their folder, so rmdir finds it empty unless something stayed. A file
    // whose date differs from the one taken before reading is kept, and with it the folders above.
    for (const Copied &item : m_copied) {
        const QByteArray path = QFile::encodeName(item.path);
        if (item.kind == FolderEntry::Folder)
            ::rmdir(path.constData()); // refuses while anything is left in it
        else if (item.kind == FolderEntry::Link || FileDates::modified(item.path) == item.modified)
            ::unlink(path.constData());
    }
}
