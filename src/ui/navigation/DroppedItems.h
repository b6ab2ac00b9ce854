#pragma once

#include "core/notes/SidebarItem.h"
#include "core/workspace/SidebarDrop.h"

class QDropEvent;
class Workspace;

/// Notes, folders and other files that are dragged to a place of the workspace.
struct DroppedItems {
    QStringList items;           ///< their paths, as the workspace knows them; there may be thousands
    bool areAttachments = false; ///< they stay where notes look for them, or go

    static DroppedItems of(const QDropEvent &event, Workspace &workspace);
    static SidebarDrop::Place place(const SidebarItem &item);

    /// Where they would go; the event is told whether that is anywhere.
    SidebarDrop::Target offer(QDropEvent &event, const SidebarDrop::Place &place, const QString &root) const;
    void bring(const SidebarDrop::Target &target, Workspace &workspace) const;
};
