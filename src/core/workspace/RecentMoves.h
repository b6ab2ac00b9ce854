#pragma once

#include "core/notes/NoteSummary.h"
#include "core/workspace/Journey.h"

#include <QHash>
#include <QJsonArray>
#include <QSet>

#include <optional>

struct LibraryContents;

/// What this program has moved or renamed lately. Other computers go on writing in a note, or in one that links to it, until they hear
/// of that, and what they wrote arrives when everything here has long followed.
class RecentMoves {
public:
    /// In nanoseconds. The other computer may have been away since yesterday.
    static constexpr qint64 memory = 86'400'000'000'000;

    /// `notes`: as they were named before. `to` is empty for what was deleted for good: nothing of it is remembered.
    void add(const QList<FileMover::Moved> &moves, const LibraryContents &notes);
    /// Another note has this place now, from here: it hasn't come back. Answers whether it was known.
    bool forget(const QString &file);
    bool isEmpty();

    struct Note {
        QString place;    ///< where it should be now
        NoteSummary then; ///< when it left
        FileTime left;
        qsizetype move;   ///< that took it away
    };
    /// Where notes lay.
    QSet<QString> places() const;
    /// The note that had this place.
    std::optional<Note> note(const QString &file) const;
    /// The text names things that lay elsewhere before these moves, by their numbers, the latest first.
    QList<qsizetype> namedIn(const QString &text) const;
    /// This one and all later ones.
    Journey since(qsizetype move) const;

    /// For the next start: the other computer may write before it hears of what was moved in the last minute. Nothing that notes in
    /// encrypted folders say.
    QJsonArray written() const;
    static RecentMoves read(const QJsonArray &written, const QString &root);

private:
    struct Known {
        NoteSummary then;
        QString place; ///< now
    };
    struct Move {
        Move(FileTime moved, const QList<FileMover::Moved> &items);

        FileTime moved;
        QList<FileMover::Moved> items;
        QSet<QString> names; ///< theirs before, as links may write them
        QHash<QString, Known> notes = {}; ///< by their paths before
    };

    QList<Move> m_moves;
    QSet<QString> m_vaults; ///< encrypted folders, also those that are locked or forgotten by now
};
