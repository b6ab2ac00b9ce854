/*
 * Passes a command from a widget up through its parents to the window, then to the application's
 * target, until one of them takes it. Running a command and asking for its state use the same
 * `walk`, with `Perform` or `AskState` as the visitor, so both meet the same receivers in the same
 * order. A receiver is either a `CommandTarget` or one of Qt's text fields, wrapped in
 * `FieldCommands`. Without a given start, the walk begins at the focus, or at the widget that had
 * it before a menu opened.
 */
#include "ui/commands/Commands.h"

#include "ui/commands/CopiedData.h"
#include "ui/commands/HeldKeys.h"

#include <QAction>
#include <QApplication>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QPointer>
#include <QTextEdit>

using namespace Qt::StringLiterals;

namespace {

CommandTarget *applicationTarget = nullptr;

bool clipboardHasText()
{
    // Null also while a program that didn't answer is left in peace; a paste into a field then
    // does nothing.
    const QMimeData *data = copiedData();
    return data && data->hasFormat(u"text/plain"_s);
}

/// Qt's own fields know no commands: the usual ones are passed to their slots.
struct FieldCommands {
    QObject *field = nullptr;
    bool readOnly = false, selected = false, undo = false, redo = false;

    static std::optional<FieldCommands> of(QWidget *widget)
    {
        if (auto *line = qobject_cast<QLineEdit *>(widget))
            return FieldCommands{line, line->isReadOnly(), line->hasSelectedText(), line->isUndoAvailable(), line->isRedoAvailable()};
        if (auto *edit = qobject_cast<QTextEdit *>(widget))
            return FieldCommands{edit, edit->isReadOnly(), edit->textCursor().hasSelection(),
                                 edit->document()->isUndoAvailable(), edit->document()->isRedoAvailable()};
        if (auto *edit = qobject_cast<QPlainTextEdit *>(widget))
            return FieldCommands{edit, edit->isReadOnly(), edit->textCursor().hasSelection(),
                                 edit->document()->isUndoAvailable(), edit->document()->isRedoAvailable()};
        return {};
    }

    // Nothing means that the field doesn't know the command and the walk goes on. A disabled state
    // still counts as an answer: undo in a field without history stops here and doesn't undo
    // something in a parent.
    std::optional<CommandState> state(Command command) const
    {
        if (command == Command::undo)
            return CommandState{undo && !readOnly};
        if (command == Command::redo)
            return CommandState{redo && !readOnly};
        if (command == Command::copy)
            return CommandState{selected};
        if (command == Command::cut)
            return CommandState{selected && !readOnly};
        // The clipboard isn't asked here, since its owner may take seconds to answer; `perform`
        // asks once a paste is really wanted.
        if (command == Command::paste || command == Command::pasteAsPlainText)
            return CommandState{!readOnly};
        if (command == Command::selectAll)
            return CommandState{};
        return {};
    }

    // True for a command that the field knows, even if it is disabled and nothing runs, so that it
    // goes no further.
    bool perform(Command command) const
    {
        const std::optional<CommandState> now = state(command);
        const bool isPaste = command == Command::paste || command == Command::pasteAsPlainText;
        // The slot is called by the command's name, so these names in the table must stay those of
        // Qt's slots. `pasteAsPlainText` has no slot of that name in all three classes and uses
        // `paste`.
        if (now && now->enabled && (!isPaste || clipboardHasText()))
            QMetaObject::invokeMethod(field, CommandTable::name(command == Command::pasteAsPlainText ? Command::paste : command).toLatin1().constData());
        return now.has_value();
    }
};

/// While its keys are held. Of any other command, once is meant: nobody wants twenty new notes.
bool isGivenAgain(Command command)
{
    constexpr Command steps[] = {Command::findNext, Command::findPrevious, Command::goBack, Command::goForward,
                                 Command::mdMoveLineUp, Command::mdMoveLineDown};
    // Commands of the text and cell scopes may all repeat; those of the menu scope only if they
    // are among the steps.
    return CommandTable::scope(command) != KeyScope::Menu || std::ranges::find(steps, command) != std::end(steps);
}

bool isMenu(const QWidget *widget) { return qobject_cast<const QMenuBar *>(widget) || qobject_cast<const QMenu *>(widget); }

/// Open menus have the keyboard, but their commands are for whoever had it before.
QWidget *beforeMenus()
{
    static QPointer<QWidget> before;
    // Connected once, at the first call, so earlier changes of the focus are unknown. Menus and a
    // lost focus are passed over, which keeps the last real widget; it becomes null when it is
    // destroyed.
    [[maybe_unused]] static const auto followed = QObject::connect(qApp, &QApplication::focusChanged, qApp, [](QWidget *, QWidget *now) {
        if (now && !isMenu(now))
            before = now;
    });
    return before;
}

QWidget *focused()
{
    // A popup other than a menu comes before the focus widget, as it has the keyboard while it is
    // open.
    if (QWidget *popup = QApplication::activePopupWidget(); popup && !isMenu(popup))
        return popup->focusWidget() ? popup->focusWidget() : popup;
    QWidget *const before = beforeMenus();
    // The remembered widget only counts while its window is active, or a menu could send its
    // command into another window.
    if (QWidget *widget = QApplication::focusWidget())
        return isMenu(widget) && before && before->isActiveWindow() ? before : widget;
    QWidget *window = QApplication::activeWindow();
    return window && window->focusWidget() ? window->focusWidget() : window;
}

/// Calls `ask` with each link of the chain until it answers true.
template<typename Ask>
bool walk(QWidget *first, const Ask &ask)
{
    // The window itself is still asked, but not its parent: a command given in a dialog doesn't
    // reach the window behind it.
    for (QWidget *widget = first; widget; widget = widget->isWindow() ? nullptr : widget->parentWidget()) {
        // A text field that is also a `CommandTarget` is asked only as such: if it declines, the
        // walk goes to its parent without trying Qt's slots.
        if (auto *target = dynamic_cast<CommandTarget *>(widget)) {
            if (ask(*target))
                return true;
        } else if (const auto field = FieldCommands::of(widget)) {
            if (ask(*field))
                return true;
        }
    }
    return applicationTarget && ask(*applicationTarget);
}

struct Perform {
    Command command;
    bool operator()(CommandTarget &target) const { return target.takeCommand(command); }
    bool operator()(const FieldCommands &field) const { return field.perform(command); }
};

struct AskState {
    Command command;
    // Each receiver that is asked overwrites this. The walk ends at the first one with a value, so
    // the taker's state remains, or nothing if nobody took it.
    std::optional<CommandState> &state;
    bool operator()(const CommandTarget &target) const
    {
        const auto knows = [this](const CommandTarget &one) { return (state = one.commandState(command)).has_value(); };
        // Helpers first, as in `takeCommand`: the state shown must come from the one that would
        // run the command.
        return std::ranges::any_of(target.helpers(), [&knows](const CommandTarget *helper) { return knows(*helper); }) || knows(target);
    }
    bool operator()(const FieldCommands &field) const { return (state = field.state(command)).has_value(); }
};

} // namespace

bool CommandTarget::takeCommand(Command command)
{
    return std::ranges::any_of(helpers(), [command](CommandTarget *helper) { return helper->performCommand(command); }) || performCommand(command);
}

bool Commands::send(Command command) { return send(command, focused()); }
bool Commands::send(Command command, QWidget *first) { return walk(first, Perform{command}); }
CommandState Commands::state(Command command) { return state(command, focused()); }

CommandState Commands::state(Command command, QWidget *first)
{
    std::optional<CommandState> state;
    walk(first, AskState{command, state});
    return state.value_or(CommandState{false, false});
}

bool Commands::isTaken(Command command, QWidget *first)
{
    std::optional<CommandState> state;
    return walk(first, AskState{command, state});
}

void Commands::sendTo(QWidget &widget, Command command)
{
    // The command is sent from the widget by name, not from the focus, so it arrives even if the
    // widget can't get the keyboard.
    widget.setFocus(Qt::OtherFocusReason);
    send(command, &widget);
}

void Commands::setApplicationTarget(CommandTarget *target) { applicationTarget = target; }

QAction *Commands::addAction(QMenu *menu, Command command, QWidget *first)
{
    beforeMenus(); // from now on it is known
    auto *action = new QAction(CommandTable::title(command), menu);
    action->setObjectName(CommandTable::name(command));
    // A cell sees to its keys itself; the menu only shows them.
    if (CommandTable::scope(command) == KeyScope::Cell)
        action->setText(action->text() + u'\t' + CommandTable::keys(command).value(0).toString(QKeySequence::NativeText));
    else
        action->setShortcuts(CommandTable::keys(command));

    // If this widget is destroyed before the item is used, the command starts from the focus
    // instead.
    const QPointer<QWidget> start = first;
    const auto show = [action, command, start] {
        const CommandState now = state(command, start ? start.data() : focused());
        // Checkable only while checked, so triggering an item that is off doesn't make Qt tick it
        // by itself.
        action->setCheckable(now.checked);
        action->setChecked(now.checked);
        action->setEnabled(now.enabled);
        // The text of a cell's item has its key after the tab, which a new title would wipe out.
        if (CommandTable::scope(command) != KeyScope::Cell)
            action->setText(now.title.isEmpty() ? CommandTable::title(command) : now.title);
    };
    QObject::connect(action, &QAction::triggered, menu, [command, start] {
        if (!HeldKeys::isRepeat() || isGivenAgain(command))
            send(command, start ? start.data() : focused());
    });
    if (first) {
        show();
    } else {
        QObject::connect(menu, &QMenu::aboutToShow, action, show);
        // Qt ignores the shortcuts of a disabled action. A state from the last opening may be out
        // of date, so the item is enabled again and the receiver decides when the key comes.
        QObject::connect(menu, &QMenu::aboutToHide, action, [action] { action->setEnabled(true); });
    }
    menu->addAction(action);
    return action;
}
