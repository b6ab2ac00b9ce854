#include "base/FileMover.h"

#include "base/FolderListing.h"
#include "base/FolderMaking.h"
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
        return to;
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
    return error == 0 ? FileResult<QString>(to) : FileError{error, to};
}

bool isFolder(const QString &path)
{
    const QFileInfo info(path);
    return info.isDir() && !info.isSymLink();
}

/// False when an error ended it.
bool mergeItem(const QString &from, const QString &wanted, const FileMover::Announce &announce, FileMover::Links links, FileMover::Merge &result)
{
    const QString to = links == FileMover::Links::Kept && isFolder(from) ? FileMover::realFolder(wanted) : wanted;
    if (!isFolder(from) || !QFileInfo(to).isDir() || isSameItem(from, to) || PathCheck::isIntoItself(from, to)) {
        const auto place = FileMover::move(from, to, NameTaken::Number, announce);
        if (place)
            result.moved.append({from, *place});
        else
            result.error = place.error();
        return bool(place);
    }
    const auto listing = listFolder(from);
    if (!listing) {
        result.error = listing.error();
        return false;
    }
    QList<FolderEntry> entries = *listing;
    std::sort(entries.begin(), entries.end(), [](const auto &a, const auto &b) { return a.name < b.name; });
    for (const FolderEntry &entry : entries) {
        if (!mergeItem(from + u'/' + entry.name, to + u'/' + entry.name, announce, links, result))
            return false;
    }
    ::rmdir(QFile::encodeName(from).constData()); // stays when something arrived meanwhile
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
    for (QString target = to;; target = FileNames::freeFile(to)) {
        if (announce)
            announce({from, target});
        const auto place = moveToFreeName(from, target);
        if (place || place.error().code != EEXIST)
            return place;
        if (target == to && isOtherSpelling(from, to))
            return respell(from, to);
        if (taken == NameTaken::Fail)
            return place;
    }
}

FileMover::Merge FileMover::merge(const QString &from, const QString &to, const Announce &announce, Links links)
{
    Merge result;
    mergeItem(from, to, announce, links, result);
    return result;
}

QString FileMover::realFolder(const QString &folder)
{
    QString place = folder;
    for (int number = 2; FileNames::isTaken(place) && !isFolder(place); ++number)
        place = FileNames::numbered(folder, number);
    return place;
}
