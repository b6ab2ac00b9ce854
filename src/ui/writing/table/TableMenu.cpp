/*
 * Builds the menus for the rows, columns and alignment of a table from lists of operations. Each
 * item takes its looks from the command that belongs to its operation, asks the editor for its
 * state and hands the operation back when triggered. State is read while a menu is built, so a
 * menu has to be made anew each time it is shown. The caller owns the menu, and the editor has to
 * live while it is filled.
 */
#include "ui/writing/table/TableMenu.h"

#include "base/InterfaceText.h"
#include "ui/commands/Commands.h"
#include "ui/writing/table/TableCommands.h"
#include "ui/writing/table/TableEditor.h"
#include "ui/theme/SymbolIcon.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

template<typename Operations> void add(QMenu &menu, TableEditor &editor, const Operations &operations)
{
    for (const TableOperation operation : operations) {
        const Command command = TableCommands::command(operation);
        QAction *action = menu.addAction(SymbolIcon::icon(CommandTable::symbol(command)), CommandTable::title(command));
        action->setShortcuts(CommandTable::keys(command)); // to be seen: the cell sees to them itself
        const CommandState state = editor.state(operation);
        action->setEnabled(state.enabled);
        // Checkable only if checked, so that the other items don't look like switches that are
        // off.
        action->setCheckable(state.checked);
        action->setChecked(state.checked);
        // With the editor as context, the connection ends when it is destroyed, and the captured
        // reference isn't used after that.
        QObject::connect(action, &QAction::triggered, &editor, [&editor, operation] { editor.perform(operation); });
        // Each item reports, not just those that delete: pointing at another one sends `None` and
        // so takes the marks off again.
        QObject::connect(action, &QAction::hovered, &editor, [&editor, operation] {
            editor.markDeleted(operation == TableOperation::RowDelete     ? TableEditor::Band::Row
                                   : operation == TableOperation::ColumnDelete ? TableEditor::Band::Column
                                                                               : TableEditor::Band::None);
        });
    }
}

std::unique_ptr<QMenu> menuOf(TableEditor &editor)
{
    auto menu = std::make_unique<QMenu>();
    // Without this, the row or column last pointed at would stay marked after the menu has closed.
    QObject::connect(menu.get(), &QMenu::aboutToHide, &editor, [&editor] { editor.markDeleted(TableEditor::Band::None); });
    return menu;
}

} // namespace

std::unique_ptr<QMenu> TableMenu::forRow(TableEditor &editor)
{
    auto menu = menuOf(editor);
    add(*menu, editor, TableOperations::rows);
    return menu;
}

std::unique_ptr<QMenu> TableMenu::forColumn(TableEditor &editor)
{
    auto menu = menuOf(editor);
    add(*menu, editor, TableOperations::columns);
    menu->addSeparator();
    add(*menu, editor, TableOperations::aligns);
    return menu;
}

std::unique_ptr<QMenu> TableMenu::forTable(TableEditor &editor)
{
    auto menu = menuOf(editor);
    add(*menu, editor, TableOperations::rows);
    menu->addSeparator();
    add(*menu, editor, TableOperations::columns);
    QMenu *aligns = menu->addMenu(interfaceText(u"列揃え"));
    add(*aligns, editor, TableOperations::aligns);
    // The item that opens the submenu isn't made by `add`, so it has to take off the marks itself
    // when the mouse comes from an item that deletes.
    QObject::connect(aligns->menuAction(), &QAction::hovered, &editor, [&editor] { editor.markDeleted(TableEditor::Band::None); });
    return menu;
}

std::unique_ptr<QMenu> TableMenu::forCell(TableEditor &editor, QWidget *cell, bool asForTable)
{
    // Both orders hold the same operations; `forTable` puts the alignments in a submenu, the other
    // lists them directly.
    auto menu = asForTable ? forTable(editor) : menuOf(editor);
    if (!asForTable) {
        add(*menu, editor, TableOperations::rows);
        add(*menu, editor, TableOperations::columns);
        menu->addSeparator();
        add(*menu, editor, TableOperations::aligns);
    }
    menu->addSeparator();
    // These are given the cell's widget, while the items above go through the editor.
    for (const Command command : {Command::cut, Command::copy, Command::paste})
        Commands::addAction(menu.get(), command, cell);
    return menu;
}
