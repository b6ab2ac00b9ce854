/*
 * Pairs notes that vanished with notes that appeared, so that one moved by another program keeps
 * its id and creation date. `among` remembers both sides for five minutes and compares the files;
 * `changed` goes on with what is left, by what the notes say. Both pass their moves to the private
 * `follow`, which carries the ids and takes settled notes off `m_gone` and `m_come`. Apart from
 * that, `leave` keeps the program's own moves for a day, and `returned` compares files that turn
 * up at those old paths.
 */
#include "core/notes/MovesElsewhere.h"

#include "core/notes/CloudConflicts.h"
#include "core/notes/MovedPaths.h"
#include "core/notes/NoteIDs.h"
#include "core/notes/NoteWords.h"
#include "core/notes/SystemFolders.h"

#include <QSet>

#include <algorithm>

namespace {

/// All others that may be made like these: in their folders, and the templates.
QList<NoteSummary> near(const QList<NoteSummary> &some, const MovesElsewhere::Notes &notes)
{
    // With an empty `some` no folder matches and the templates alone remain: `returned` uses it
    // so.
    QSet<QString> folders, paths;
    for (const NoteSummary &note : some) {
        folders.insert(note->folder);
        paths.insert(note->path);
    }
    QList<NoteSummary> near;
    std::ranges::copy_if(notes, std::back_inserter(near), [&](const NoteSummary &note) {
        const bool isNear = folders.contains(note->folder) || SystemFolders::contains(SystemFolders::templates, note->relativePath());
        return isNear && !paths.contains(note->path) && !CloudConflicts::noteOf(note->path);
    });
    return near;
}

} // namespace

MovesElsewhere::Found MovesElsewhere::among(const QList<NoteSummary> &gone, const QList<FoundMoves::Come> &come, const Notes &notes)
{
    constexpr std::chrono::minutes patience{5};
    // A path that is known again hasn't gone, so its entry must not be paired with some other
    // note.
    m_gone.removeIf([&notes](const auto &note) { return note.first.hasExpired() || notes.contains(note.second->path); });
    QSet<QString> left; // they may have come just before
    for (const NoteSummary &note : gone) {
        if (!CloudConflicts::noteOf(note->path)) // what it said is in its note by now
            m_gone.append({QDeadlineTimer(patience), note});
        // Conflict copies count here, too: whatever has just gone can't stay in `m_come` as a
        // place where a note may have arrived.
        left.insert(note->path);
    }
    m_come.removeIf([&](const auto &note) { return note.first.hasExpired() || !notes.contains(note.second.path) || left.contains(note.second.path); });
    for (const FoundMoves::Come &note : come) {
        if (!CloudConflicts::noteOf(note.path)) // put aside for a newer one, the old version is the same file
            m_come.append({QDeadlineTimer(patience), note});
    }
    if (m_gone.isEmpty() || m_come.isEmpty())
        return {};
    // Compares all that is remembered, not just this call's arguments, since the two halves of a
    // move may be reported in different calls.
    QList<NoteSummary> allGone;
    QList<FoundMoves::Come> allCome;
    for (const auto &note : std::as_const(m_gone))
        allGone.append(note.second);
    for (const auto &note : std::as_const(m_come))
        allCome.append(note.second);
    return follow(FoundMoves::among(allGone, allCome), allGone, allCome, notes);
}

MovesElsewhere::Found MovesElsewhere::changed(const QSet<QString> &news, const Notes &notes)
{
    QList<NoteSummary> gone, come;
    for (const auto &note : std::as_const(m_gone)) {
        if (!notes.contains(note.second->path))
            gone.append(note.second);
    }
    for (const auto &note : std::as_const(m_come)) {
        // `m_come` holds no summaries, so a file that came takes part here once it has been read
        // into `notes`.
        if (const auto known = notes.constFind(note.second.path); known != notes.cend())
            come.append(*known);
    }
    const auto isNew = [&news](const NoteSummary &note) { return news.contains(note->path); };
    // Without news on either side, the comparison would have the same notes before it as last
    // time.
    if (gone.isEmpty() || come.isEmpty() || (std::ranges::none_of(gone, isNew) && std::ranges::none_of(come, isNew)))
        return {};
    // Passes no arrivals: what came is in `notes` by now, and `follow` finds it there.
    return follow(FoundMoves::changed(gone, come, news, near(gone + come, notes)), gone, {}, notes);
}

MovesElsewhere::Found MovesElsewhere::follow(const QList<FileMover::Moved> &moves, const QList<NoteSummary> &gone, const QList<FoundMoves::Come> &come,
                                             const Notes &notes)
{
    if (moves.isEmpty())
        return {};
    QSet<QString> places;
    for (const FoundMoves::Come &note : come)
        places.insert(note.path);
    const MovedPaths paths(moves);
    Found found{.moves = moves};
    QSet<QString> moved, reached;
    QList<FileMover::Moved> carried = moves;
    for (const NoteSummary &note : gone) {
        const QString place = paths.now(note->path);
        // No move touches this note or a folder around it; it stays in `m_gone` for a later try.
        if (place == note->path)
            continue;
        // A moved folder only suggests where its notes are. When A became B, A/x.md should be
        // B/x.md, and this checks that something is there before the date and id go along.
        if (places.contains(place) || notes.contains(place) || !FoundMoves::isGone(place)) {
            found.dates.append({place, note->created});
            moved.insert(note->path);
            reached.insert(place);
        } else {
            // The move to itself shields the id: for A/x.md, `MovedPaths` tries the whole path
            // before the folder A, finds it unchanged, and `NoteIDs::carry` leaves the id at the
            // old path. `Found::moves` doesn't get this entry.
            carried.append({note->path, note->path}); // it has another name, and its folder too: what it says will tell
        }
    }
    NoteIDs::carry(carried);
    m_gone.removeIf([&moved](const auto &note) { return moved.contains(note.second->path); });
    m_come.removeIf([&reached](const auto &note) { return reached.contains(note.second.path); });
    return found;
}

void MovesElsewhere::leave(QList<NoteSummary> &moved, const MovedPaths &paths)
{
    // `moved` is also an output: notes already reported as gone are handed back to the caller
    // through it, and no longer wait to be paired.
    m_gone.removeIf([&](const auto &note) {
        if (!paths.contains(note.second->path))
            return false;
        moved.append(note.second);
        return true;
    });
    constexpr std::chrono::hours patience{24}; // it may be off for the night
    // When the program has since moved something else to that old path, a file there is that one,
    // and the remembered note must not lend it a date.
    m_left.removeIf([&paths](const std::pair<const QString &, Lately<NoteSummary> &> &note) { return note.second.first.hasExpired() || paths.leadTo(note.first); });
    for (const NoteSummary &note : std::as_const(moved))
        m_left.insert(note->path, {QDeadlineTimer(patience), note});
}

MovesElsewhere::Found MovesElsewhere::returned(const QList<FoundMoves::Come> &come, const Notes &notes) const
{
    if (m_left.isEmpty() || come.isEmpty())
        return {};
    Found found;
    const QList<NoteSummary> templates = near({}, notes);
    for (const FoundMoves::Come &file : come) {
        const auto left = m_left.constFind(file.path);
        const auto note = notes.constFind(file.path);
        // A note there that is already as old as the remembered one needs no correction.
        if (left == m_left.cend() || note == notes.cend() || (*note)->created <= left->second->created)
            continue;
        const NoteSummary &then = left->second;
        const NoteWords before = NoteWords::of(then);
        // Three proofs that it is the same note: the old text has more than a few words, the new
        // one goes on from it, and it isn't merely what a template would have put there.
        if (before.size() <= NoteWords::few || !before.isWrittenOnIn(NoteWords::of(*note)) || saysOnlyWhatTemplatesSay(before, templates, then->created))
            continue; // it may be a new one of that name
        found.dates.append({file.path, then->created});
    }
    return found;
}

// Looks in `m_gone` alone; a note that `leave` has taken over gives nothing here.
std::optional<FileTime> MovesElsewhere::created(const QString &path) const
{
    const auto gone = std::ranges::find_if(m_gone, [&path](const auto &note) { return note.second->path == path; });
    return gone == m_gone.cend() ? std::nullopt : std::optional(gone->second->created);
}
