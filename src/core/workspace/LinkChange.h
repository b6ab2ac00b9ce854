#pragma once

#include "core/markdown/WikiLinks.h"
#include "core/notes/NoteSummary.h"

/// What the links in other notes have to follow: a note or folder that was moved or renamed.
struct LinkChange {
    WikiLinks::Move move;
    QString oldKey;
    std::optional<QString> newName; ///< for links by name; nothing when those stay as they are

    /// `notes` are all notes of the workspace, before or after the move.
    static LinkChange of(const WikiLinks::Move &move, const QList<NoteSummary> &notes);

    /// Whether a note that links to these keys may have something to follow.
    bool concerns(const QStringList &linkKeys) const;
    /// The text of `note` with its links following; nothing when none does.
    std::optional<QString> apply(const QString &text, const QString &note) const;
};
