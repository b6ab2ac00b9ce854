#pragma once

#include "core/notes/NoteSummary.h"
#include "core/session/EditorSources.h"
#include "core/workspace/LibraryContents.h"

#include <tuple>

/// The names by which the text of a note speaks of other notes, their headings and tags. Notes in the trash don't count.
namespace NoteNames {

/// How far a note with the right name is from what a link says: the nearest one is meant.
struct Distance {
    bool isElsewhere; ///< than the link says, or it names no folder
    bool isApart;     ///< from the note that links
    qsizetype length; ///< of its path
    QString path;     ///< decides between equals, whatever order they are listed in
    friend bool operator<(const Distance &left, const Distance &right)
    {
        const auto order = [](const Distance &note) { return std::tie(note.isElsewhere, note.isApart, note.length, note.path); };
        return order(left) < order(right);
    }
};
Distance distance(QStringView link, const QString &relativePath, bool isBeside);
/// The note that a link means, of all outside the trash.
const NoteSummary *target(const QString &link, const QList<NoteSummary> &notes, const QString &linkingNote);

/// To offer in links: each name once, the latest notes first.
QStringList forLinks(const QList<NoteSummary> &notes);
/// The headings of a note to offer after its name: without its title, each once.
QList<EditorSources::Heading> headings(const QString &text);
/// All tags, the most used first.
QStringList tags(const LibraryContents &library);

} // namespace NoteNames
