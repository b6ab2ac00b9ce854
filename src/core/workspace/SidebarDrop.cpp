/*
 * Decides from paths alone where items dragged over the sidebar may land. One item that can go
 * there is enough, even if others can't; a default Target, of kind None, means that nothing can be
 * dropped.
 */
#include "core/workspace/SidebarDrop.h"

#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"

#include <algorithm>

using NotePaths::isBelow;

bool SidebarDrop::canMove(const QStringList &items, const QString &folder, const QString &root)
{
    return std::ranges::any_of(items, [&](const QString &item) {
        // This is -1 for a path without a slash; `isBelow` has to stay in front of `first(name)`,
        // which needs a real place.
        const qsizetype name = item.lastIndexOf(u'/');
        const bool isThere = isBelow(item, root) && item.first(name) == folder;
        return !isThere && !NotePaths::isWithin(folder, item);
    });
}

SidebarDrop::Target SidebarDrop::target(const Place &place, const QStringList &items, const QString &root)
{
    // Items from outside the workspace don't count here: they can be copied into a folder, but not
    // put away.
    const auto canLeaveFor = [&](QLatin1StringView folder) {
        return std::ranges::any_of(items, [&](const QString &item) {
            return isBelow(item, root) && !isBelow(item, SystemFolders::path(root, folder));
        });
    };
    switch (place.kind) {
    case Place::Folder:
        return canMove(items, place.folder, root) ? Target{Target::Folder, place.folder} : Target();
    case Place::Blank:
    case Place::AllNotes:
    case Place::FoldersHeader:
        return canMove(items, root, root) ? Target{Target::Root} : Target();
    case Place::Archive:
        return canLeaveFor(SystemFolders::archive) ? Target{Target::Archive} : Target();
    case Place::Trash:
        return canLeaveFor(SystemFolders::trash) ? Target{Target::Trash} : Target();
    case Place::Other:
        break;
    }
    return {};
}
