/*
 * Turns a list of notes into groups in one pass, comparing the date key of each note with that of
 * the one before.
 */
#include "core/notes/NoteGroup.h"

#include "base/DateText.h"

QList<NoteGroup> NoteGroup::make(const QList<NoteSummary> &notes, SortKey key, const QDateTime &now)
{
    const DateText::Grouper grouper(now);
    QList<NoteGroup> groups;
    int openKey = -1;
    for (const NoteSummary &note : notes) {
        const int noteKey = grouper.key(key == SortKey::Created ? note->created : note->modified);
        // Ids count down: -1, -2, -3.
        if (noteKey != openKey)
            groups.append({-1 - groups.size(), grouper.title(noteKey), {}});
        openKey = noteKey;
        groups.last().notes.append(note);
    }
    return groups;
}
