#pragma once

#include "core/notes/NoteSummary.h"
#include "core/notes/TagNode.h"

#include <QHash>
#include <QSet>

/// The notes of a workspace and what follows from them. A copy costs next to nothing.
struct LibraryContents {
    QList<NoteSummary> notes;
    QHash<QString, qsizetype> positions; ///< in `notes`, by path
    /// Files that can't be read and never could.
    QSet<QString> unreadable;

    QList<NoteSummary> templates; ///< by title
    QList<TagNode> tags;

    // How many notes there are: all of them by folder, those that aren't hidden by tag.
    QHash<QString, int> folderCounts;       ///< in and below each folder, by its path below the root
    QHash<QString, int> directFolderCounts; ///< in the folder itself; "" is the root
    QHash<QString, int> tagCounts;          ///< with the tag or one nested below it
    int activeCount = 0;
    int taskCount = 0;

    /// Sets everything else from `notes`.
    void derive();
    /// Only how many lie in each folder.
    void countByFolder();
};
