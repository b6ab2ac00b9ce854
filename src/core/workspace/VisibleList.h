#pragma once

#include "core/notes/NoteSummary.h"
#include "core/notes/RecognisedTexts.h"
#include "core/notes/SearchText.h"
#include "core/notes/SearchToken.h"
#include "core/notes/SidebarItem.h"
#include "core/notes/ViewOptions.h"

#include <QHash>
#include <QList>
#include <QSet>

#include <limits>
#include <optional>

/// A row of the note list.
struct NoteListItem {
    enum class Kind { Note, Header };
    /// The header above the pinned notes.
    static constexpr qint64 pinnedHeader = std::numeric_limits<qint64>::min();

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
    friend bool operator==(const NoteListItem &, const NoteListItem &) = default;
};

/// All that decides what the note list shows.
struct ListSource {
    QList<NoteSummary> notes;
    QString root; ///< empty when no folder is open
    std::optional<SidebarItem> place;
    QSet<QString> pins; ///< paths below the root
    ViewOptions order;
    SearchText::Query query;
    QString fileName; ///< What is searched for, as `NoteFacts::attachmentNames` would have it if it is the name of a file.
    QList<SearchToken> tokens;
    RecognisedTexts recognised; ///< looked through for notes whose own text doesn't have the terms
    bool includesSubfolders = true;
    bool groupsByDate = true;
    bool isPinnedExpanded = true;

    bool isFiltering() const { return !query.isEmpty() || !tokens.isEmpty(); }
};

/// What the note list shows. A copy costs next to nothing.
struct VisibleList {
    QList<NoteSummary> pinned; ///< empty in the place of the pinned notes
    QList<NoteSummary> others;
    QList<NoteListItem> items; ///< all rows, from top to bottom
    QHash<QString, qsizetype> rows; ///< where each note's row is, by its path

    qsizetype noteCount() const { return pinned.size() + others.size(); }

    /// Takes its time with many notes. Safe from every thread.
    static VisibleList make(const ListSource &source);
};
