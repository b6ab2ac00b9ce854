/*
 * Builds the tree of rows that the sidebar shows from the current state of the workspace, as plain
 * values. The fixed places come first, then the archive and the trash, then one header each for
 * folders and tags, whose nested rows come from recursive walks over the library's nodes. Counts
 * are taken while building, so the tree is a snapshot and has to be built again after a change.
 */
#include "ui/navigation/SidebarBranch.h"

#include "base/InterfaceText.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/Workspace.h"
#include "ui/navigation/PlaceTitle.h"

#include <algorithm>

namespace {

using Kind = SidebarItem::Kind;

SidebarBranch place(Kind kind, int count)
{
    const SidebarItem item{kind, {}};
    return {{.place = item, .title = placeTitle(item), .count = count}, {}};
}

int pinnedCount(Workspace &workspace)
{
    // Pins are paths relative to the root, so the root is put before them for the lookup. A pin
    // whose note is found in neither spelling, or is leaving, does not count, so the number can be
    // lower than that of the pins.
    const QSet<QString> &pins = workspace.pins().all();
    return int(std::count_if(pins.begin(), pins.end(), [&workspace](const QString &pin) {
        const auto at = [&workspace](const QString &path) { return workspace.library().note(workspace.root() + u'/' + path); };
        const NoteSummary *const composed = at(pin);
        const NoteSummary *const note = composed ? composed : at(pin.normalized(QString::NormalizationForm_D)); // as some systems write names
        return note && !LibraryContents::isLeaving(*note);
    }));
}

QList<SidebarBranch> folders(const QList<FileNode> &nodes, const NoteLibrary &library, bool withSubfolders)
{
    QList<SidebarBranch> branches;
    branches.reserve(nodes.size());
    for (const FileNode &node : nodes) {
        // The same flag goes down the recursion, so the counts at each depth follow one rule.
        branches.append({{.place = SidebarItem::folder(node.path), .title = node.name, .count = library.folderCount(node.path, withSubfolders)},
                         folders(node.children, library, withSubfolders)});
    }
    return branches;
}

/// The notes are in the list; folders without any have to show here.
SidebarBranch putAway(Kind kind, const QString &mirror, const NoteLibrary &library)
{
    // Counts the whole mirror with its subfolders, whatever the list is set to. The folders below
    // come as one flat level and keep a count of 0, which shows no number.
    SidebarBranch branch = place(kind, library.folderCount(mirror, true));
    for (const FileNode &folder : library.notelessFolders()) {
        if (NotePaths::isWithin(folder.path, mirror))
            branch.children.append({{.place = SidebarItem::folder(folder.path), .title = folder.name}, {}});
    }
    return branch;
}

QList<SidebarBranch> tags(const QList<TagNode> &nodes, const NoteLibrary &library)
{
    QList<SidebarBranch> branches;
    branches.reserve(nodes.size());
    for (const TagNode &node : nodes)
        branches.append({{.place = SidebarItem::tag(node.id), .title = node.name, .count = library.tagCount(node.id)}, tags(node.children, library)});
    return branches;
}

} // namespace

QList<SidebarBranch> SidebarBranch::of(Workspace &workspace)
{
    if (workspace.root().isEmpty())
        return {};
    const NoteLibrary &library = workspace.library();

    SidebarBranch all = place(Kind::AllNotes, library.activeCount());
    all.children = {place(Kind::Unfiled, library.unfiledCount()), place(Kind::Pinned, pinnedCount(workspace)),
                    place(Kind::Tasks, library.taskCount()), place(Kind::Files, int(workspace.attachments().files().size())),
                    place(Kind::Templates, int(library.templates().size()))};
    QList<SidebarBranch> branches{all};
    branches.append(putAway(Kind::Archive, SystemFolders::mirrors(workspace.root()).archive, library));
    branches.append(putAway(Kind::Trash, SystemFolders::mirrors(workspace.root()).trash, library));
    // Both headers are added even when nothing lies below them, and their own count stays 0.
    branches.append({{.kind = SidebarRow::Kind::FoldersHeader, .title = interfaceText(u"フォルダ")},
                     folders(library.folders(), library, workspace.list().includesSubfolders())});
    branches.append({{.kind = SidebarRow::Kind::TagsHeader, .title = interfaceText(u"タグ")}, tags(library.tags(), library)});
    return branches;
}
