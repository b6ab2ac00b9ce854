#include "core/workspace/NoteShelf.h"

#include "base/FailingDrive.h"
#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/Spelling.h"
#include "core/notes/MovedPaths.h"
#include "core/notes/NoteIDs.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"

#include <algorithm>

void NoteShelf::add(const QList<NoteSummary> &notes, const QSet<QString> &listed)
{
    if (isComplete)
        return;
    remove(listed);
    set(contents.notes + notes);
}

void NoteShelf::expect(const NoteSummary &note)
{
    set(contents.notes + QList{note});
}

void NoteShelf::remove(const QSet<QString> &files)
{
    if (files.isEmpty() || !contents.notes.removeIf([&files](const NoteSummary &note) { return files.contains(note->path); }))
        return;
    m_isDerived = false;
    hasNews = true;
}

void NoteShelf::replace(const QList<NoteSummary> &notes, int begunAt)
{
    m_edits.removeIf([begunAt](const std::pair<const QString &, Edit &> &edit) {
        return edit.second.finishedAt && *edit.second.finishedAt < begunAt;
    });
    QList<NoteSummary> all = notes;
    if (!coming.isEmpty())
        std::ranges::copy_if(contents.notes, std::back_inserter(all), [this](const NoteSummary &note) { return coming.contains(note->path); });
    set(all + justMoved(notes, begunAt));
}

QList<NoteSummary> NoteShelf::justMoved(const QList<NoteSummary> &read, int begunAt) const
{
    QList<FileMover::Moved> back;
    for (const Move &move : m_moves) {
        if (move.at > begunAt && !move.item.to.isEmpty())
            back.append({move.item.to, move.item.from});
    }
    if (back.isEmpty())
        return {}; // nearly always
    const MovedPaths before(back);
    QSet<QString> known = coming;
    for (const NoteSummary &note : read)
        known.insert(note->path);
    QList<NoteSummary> missed;
    std::ranges::copy_if(contents.notes, std::back_inserter(missed), [&](const NoteSummary &note) {
        return before.contains(note->path) && !known.contains(note->path) && !known.contains(before.now(note->path));
    });
    return missed;
}

void NoteShelf::edit(const QString &file, const QString &text, FileTime now)
{
    settle();
    const auto position = contents.positions.constFind(file);
    const bool isKnown = position != contents.positions.cend(); // a new note may not be read yet
    const auto created = isKnown ? contents.notes.at(*position)->created : FileDates::created(file);
    const NoteSummary note = NoteSummary::make(file, text, now, created, m_root);
    m_edits.insert(file, {note, text, {}});
    if (!isKnown)
        return;
    const NoteSummary old = std::exchange(contents.notes[*position], note);
    m_isDerived = !SystemFolders::contains(SystemFolders::templates, note->relativePath()) && note->tags == old->tags
        && note->linkKeys == old->linkKeys && note->attachment == old->attachment && note->openTaskCount == old->openTaskCount;
    hasNews = true;
}

NoteSummary NoteShelf::written(const QString &file, const QString &text, FileTime modified) const
{
    const auto edit = m_edits.constFind(file);
    if (edit == m_edits.cend() || edit->text != text)
        return NoteSummary::make(file, text, modified, FileDates::created(file), m_root);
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
    if (const auto edit = m_edits.find(file); edit != m_edits.end())
        edit->finishedAt = now;
}

void NoteShelf::move(const QList<FileMover::Moved> &items, int now)
{
    for (const FileMover::Moved &item : items)
        m_moves.append({item, now});
    QHash<QString, Edit> edits;
    for (const auto &[file, edit] : m_edits.asKeyValueRange()) {
        QString place = file;
        for (const auto &[from, to] : items)
            place = NotePaths::moved(place, from, to);
        edits.insert(place, place == file ? edit : Edit{moved(edit.note, place), edit.text, edit.finishedAt});
    }
    m_edits = edits;
    set(contents.notes);
}

void NoteShelf::scanned(int begunAt, const QSet<QString> &files)
{
    m_moves.removeIf([&](const Move &move) { return move.at < begunAt && (files.isEmpty() || files.contains(move.item.from)); });
}

void NoteShelf::setUnreadable(const QHash<QString, int> &files)
{
    hasNews |= files != contents.unreadable;
    contents.unreadable = files;
}

void NoteShelf::settle()
{
    if (m_isDerived)
        return;
    contents.derive();
    contents.unreadable.removeIf([this](const std::pair<const QString &, int &> &known) {
        const QString &file = known.first;
        // A name that isn't UTF-8 leads nowhere, but the file is there. The workspace itself may be away for a while.
        const bool isThere = file == m_root || file.contains(QChar::ReplacementCharacter) || FileNames::isTaken(file) || !isNothingThere(errno);
        return contents.positions.contains(file) || !isThere;
    });
    m_isDerived = true;
}

NoteSummary NoteShelf::moved(const NoteSummary &note, const QString &to) const
{
    auto facts = std::make_shared<NoteFacts>(note.facts());
    facts->place(to, m_root);
    return NoteSummary(facts);
}

void NoteShelf::takeAlong(const QList<FileMover::Moved> &items)
{
    const MovedPaths paths(items);
    if (std::ranges::none_of(contents.notes, [&paths](const NoteSummary &note) { return paths.contains(note->path); }))
        return;
    // What moved took its id along. Another note may have the old name by now: only then the drive is asked, unless it has yet to
    // make that one.
    const auto stays = [this](const NoteSummary &note, const QString &place) {
        return place == note->path || making.contains(note->path) || (note->id != NoteIDs::id(place) && Spelling::isLeft(note->path, place));
    };
    QSet<QString> known;
    for (const NoteSummary &note : std::as_const(contents.notes))
        known.insert(note->path);
    QList<NoteSummary> notes;
    for (const NoteSummary &note : std::as_const(contents.notes)) {
        const QString place = paths.now(note->path);
        if (stays(note, place))
            notes.append(note);
        else if (!place.isEmpty() && !known.contains(place))
            notes.append(moved(note, place));
    }
    contents.notes = notes;
}

void NoteShelf::set(const QList<NoteSummary> &notes)
{
    contents.notes = notes;
    for (auto move = m_moves.cbegin(); move != m_moves.cend();) {
        QList<FileMover::Moved> items;
        for (const int at = move->at; move != m_moves.cend() && move->at == at; ++move)
            items.append(move->item);
        takeAlong(items);
    }
    if (!m_edits.isEmpty()) {
        for (NoteSummary &note : contents.notes) {
            if (const auto edit = m_edits.constFind(note->path); edit != m_edits.cend())
                note = edit->note;
        }
    }
    m_isDerived = false;
    hasNews = true;
}
