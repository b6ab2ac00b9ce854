#pragma once

#include "base/FileDates.h"
#include "base/FileMover.h"
#include "core/notes/NoteSummary.h"

#include <QSet>

/// What another program has moved, which tells nobody: some notes are gone, and others have come.
namespace FoundMoves {

struct Come {
    QString path;
    FileDates::Stamp stamp;
};

/// Whole folders where they moved as such: the files are as they were. What this program has moved is known, and left out.
QList<FileMover::Moved> among(const QList<NoteSummary> &gone, const QList<Come> &come);

/// The same by what notes say, for those that were changed, too: their links have followed, somebody has given them new titles, has
/// written on or deleted something. `news`: those of which some weren't looked at before. `others`: further notes, which may say the same.
QList<FileMover::Moved> changed(const QList<NoteSummary> &gone, const QList<NoteSummary> &come, const QSet<QString> &news, const QList<NoteSummary> &others);

/// Whether nothing is there any more. A drive that fails or is away doesn't say so.
bool isGone(const QString &path);

/// The outermost folder that moved, when the item did because a folder around it has another name or place.
FileMover::Moved widest(const FileMover::Moved &item);

} // namespace FoundMoves
