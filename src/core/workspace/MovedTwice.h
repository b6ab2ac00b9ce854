#pragma once

#include "core/workspace/RecentMoves.h"

/// Two computers have moved or renamed the same note, and neither had heard of the other: now it lies in two places, on both of them.
///
/// One of the places stays, the same for everybody. But a copy that somebody has made looks just like a note that was moved, and only
/// the computer where that happened knows. So the one whose place stays confirms to the other, in a small file among the shared ones, what
/// it has moved there; then that one takes its own file away. The notes aren't touched until then: no sync program deletes a file that
/// somebody has changed, and the other computer may just have moved it on.
struct MovedTwice {
    QString other;                  ///< where another computer may have moved it
    QList<RecentMoves::Note> moves; ///< by this one, each time to where the note is now; the likeliest that both began with is the first
    QString source = {};            ///< what the last words here were written into: the other computer may know no more
    QList<NoteSummary> templates = {};

    /// What may be such a note: this one has come to a place where another computer may have moved one of ours (`RecentMoves::perhapsAt`).
    static QList<MovedTwice> at(const QString &file, const QString &text, FileTime came, bool writtenHere, const RecentMoves &moves);

    QString here() const { return moves.first().place; }
    /// Does this computer's part. Where its place stays, it confirms that. Else it brings what was written here into the other file, removes
    /// its own, and answers where the note is now; nothing as long as the other computer hasn't confirmed it, or when words would get lost.
    /// Waits for the disk.
    std::optional<QString> unite(const RecentMoves &all, const QString &root, const QList<NoteSummary> &notes) const;

    static bool isConfirmation(const QString &path);
    /// Copies are never answered. Waits for the disk.
    static void removeOldConfirmations(const QString &root);

private:
    bool staysHere(const QString &root) const;
    void confirm(const QString &root) const;
};
