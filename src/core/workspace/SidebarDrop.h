#pragma once

#include <QString>
#include <QStringList>

/// Where notes and folders may go that are dragged over the sidebar.
namespace SidebarDrop {

/// What the pointer is over.
struct Place {
    enum Kind { Folder, Blank, AllNotes, FoldersHeader, Archive, Trash, Other };
    Kind kind = Blank;
    QString folder = {};
};

struct Target {
    enum Kind { None, Folder, Root, Archive, Trash };
    Kind kind = None;
    QString folder = {};

    friend bool operator==(const Target &, const Target &) = default;
};

/// Whether at least one of the items can go into the folder. Those from outside the workspace are copied, and may come from
/// anywhere but a folder around this one. Asks no drive: menus and the pointer wait for it.
bool canMove(const QStringList &items, const QString &folder, const QString &root);
Target target(const Place &place, const QStringList &items, const QString &root);

} // namespace SidebarDrop
