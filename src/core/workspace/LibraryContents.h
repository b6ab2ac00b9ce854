#pragma once

#include "core/notes/NoteSummary.h"
#include "core/notes/TagNode.h"

#include <QHash>
#include <QSet>

/// The notes of a workspace and what follows from them. A copy costs next to nothing.
struct LibraryContents {
    QList<NoteSummary> notes;
    QHash<QString, qsizetype> positions; ///< in `notes`, by path
    QHash<QString, int> unreadable; ///< as in `NoteIndexer::Result`

    QList<NoteSummary> templates; ///< by title
    QList<TagNode> tags;

    // How many notes there are: all of them by folder, those that aren't hidden by tag.
    QHash<QString, int> folderCounts;       ///< in and below each folder, by its path below the root
    QHash<QString, int> directFolderCounts; ///< in the folder itself; "" is the root
    QHash<QString, int> tagCounts;          ///< with the tag or one nested below it
    int activeCount = 0;
    int taskCount = 0;

    /// The folder of notes that are leaving: no list shows them.
    static constexpr QLatin1StringView nowhere{"."};
    static bool isLeaving(const NoteSummary &note) { return note->folder == nowhere; }
    /// Whether the ordinary lists and counts leave a note out: it is archived, in the trash, a template, or leaving.
    static bool hides(const NoteSummary &note);
    /// Whether lists show the note in one of the workspace's own folders.
    static bool isIn(QLatin1StringView systemFolder, const NoteSummary &note);

    /// Sets everything else from `notes`.
    void derive();
    /// These notes, by the paths that they have here, have another path now or show in another folder. All counts follow.
    void place(const QHash<QString, NoteSummary> &placed);

private:
    /// Adds the note to the counts, or takes it out of them, but for that of folders with what is below them.
    void count(const NoteSummary &note, int by);
};
