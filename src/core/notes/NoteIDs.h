#pragma once

#include <QString>

/// The number that stands for a note while the program runs, whatever its name or folder. Safe from every thread.
namespace NoteIDs {

/// Positive, and never given to a second note.
qint64 id(const QString &path);
/// The note has moved: the new path takes its id along, the old one loses it.
void carry(const QString &from, const QString &to);

} // namespace NoteIDs
