#include "base/FileMover.h"

#include "base/FolderListing.h"
#include "base/FolderMaking.h"
#include "base/FolderSync.h"
#include "base/MountedDisks.h"
#include "base/PathCheck.h"
#include "base/Rename.h"
#include "base/Spelling.h"
#include "base/StagedCopy.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>
#include <cerrno>
#include <sys/stat.h>
#include <unistd.h>

namespace {

bool isSameItem(const QString &one, const QString &other)
{
    struct stat first;
    struct stat second;
    return ::lstat(QFile::encodeName(one).constData(), &first) == 0 && ::lstat(QFile::encodeName(other).constData(), &second) == 0
        && first.st_dev == second.st_dev && first.st_ino == second.st_ino;
}

using Spelling::isListed;

/// Whether `to` counts as taken only because its file system ignores case or composition, and finds `from` there.
bool isOtherSpelling(const QString &from, const QString &to)
{
    if (isSameItem(from, to))
        return !(isListed(from) && isListed(to)); // else two names of one file
    // Some drives take each spelling for an item of its own when they are asked for it.
    return FileNames::folderOf(from) == FileNames::folderOf(to) && FileNames::key(FileNames::fileName(from)) == FileNames::key(FileNames::fileName(to))
        && FileNames::isTaken(to) && !isListed(to);
}

/// Such file systems take a rename to another spelling for none, so it goes by a name between.
FileResult<QString> respell(const QString &from, const QString &to)
{
    const auto between = renameToFreeName(from, FileNames::freeFile(from), NameTaken::Number);
    if (!between)
        return between;
    const int error = renameWithoutReplacing(*between, to);
    if (error == 0)
        return Spelling::taken(to);
    const auto back = renameToFreeName(*between, from, NameTaken::Number);
    return back && *back == from ? FileResult<QString>(FileError{error, to}) : back;
}

FileResult<QString> moveToOtherFileSystem(const QString &from, const QString &to)
{
    if (FileNames::isTaken(to))
        return FileError{EEXIST, to};
    // What can't be removed there would otherwise be copied first, and then stand in both places.
    if (::access(QFile::encodeName(QFileInfo(from).path()).constData(), W_OK) != 0)
        return FileError{errno, from};
    StagedCopy copy(from, to);
    const auto place = copy.settle(NameTaken::Fail);
    if (place)
        copy.removeSource();
    return place;
}

FileResult<QString> moveToFreeName(const QString &from, const QString &to)
{
    const int error = renameWithoutReplacing(from, to);
    if (error == EXDEV)
        return moveToOtherFileSystem(from, to);
    if (error == EACCES) {
        const QString folder = FileNames::folderOf(from);
        return FileError{error, ::access(QFile::encodeName(folder).constData(), W_OK) != 0 ? folder : FileNames::folderOf(to)};
    }
    return error == 0 ? FileResult<QString>(Spelling::taken(to)) : FileError{MountedDisks::reason(error, from), to};
}

bool isFolder(const QString &path)
{
    const QFileInfo info(path);
    return info.isDir() && !info.isSymLink();
}

struct Merging {
    QList<FileMover::Moved> items = {};
    QStringList emptied = {}; ///< folders, each after those in it
    std::optional<FileError> error = {};
};

/// What is to be moved so that one is merged into the other. False when an error ended it.
bool listItems(const QString &from, const QString &wanted, FileMover::Links links, Merging &merging)
{
    const QString to = links == FileMover::Links::Kept && isFolder(from) ? FileMover::realFolder(wanted) : wanted;
    if (!isFolder(from) || !QFileInfo(to).isDir() || isSameItem(from, to) || PathCheck::isIntoItself(from, to)) {
        merging.items.append({from, to});
        return true;
    }
    const auto listing = listFolder(from);
    if (!listing) {
        merging.error = listing.error();
        return false;
    }
    QList<FolderEntry> entries = *listing;
    std::sort(entries.begin(), entries.end(), [](const auto &a, const auto &b) { return a.name < b.name; });
    for (const FolderEntry &entry : entries) {
        if (!listItems(from + u'/' + entry.name, to + u'/' + entry.name, links, merging))
            return false;
    }
    merging.emptied.append(from);
    return true;
}

} // namespace

FileResult<QString> FileMover::move(const QString &from, const QString &to, NameTaken taken, const Announce &announce)
{
    if (!FileNames::isTaken(from))
        return FileError{errno, from};
    if (from == to)
        return to;
    if (PathCheck::isIntoItself(from, to))
        return FileError{FileError::IntoItself, from};
    const QString folder = FileNames::folderOf(to);
    if (const int error = folder == FileNames::folderOf(from) ? 0 : makeFolders(folder))
        return FileError{error, to};
    // Nearly always the name is free: a slow drive isn't asked before, and another program may take it meanwhile.
    QString wanted = to;
    for (QString target = to; target != from;) {
        if (announce)
            announce({{from, target}});
        const auto twin = Spelling::twin(target); // an item never stands in its own way
        const auto place = twin && *twin != from ? FileResult<QString>(FileError{EEXIST, target}) : moveToFreeName(from, target);
        if (place)
            return place;
        if (place.error().code == EEXIST && target == to && isOtherSpelling(from, to))
            return respell(from, to);
        const auto next = taken == NameTaken::Number ? FileNames::instead(wanted, place.error().code) : std::nullopt;
        if (!next)
            return place;
        target = *next;
    }
    return from; // its name was cut before
}

FileMover::Merge FileMover::merge(const QString &from, const QString &to, const Announce &announce, Links links)
{
    Merging merging;
    listItems(from, to, links, merging);
    if (announce)
        announce(merging.items);
    Merge result{{}, merging.error};
    for (const Moved &item : std::as_const(merging.items)) {
        const auto place = move(item.from, item.to, NameTaken::Number, announce);
        if (!place) {
            result.error = place.error();
            break;
        }
        result.moved.append({item.from, *place});
    }
    for (const QString &folder : std::as_const(merging.emptied))
        ::rmdir(QFile::encodeName(folder).constData()); // stays when something is left, or arrived meanwhile
    return result;
}

void FileMover::synchronise(const QList<Moved> &moved)
{
    QStringList folders; // where nothing has arrived yet, nothing may be gone for good
    for (const Moved &item : moved) {
        if (!item.to.isEmpty()) // else the desktop's trash has it
            folders.append(FileNames::folderOf(item.to));
    }
    for (const Moved &item : moved) {
        QString folder = FileNames::folderOf(item.from);
        while (!QFileInfo::exists(folder) && folder.size() > 1) // it may have gone, too
            folder = FileNames::folderOf(folder);
        folders.append(folder);
    }
    folders.removeDuplicates();
    std::ranges::for_each(folders, synchroniseFolder);
}

QString FileMover::realFolder(const QString &folder)
{
    QString place = folder;
    for (int number = 2; FileNames::isTaken(place) && !isFolder(place); ++number)
        place = FileNames::numbered(folder, number);
    return place;
}
