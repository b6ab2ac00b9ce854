#pragma once

#include "base/FileDates.h"
#include "base/FileMover.h"
#include "core/notes/NoteSummary.h"

/// What another program has moved, which tells nobody: some notes are gone, and others have come.
namespace FoundMoves {

struct Come {
    QString path;
    FileDates::Stamp stamp;
};

/// Whole folders where they moved as such. What this program has moved is known, and left out.
QList<FileMover::Moved> among(const QList<NoteSummary> &gone, const QList<Come> &come);

/// Whether nothing is there any more. A drive that fails or is away doesn't say so.
bool isGone(const QString &path);

/// The outermost folder that moved, when the item did because a folder around it has another name or place.
FileMover::Moved widest(const FileMover::Moved &item);

} // namespace FoundMoves
