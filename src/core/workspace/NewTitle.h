#pragma once

#include <QString>

#include <optional>

/// What a renaming makes of a note's first heading. That may be long after somebody gave the name: a drive can be silent.
struct NewTitle {
    QString text; ///< empty: the heading stays
    /// The title when the name was given: one that was typed since stays. Nothing for texts that are older than that.
    std::optional<QString> former = {};

    /// Whether a note is to get it, with what it says now. `formerName`: that of its file, without the ending, before the renaming.
    bool isFor(const QString &note, const QString &formerName) const;
    /// The note with this title; nothing when it stays as it is.
    std::optional<QString> in(const QString &note, const QString &formerName) const;
};
