/*
 * Pairs earlier notes with present ones by the pieces of text they share. `saying` maps each piece
 * of the earlier notes to the one present note that has it, or to `nobody` or `several`, and
 * `pairs` counts from that. This runs once with the present notes alone, and again with the others
 * included only if `isNew` accepts one of the pairs.
 */
#include "core/notes/SameNotes.h"

#include <QHash>
#include <QSet>

#include <algorithm>

namespace {

/// Fewer can be a signature, or the headings of all such notes.
constexpr qsizetype enough = 40;
/// Who says a piece, when it is no single one of the present notes.
constexpr qsizetype nobody = -1, several = -2;

SameNotes::Pairs pairs(const QList<QSet<size_t>> &before, const QHash<size_t, qsizetype> &saying)
{
    QHash<qsizetype, QList<qsizetype>> origins;
    for (qsizetype note = 0; note < before.size(); ++note) {
        QHash<qsizetype, qsizetype> shared;
        qsizetype own = 0;
        for (const size_t piece : before[note]) {
            const qsizetype who = saying.value(piece);
            // Pieces said by several prove nothing and don't count. Of 70 pieces with 10 such, 60
            // are left, and a present note needs 41 of them: 3 * 41 is more than 2 * 60, 3 * 40
            // isn't. More than two thirds can go to one note only.
            own += who != several;
            if (who >= 0)
                ++shared[who];
        }
        for (const auto &[who, count] : shared.asKeyValueRange()) {
            if (count >= enough && 3 * count > 2 * own)
                origins[who].append(note);
        }
    }
    SameNotes::Pairs found;
    for (const auto &[who, from] : origins.asKeyValueRange()) {
        // When two earlier notes lead to the same present one, neither is paired with it.
        if (from.size() == 1)
            found.append({from.first(), who});
    }
    return found;
}

} // namespace

SameNotes::Pairs SameNotes::find(const QList<NoteWords> &before, const QList<NoteWords> &now, const std::function<bool(const Pair &)> &isNew,
                                  const QList<NoteSummary> &others)
{
    QList<QSet<size_t>> pieces;
    QHash<size_t, qsizetype> saying;
    for (const NoteWords &note : before) {
        const QList<size_t> all = note.pieces();
        pieces.append(QSet<size_t>(all.cbegin(), all.cend()));
        for (const size_t piece : pieces.last())
            saying.insert(piece, nobody);
    }
    const auto says = [&saying](const NoteWords &note, qsizetype who) {
        for (const size_t piece : note.pieces()) {
            // Pieces that no earlier note had are passed over. A piece goes from `nobody` to 3,
            // stays 3 if note 3 repeats it, and becomes `several` with note 5, for good.
            if (const auto said = saying.find(piece); said != saying.end())
                *said = *said == nobody || *said == who ? who : several;
        }
    };
    for (qsizetype note = 0; note < now.size(); ++note)
        says(now[note], note);
    if (std::ranges::none_of(pairs(pieces, saying), isNew))
        return {}; // nearly always, and the others may be thousands
    for (const NoteSummary &note : others)
        says(NoteWords::of(note), several);
    return pairs(pieces, saying);
}
