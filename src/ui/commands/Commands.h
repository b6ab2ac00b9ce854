#pragma once

#include "ui/commands/CommandTable.h"

#include <optional>

class QAction;
class QMenu;
class QObject;
class QWidget;

struct CommandState {
    bool enabled = true;
    bool checked = false;
    QString title = {}; ///< for menus, where it says more than the usual one
    friend bool operator==(const CommandState &, const CommandState &) = default;
};

/// What takes commands: a widget that also derives from this, or the application's own receiver.
class CommandTarget {
public:
    virtual ~CommandTarget() = default;
    /// Runs a command. False when it isn't one of this target's: it then goes on to the parents.
    /// A target that swallows a command answers true without doing anything.
    virtual bool performCommand(Command command) = 0;
    /// Whether the command can run now; nothing when it isn't one of this target's.
    virtual std::optional<CommandState> commandState(Command command) const = 0;
    /// Others at the same place, which a command reaches before this target.
    virtual QList<CommandTarget *> helpers() const { return {}; }
    /// A command has come here: the first of the helpers that knows it takes it, or else the target itself.
    virtual bool takeCommand(Command command);
};

/// The one way in which menus, keys, toolbars and tests give commands.
///
/// A command (`moveLeft`, `mdBold`, `undo`) goes to the widget that has the focus, then to its parents up
/// to the window, then to the application's receiver, until somebody takes it. Line edits and Qt's own text fields take
/// the usual editing commands without further ado.
namespace Commands {

/// Sends a command along the chain. Whether anybody took it.
bool send(Command command);
/// The same from a given widget on, whatever has the focus.
bool send(Command command, QWidget *first);
/// The widget gets the keyboard, then the command.
void sendTo(QWidget &widget, Command command);
/// What the first taker says about the command; not enabled when there is none.
CommandState state(Command command);
CommandState state(Command command, QWidget *first);
/// Whether anybody would take it, enabled or not.
bool isTaken(Command command, QWidget *first);

/// Asked last, after the window; owned by the caller, nullptr to take it out.
void setApplicationTarget(CommandTarget *target);

/// A menu item that sends a command, with the title and the keys of the table.
/// While its menu is open it shows the command's state; otherwise it stays enabled, so that its keys reach the chain.
/// With `first`, for a context menu, it shows the state at once and sends from there on.
QAction *addAction(QMenu *menu, Command command, QWidget *first = nullptr);

} // namespace Commands
