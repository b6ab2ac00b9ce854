#pragma once

#include <QString>

/// The folder in which somebody works. It can come from a stranger, and folders in it can be links to whatever its user has: by way of
/// these nothing is read, written or moved. Whoever does such things asks here, just before. A link to a single file is a file.
namespace FolderBounds {

/// Somebody works in this folder from now on, and in no other one.
void enter(const QString &folder);

/// Whether the folder is one of that one by its path, but lies elsewhere once links are resolved. Asks the drive.
bool leadsOut(const QString &folder);
/// The same for the folder around a file.
bool isBeyond(const QString &file);

/// The link by which a path was found to lead out; the path itself when nobody has found that. Asks no drive.
QString linkIn(const QString &path);

} // namespace FolderBounds
