#pragma once

#include "core/notes/NoteSummary.h"

#include <QList>

/// A row of the note list.
struct NoteListItem {
    enum class Kind { Note, Header };

    Kind kind = Kind::Note;
    /// Unique within a list: the note's, or the header's own (below zero).
    qint64 id = 0;

    NoteSummary note;
    bool pinned = false; ///< shows the pin

    QString title; ///< of a header
    bool isFirst = false;
    bool collapsible = false;
    bool isExpanded = true;

    /// Whether both rows look the same and lead to the same note.
    friend bool operator==(const NoteListItem &left, const NoteListItem &right);
};

/// What the note list shows.
struct VisibleList {
    QList<NoteSummary> pinned;
    QList<NoteSummary> others;
    QList<NoteListItem> items; ///< all rows, from top to bottom

    qsizetype noteCount() const { return pinned.size() + others.size(); }
};
