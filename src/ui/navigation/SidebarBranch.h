#pragma once

#include "core/notes/SidebarItem.h"

#include <QList>

class Workspace;

/// A row of the sidebar.
struct SidebarRow {
    enum class Kind { Place, FoldersHeader, TagsHeader };

    Kind kind = Kind::Place;
    SidebarItem place; ///< what the row selects; a header selects nothing
    QString title;
    int count = 0; ///< of notes or files; 0 shows nothing

    bool isHeader() const { return kind != Kind::Place; }
    /// Whether both are the same row, whatever it shows by now.
    bool isSame(const SidebarRow &other) const { return kind == other.kind && place == other.place; }

    friend bool operator==(const SidebarRow &, const SidebarRow &) = default;
};

/// A row with all that lies below it.
struct SidebarBranch {
    SidebarRow row;
    QList<SidebarBranch> children;

    /// All that the sidebar shows of a workspace; nothing while no folder is open.
    static QList<SidebarBranch> of(Workspace &workspace);
};
