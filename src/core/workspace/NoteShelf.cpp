/*
 * Keeps the list of notes in step with three sources that overlap: what was read from the drive,
 * what is being typed, and what was moved. Results of reading may be older than the other two, so
 * edits and moves are remembered and laid over them until a later replace() shows that the reading
 * knew of them. Changes mark the contents as news, and mostly also as no longer derived; settle()
 * derives them again, which must happen before positions are used.
 */
#include "core/workspace/NoteShelf.h"

#include "core/notes/MovedNotes.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"

#include <algorithm>

void NoteShelf::add(const QList<NoteSummary> &notes)
{
    // After the first scan a late batch is ignored, as it could bring back older entries.
    if (!isComplete)
        put(asMoved(notes));
}

void NoteShelf::put(const QList<NoteSummary> &notes)
{
    QSet<QString> files;
    for (const NoteSummary &note : notes)
        files.insert(note->path);
    // The old entries go first, so that no path is listed twice. Their edits stay in m_edits, and
    // set() lays them over the new entries.
    remove(files);
    set(contents.notes + notes);
}

void NoteShelf::remove(const QSet<QString> &files)
{
    if (files.isEmpty() || !contents.notes.removeIf([&files](const NoteSummary &note) { return files.contains(note->path); }))
        return;
    m_isDerived = false;
    hasNews = true;
}

QList<NoteSummary> NoteShelf::asMoved(QList<NoteSummary> notes) const
{
    // In the order of their numbers: a note read at A, moved to B and then to C, ends at C.
    for (const MovedPaths &paths : m_moves)
        MovedNotes::follow(notes, paths, m_root, MovedNotes::OldNames::MayBeOthers);
    QHash<QString, FileTime> created;
    for (const NoteSummary &note : contents.notes) {
        if (hasJustMoved(note->path))
            created.insert(note->path, note->created);
    }
    for (NoteSummary &note : notes) {
        if (const auto date = created.constFind(note->path); date != created.cend())
            note = MovedNotes::recognised(note, *date); // the drive may have told only of the new place
    }
    return notes;
}

bool NoteShelf::hasJustMoved(const QString &note) const
{
    return std::ranges::any_of(m_moves, [&note](const MovedPaths &paths) { return paths.leadTo(note); });
}

void NoteShelf::replace(const QList<NoteSummary> &notes, int begunAt, int moves)
{
    // An edit finished at 7 is dropped for notes asked for at 8, but kept for those asked for at
    // 7. An unfinished one stays.
    m_edits.removeIf([begunAt](const std::pair<const QString &, Edit &> &edit) {
        return edit.second.finishedAt && *edit.second.finishedAt < begunAt;
    });
    // Before asMoved(), which would otherwise apply moves that the notes already include. With
    // `moves` at 3, only number 4 and later are still applied.
    m_moves.removeIf([moves](const std::pair<const int &, MovedPaths &> &move) { return move.first <= moves; });
    QList<NoteSummary> all = asMoved(notes);
    if (!coming.isEmpty() || !m_moves.isEmpty()) {
        QSet<QString> known;
        for (const NoteSummary &note : std::as_const(all))
            known.insert(note->path);
        // What moved while these were read may have been found neither where it lay nor where it lies now.
        std::ranges::copy_if(contents.notes, std::back_inserter(all), [&](const NoteSummary &note) {
            return !known.contains(note->path) && (coming.contains(note->path) || hasJustMoved(note->path));
        });
    }
    set(all);
}

void NoteShelf::edit(const QString &file, const QString &text, FileTime now)
{
    const NoteSummary note = made(file, text, now);
    // The empty finishedAt makes an edit unfinished again when typing goes on.
    m_edits.insert(file, {note, text, {}});
    const auto position = contents.positions.constFind(file);
    if (position == contents.positions.cend())
        return; // a new note may not be read yet
    const NoteSummary old = std::exchange(contents.notes[*position], note);
    // made() has settled the contents, so they stay derived if nothing compared here differs.
    // Typing plain words then costs no new derivation.
    m_isDerived = !SystemFolders::contains(SystemFolders::templates, note->relativePath()) && note->tags == old->tags
        && note->linkKeys == old->linkKeys && note->attachment == old->attachment && note->openTaskCount == old->openTaskCount;
    hasNews = true;
}

NoteSummary NoteShelf::made(const QString &file, const QString &text, FileTime modified)
{
    settle();
    const auto position = contents.positions.constFind(file);
    const auto created = position == contents.positions.cend() ? std::nullopt : std::optional(contents.notes.at(*position)->created);
    return NoteSummary::make(file, text, modified, created, m_root);
}

NoteSummary NoteShelf::written(const QString &file, const QString &text, FileTime modified)
{
    const auto edit = m_edits.constFind(file);
    if (edit == m_edits.cend() || edit->text != text)
        return made(file, text, modified);
    // A copy, because the edit's own note keeps its date.
    auto facts = std::make_shared<NoteFacts>(edit->note.facts());
    facts->modified = modified;
    return NoteSummary(facts);
}

void NoteShelf::take(const NoteSummary &note, const QString &text)
{
    settle();
    if (const auto edit = m_edits.find(note->path); edit != m_edits.end()) {
        if (!edit->finishedAt)
            return;
        // A finished edit is brought up to date too, or the next set() would put its old text
        // back.
        edit->note = note;
        edit->text = text;
    }
    const auto position = contents.positions.constFind(note->path);
    if (position == contents.positions.cend())
        return;
    contents.notes[*position] = note;
    m_isDerived = false;
    hasNews = true;
}

void NoteShelf::finishEdit(const QString &file, int now)
{
    // The edit isn't removed yet: a reading begun earlier would bring the older text back.
    if (const auto edit = m_edits.find(file); edit != m_edits.end())
        edit->finishedAt = now;
}

void NoteShelf::move(const MovedPaths &paths)
{
    m_moves.insert(++m_moveCount, paths);
    QHash<QString, Edit> edits;
    for (const auto &[file, edit] : m_edits.asKeyValueRange()) {
        // Edits without a place now are dropped.
        if (const QString place = paths.now(file); !place.isEmpty())
            edits.insert(place, place == file ? edit : Edit{MovedNotes::at(place, edit.note, m_root), edit.text, edit.finishedAt});
    }
    // Before set(), which looks edits up by the new paths.
    m_edits = edits;
    QList<NoteSummary> notes = contents.notes;
    MovedNotes::follow(notes, paths, m_root);
    set(notes);
}

void NoteShelf::setUnreadable(const QHash<QString, int> &files)
{
    // Adds to news that is still waiting, so equal files don't clear it.
    hasNews |= files != contents.unreadable;
    contents.unreadable = files;
}

void NoteShelf::settle()
{
    if (m_isDerived)
        return;
    contents.derive();
    // Needs the fresh positions: what is listed no longer counts as unreadable.
    contents.unreadable.removeIf([this](const std::pair<const QString &, int &> &file) { return contents.positions.contains(file.first); });
    m_isDerived = true;
}

void NoteShelf::set(const QList<NoteSummary> &notes)
{
    contents.notes = notes;
    if (!m_edits.isEmpty()) {
        for (NoteSummary &note : contents.notes) {
            // Only replaces listed notes; an edit of an unlisted one waits in m_edits until it is
            // listed.
            if (const auto edit = m_edits.constFind(note->path); edit != m_edits.cend())
                note = edit->note;
        }
    }
    m_isDerived = false;
    hasNews = true;
}
