#pragma once

#include "core/notes/NoteSummary.h"
#include "core/notes/ViewOptions.h"

/// Notes that follow each other in a list and belong to the same time.
struct NoteGroup {
    qint64 id = 0; ///< negative, so that no note has it
    QString title;
    QList<NoteSummary> notes;

    /// Cuts an ordered list where the time changes. A list by title may so get several groups of the same name.
    static QList<NoteGroup> make(const QList<NoteSummary> &notes, SortKey key, const QDateTime &now);

    friend bool operator==(const NoteGroup &, const NoteGroup &) = default;
};
