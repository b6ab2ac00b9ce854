/*
 * Reads the local files out of a drag and carries a drop out through the workspace's
 * `FileOperations`. `of` collects the paths once, `offer` asks `SidebarDrop` for a target and
 * answers the event, and `bring` acts on a target that `offer` returned. Nothing on the disk
 * changes before `bring`.
 */
#include "ui/navigation/DroppedItems.h"

#include "base/LocalFile.h"
#include "core/notes/NotePaths.h"
#include "core/workspace/Workspace.h"

#include <QDir>
#include <QDropEvent>
#include <QMimeData>
#include <QTimer>
#include <QUrl>

#include <algorithm>

DroppedItems DroppedItems::of(const QDropEvent &event, Workspace &workspace)
{
    DroppedItems dropped;
    for (const QUrl &url : event.mimeData()->urls()) {
        if (const auto file = localFile(url))
            dropped.items.append(QDir::cleanPath(*file));
    }
    const auto isAttachment = [&workspace](const QString &item) {
        return NotePaths::isWithin(item, workspace.root()) && !NotePaths::isNote(item) && !workspace.files().isFolder(item);
    };
    // True for an empty list too; `offer` refuses that one by itself.
    dropped.areAttachments = std::ranges::all_of(dropped.items, isAttachment);
    return dropped;
}

SidebarDrop::Place DroppedItems::place(const SidebarItem &item)
{
    using Place = SidebarDrop::Place;
    switch (item.kind) {
    case SidebarItem::Kind::Folder: return {Place::Folder, item.value};
    case SidebarItem::Kind::AllNotes: return {Place::AllNotes};
    case SidebarItem::Kind::Archive: return {Place::Archive};
    case SidebarItem::Kind::Trash: return {Place::Trash};
    default: return {Place::Other};
    }
}

SidebarDrop::Target DroppedItems::offer(QDropEvent &event, const SidebarDrop::Place &place, const QString &root) const
{
    // Only as a copy: who is told that something was moved away may delete it.
    const bool isPossible = !items.isEmpty() && !root.isEmpty() && event.possibleActions() & Qt::CopyAction;
    SidebarDrop::Target target = isPossible ? SidebarDrop::target(place, items, root) : SidebarDrop::Target();
    // Other files of the workspace can only go to the trash. Files from outside, notes and folders
    // keep the target that was found.
    if (areAttachments && target.kind != SidebarDrop::Target::Trash)
        target = {};
    event.setDropAction(Qt::CopyAction);
    event.setAccepted(target.kind != SidebarDrop::Target::None);
    return target;
}

void DroppedItems::bring(const SidebarDrop::Target &target, Workspace &workspace) const
{
    FileOperations &files = workspace.files();
    switch (target.kind) {
    case SidebarDrop::Target::None:
        return;
    case SidebarDrop::Target::Folder:
        return files.move(items, target.folder);
    case SidebarDrop::Target::Root:
        return files.move(items, workspace.root());
    case SidebarDrop::Target::Archive:
        return files.archive(items);
    case SidebarDrop::Target::Trash:
        break;
    }
    // It may ask, and the pointer is still held by the drag.
    QTimer::singleShot(0, &files, [&files, items = items] {
        // Each sort has its own call. A folder, a note and two pictures become one `trashFolder`,
        // one `trashAttachments` with both pictures and one `trash`; with two notes it would be
        // `trashNotes`. The paths are a copy, because the `DroppedItems` may be gone when this
        // runs.
        QStringList notes, attachments;
        for (const QString &item : items) {
            if (files.isFolder(item))
                files.trashFolder(item);
            else
                (NotePaths::isNote(item) ? notes : attachments).append(item);
        }
        files.trashAttachments(attachments);
        if (notes.size() == 1)
            files.trash(notes.first());
        else if (!notes.isEmpty())
            files.trashNotes(notes);
    });
}
