#pragma once

#include <memory>

class QMenu;
class QWidget;
class TableEditor;

/// The menus for the open cell of a table. While one of them points at an item that deletes something, the table shows what.
namespace TableMenu {

std::unique_ptr<QMenu> forRow(TableEditor &editor);
std::unique_ptr<QMenu> forColumn(TableEditor &editor);
/// Both, where one menu has everything.
std::unique_ptr<QMenu> forTable(TableEditor &editor);
/// Everything, and what can be done with the cell's text. `asForTable`: in the order of that menu.
std::unique_ptr<QMenu> forCell(TableEditor &editor, QWidget *cell, bool asForTable = false);

} // namespace TableMenu
