#pragma once

#include "base/FileMover.h"

#include <QString>

/// The number that stands for a note while the program runs, whatever its name or folder. Safe from every thread.
namespace NoteIDs {

/// Positive, and never given to a second note.
qint64 id(const QString &path);
/// Where the note lies now that has this id.
QString path(qint64 id);
/// Notes or folders have moved: the new paths take the ids along, the old ones lose them. `to` is empty for what is gone.
void carry(const QList<FileMover::Moved> &items);

} // namespace NoteIDs
