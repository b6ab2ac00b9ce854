#pragma once

#include <QHashFunctions>
#include <QString>

/// A place that the sidebar offers, and whose notes the list shows.
struct SidebarItem {
    enum class Kind { AllNotes, Unfiled, Pinned, Tasks, Files, Archive, Trash, Templates, Folder, Tag };

    Kind kind = Kind::AllNotes;
    QString value; ///< the folder's path, or the tag

    static SidebarItem folder(const QString &path) { return {Kind::Folder, path}; }
    static SidebarItem tag(const QString &tag) { return {Kind::Tag, tag}; }

    friend bool operator==(const SidebarItem &, const SidebarItem &) = default;
};

inline size_t qHash(const SidebarItem &item, size_t seed = 0) { return qHashMulti(seed, int(item.kind), item.value); }
