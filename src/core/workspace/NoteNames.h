#pragma once

#include "core/notes/NoteSummary.h"
#include "core/session/EditorSources.h"
#include "core/workspace/LibraryContents.h"

/// The names by which the text of a note speaks of other notes, their headings and tags. Notes in the trash don't count.
namespace NoteNames {

/// The note that a link means. Of several with that name: the one whose path the link tells, else one beside the note that
/// links, else the one with the shortest path.
const NoteSummary *target(const QString &link, const QList<NoteSummary> &notes, const QString &linkingNote);

/// To offer in links: each name once, the latest notes first.
QStringList forLinks(const QList<NoteSummary> &notes);
/// The headings of a note to offer after its name: without its title, each once.
QList<EditorSources::Heading> headings(const QString &text);
/// All tags, the most used first.
QStringList tags(const LibraryContents &library);

} // namespace NoteNames
