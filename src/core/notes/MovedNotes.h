#pragma once

#include "core/notes/MovedPaths.h"
#include "core/notes/NoteSummary.h"

/// What is known of notes goes with their files.
namespace MovedNotes {

NoteSummary at(const QString &place, const NoteSummary &note, const QString &root);
/// One that was read as new before anybody knew which note it is, with its date.
NoteSummary recognised(const NoteSummary &note, FileTime created);

enum class OldNames {
    AreTheirs,
    MayBeOthers, ///< another note can have the name by now: that has an id of its own
};
/// What was read where they lie now holds.
void follow(QList<NoteSummary> &notes, const MovedPaths &paths, const QString &root, OldNames names = OldNames::AreTheirs);

} // namespace MovedNotes
