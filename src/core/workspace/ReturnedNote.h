#pragma once

#include "core/workspace/RecentMoves.h"

class MovedLinks;

/// A note that was moved or renamed here is back where it lay: another computer wrote in it before it heard of that, and sync programs
/// delete no file that somebody has changed.
struct ReturnedNote {
    QString file;
    RecentMoves::Note known;
    QString source = {}; ///< what the last words here were written into: the other computer may know no more
    QList<NoteSummary> templates = {};
    struct Version {
        QString text;
        FileTime modified;
    };
    std::optional<Version> came = {}; ///< when somebody here has written on in it since

    /// Whether somebody who knew of the move has brought it back: it says what it said when it left, or what was written only after that.
    /// Waits for the disk.
    bool isWanted() const;
    /// Makes one note of both, in its new place; out of the archive or trash, it comes back to where somebody wrote in it. Answers where it is now;
    /// nothing when both stay, since it may be another note, or words would get lost. Waits for the disk.
    std::optional<QString> unite(const MovedLinks &links) const;
};
