#pragma once

#include <QStringList>

class QMenu;

/// What menus offer for everything that lies on the disk.
namespace FileItems {

/// Shows it in the file manager, copies its path.
void add(QMenu &menu, const QString &file);
/// One path a line.
void copyPaths(const QStringList &files);

} // namespace FileItems
