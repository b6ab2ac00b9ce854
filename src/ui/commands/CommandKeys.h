#pragma once

#include <QKeySequence>
#include <QList>
#include <QString>
#include <QStringList>

class QKeyEvent;

/// Who sees to a command's keys.
enum class KeyScope {
    Text, ///< the text that has the focus, before any menu
    Cell, ///< the table cell that has the focus, before any menu; menus only show the key
    Menu, ///< a menu's action, or the view that the command belongs to
};

/// The keys of every command: the one place where they are decided.
///
/// No two commands of one scope share a key, and none has a key that desktops or input methods keep for themselves
/// (Ctrl+Alt with arrows, Backspace, Delete, L, T and F; Ctrl+Shift+U; most keys with Meta).
namespace CommandKeys {

/// The keys of a command, the usual one first; none for a command without a key, or one that doesn't exist.
QList<QKeySequence> keys(const QString &command);
/// The usual key as menus and tool tips show it ("Ctrl+Shift+N"); empty without one.
QString text(const QString &command);
/// The command that a key event means in a scope; empty when there is none.
QString command(const QKeyEvent &event, KeyScope scope);

/// Every command that has a place in the table, in its order.
QStringList all();
KeyScope scope(const QString &command);

} // namespace CommandKeys
