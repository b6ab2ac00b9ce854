/*
 * Carries what is known of notes over to their files' new paths without reading them again.
 * `follow` takes the moved notes out of the list, lets `at` rewrite each for its new place, and
 * merges it through `recognised` with a note already read there.
 */
#include "core/notes/MovedNotes.h"

#include "base/FileNames.h"
#include "core/notes/NoteIDs.h"

#include <QHash>

#include <algorithm>

NoteSummary MovedNotes::at(const QString &place, const NoteSummary &note, const QString &root)
{
    auto facts = std::make_shared<NoteFacts>(note.facts());
    if (FileNames::fileName(note->path) != FileNames::fileName(place))
        facts->stamp = {}; // its title may be the file's name: the next look reads it again
    facts->place(place, root);
    return NoteSummary(facts);
}

NoteSummary MovedNotes::recognised(const NoteSummary &note, FileTime created)
{
    auto facts = std::make_shared<NoteFacts>(note.facts());
    facts->id = NoteIDs::id(note->path);
    facts->created = std::min(created, note->created);
    return NoteSummary(facts);
}

void MovedNotes::follow(QList<NoteSummary> &notes, const MovedPaths &paths, const QString &root, OldNames names)
{
    QHash<QString, NoteSummary> moved;
    notes.removeIf([&](const NoteSummary &note) {
        // Needs `NoteIDs::carry` to have run: the old path then gets a fresh id, so a moved note
        // no longer matches it, while a new note there does and stays.
        if (!paths.contains(note->path) || (names == OldNames::MayBeOthers && note->id == NoteIDs::id(note->path)))
            return false;
        if (const QString place = paths.now(note->path); !place.isEmpty())
            moved.insert(place, at(place, note, root));
        return true;
    });
    if (moved.isEmpty())
        return; // nearly always
    for (NoteSummary &note : notes) {
        if (const auto then = moved.constFind(note->path); then != moved.cend()) {
            // Erased once merged, or the note would be appended again below.
            note = recognised(note, (*then)->created);
            moved.erase(then);
        }
    }
    notes += moved.values();
}
