#pragma once

#include <QString>

/// Names and places of notes, read off their absolute paths.
namespace NotePaths {

/// The last part without its extension.
QString baseName(QStringView path);
/// Whether the extension makes the file a note, in any case.
bool isNote(QStringView path);
/// The path below `root`; the whole path when it doesn't lie there.
QString relative(const QString &path, const QString &root);

} // namespace NotePaths
