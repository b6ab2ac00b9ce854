#pragma once

#include <QKeySequence>
#include <QList>
#include <QString>

#include <optional>

class QKeyEvent;

/// What people can ask for by key, menu or button. `CommandTable.def` has them all.
enum class Command {
#define COMMAND(name, ...) name,
#include "ui/commands/CommandTable.def"
};

/// Who sees to a command's keys.
enum class KeyScope {
    Text, ///< the text that has the focus, before any menu
    Cell, ///< the table cell that has the focus, before any menu; menus only show the key
    Menu, ///< a menu's action, or the view that the command belongs to
};

/// All that is known of a command, wherever it is shown.
namespace CommandTable {

QList<Command> all();
KeyScope scope(Command command);
/// As tests and logs write it ("mdBold").
QString name(Command command);
std::optional<Command> named(QStringView name);

/// In the language of the interface; the same in menus, buttons and tool tips, unless a place has a text of its own.
QString title(Command command);
/// For `SymbolIcon`; empty without one.
QString symbol(Command command);
/// The usual one first; none for a command without a key.
QList<QKeySequence> keys(Command command);
/// The usual key as menus and tool tips show it ("Ctrl+Shift+N"); empty without one.
QString keyText(Command command);
/// A tool tip: the title, or the text that stands for it, with the keys.
QString help(Command command, const QString &text = {});

/// The command that a key event means in a scope.
std::optional<Command> ofKey(const QKeyEvent &event, KeyScope scope);

} // namespace CommandTable
