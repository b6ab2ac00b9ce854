/*
 * Tells whether a path is taken and how its name is really spelled, asking the drive as little as
 * it can. `isTaken` answers from a folder's listing where that settles it, else by a look at the
 * single path; `find` builds on it and mends the spelling folder by folder. What was learned is
 * kept in `m_shared`.
 */
#include "base/DriveMemory.h"

#include "base/FailingDrive.h"
#include "base/FileNames.h"
#include "base/FolderListing.h"

#include <algorithm>
#include <cerrno>

namespace {

using FileNames::composed;
QString folded(const QString &name) { return composed(name).toCaseFolded(); }

std::optional<bool> lookFor(const QString &path)
{
    if (FileNames::isTaken(path))
        return true;
    // Reads `errno` from the look just made, so no other call may come between.
    return isNothingThere(errno) ? std::optional(false) : std::nullopt;
}

} // namespace

DriveMemory DriveMemory::silent() const
{
    DriveMemory memory = *this;
    memory.m_isSilent = true;
    return memory;
}

DriveMemory DriveMemory::trusting()
{
    DriveMemory memory;
    memory.m_isSilent = memory.m_isTrusting = true;
    return memory;
}

std::optional<DriveMemory::Folder> DriveMemory::look(const QString &folder)
{
    const auto entries = listFolder(folder);
    // A missing folder counts as listed and empty; after other errors nothing is known.
    if (!entries)
        return isNothingThere(entries.error().code) ? std::optional(Folder{true}) : std::nullopt;
    Folder listed{true};
    for (const FolderEntry &entry : *entries)
        listed.names[folded(entry.name)].append(entry.name);
    return listed;
}

DriveMemory::Folder DriveMemory::list(const QString &folder) const
{
    return get(m_shared->folders, folder, [&folder] { return look(folder); });
}

/// Somebody's folder of pictures may be large: for a single file it isn't listed.
bool DriveMemory::isWorthListing(const QString &folder) const
{
    if (const std::shared_lock lock(m_shared->mutex); m_shared->folders.contains(folder))
        return true;
    const std::lock_guard lock(m_shared->mutex);
    // The first question about a folder only notes it, the second makes it worth listing. The
    // shared lock above has ended with its `if`; held on, it would block this one.
    return !m_isSilent && !m_shared->met.insert(folder).second;
}

bool DriveMemory::isTaken(const QString &path) const
{
    if (m_isTrusting)
        return true;
    const QString folder = path.lastIndexOf(u'/') < 0 ? QString() : FileNames::folderOf(path), name = FileNames::fileName(path);
    if (!folder.isEmpty() && !name.isEmpty() && isWorthListing(folder)) {
        const Folder listed = list(folder);
        const QStringList names = listed.names.value(folded(name));
        if (names.contains(name))
            return true;
        // Absence is proof only if the folder was really listed and no name differs merely in case
        // or composition.
        if (listed.isListed && names.isEmpty())
            return false;
    }
    return get(m_shared->taken, path, [&path] { return lookFor(path); }); // the drive decides whether another case is the same name
}

std::optional<QString> DriveMemory::find(const QString &path) const
{
    if (isTaken(path))
        return path;
    const QString name = FileNames::fileName(path);
    if (name.isEmpty() || name.size() == path.size())
        return {};
    // For "/n/Img/a.PNG" this may give "/n/img", in whose listing "a.png" is then found.
    const auto folder = find(FileNames::folderOf(path));
    if (!folder)
        return {};
    QStringList names = list(*folder).names.value(folded(name));
    if (names.isEmpty())
        return {};
    // Two names may differ from the wanted one by case only; the answer must not depend on the listing's order.
    const auto order = [wanted = composed(name)](const QString &name) { return std::pair(composed(name) != wanted, name); };
    // `false` sorts first, so a name equal once composed wins, then the smallest.
    const QString found = *std::ranges::min_element(names, {}, order);
    return folder->endsWith(u'/') ? *folder + found : *folder + u'/' + found;
}
