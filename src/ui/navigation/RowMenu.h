#pragma once

#include <QPersistentModelIndex>

class QAbstractItemView;
class QContextMenuEvent;
class QMenu;

/// The menu of a row: at the pointer, or on the row itself when a key asked for it.
namespace RowMenu {

/// The row that is meant; invalid without one.
QModelIndex row(const QAbstractItemView &view, const QContextMenuEvent &event);
/// The menu removes itself. `marked` is the row while it is open, so that it can be told from selected ones.
void open(QMenu *menu, QAbstractItemView &view, const QContextMenuEvent &event, QPersistentModelIndex &marked);

} // namespace RowMenu
