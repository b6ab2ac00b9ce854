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

    /// Whether somebody has brought or copied it back: it says just what it said when it left, or what was written only after that. Sync programs
    /// bring no old version back. Waits for the disk.
    bool isWanted() const;
    /// Makes one note of both, in its new place; out of the archive or trash, it comes back to where somebody wrote in it, unless that lacks
    /// words. Answers where it is now; nothing when both stay, since it may be another note, or words would get lost. Waits for the disk.
    std::optional<QString> unite(const MovedLinks &links) const;
};
