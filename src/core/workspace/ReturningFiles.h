#pragma once

#include <QStringList>

/// Which files come back with notes from the archive or the trash: those that went with their folder.
namespace ReturningFiles {

/// The files that these notes name and, once no other note is left there, whatever else lies in their folder. Waits for the disk.
QStringList with(const QStringList &notes, const QString &root);

} // namespace ReturningFiles
