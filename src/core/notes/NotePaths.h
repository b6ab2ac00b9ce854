#pragma once

#include "base/FileNames.h"

/// Names and places of notes, read off their absolute paths.
namespace NotePaths {

/// The last part without its extension.
QString baseName(QStringView path);
/// Whether the extension makes the file a note, in any case.
bool isNote(QStringView path);
/// The path below `root`; the whole path when it doesn't lie there.
QString relative(const QString &path, const QString &root);
using FileNames::isWithin;
/// Whether the path lies below the item.
inline bool isBelow(const QString &path, const QString &item) { return path != item && isWithin(path, item); }
/// Where the path leads after an item went from one place to another: the same unless it lies within the item.
QString moved(const QString &path, const QString &from, const QString &to);

} // namespace NotePaths
