#include "base/Spelling.h"

#include "base/FileNames.h"
#include "base/FolderListing.h"

#include <algorithm>

namespace {

bool contains(const QList<FolderEntry> &entries, const QString &name)
{
    return std::ranges::any_of(entries, [&name](const FolderEntry &entry) { return entry.name == name; });
}

} // namespace

bool Spelling::isListed(const QString &path)
{
    const auto entries = listFolder(FileNames::folderOf(path));
    return entries && contains(*entries, FileNames::fileName(path));
}

bool Spelling::isOther(const QString &path)
{
    const auto entries = listFolder(FileNames::folderOf(path));
    return entries && !contains(*entries, FileNames::fileName(path)) && FileNames::isTaken(path);
}

bool Spelling::isLeft(const QString &from, const QString &to)
{
    return FileNames::isTaken(from) && !(FileNames::key(from) == FileNames::key(to) && isOther(from));
}
