#pragma once

class QMenu;
class QString;

/// What menus offer for everything that lies on the disk.
namespace FileItems {

/// Shows it in the file manager, copies its path.
void add(QMenu &menu, const QString &file);

} // namespace FileItems
