/*
 * Gives line edits a context menu made of commands, by a filter on the application that catches
 * the event before the field does. The items take their state from the field and send to it.
 */
#include "ui/commands/FieldMenus.h"

#include "ui/commands/Commands.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QLineEdit>
#include <QMenu>

namespace {

class Filter : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        auto *field = event->type() == QEvent::ContextMenu ? qobject_cast<QLineEdit *>(watched) : nullptr;
        if (!field)
            return false;
        // `popup` returns at once, so the menu must outlive this call; it deletes itself on
        // closing, or with the field.
        auto *menu = new QMenu(field);
        menu->setAttribute(Qt::WA_DeleteOnClose);
        for (const Command command : {Command::undo, Command::redo, Command::cut, Command::copy, Command::paste, Command::selectAll}) {
            if (command == Command::cut || command == Command::selectAll)
                menu->addSeparator();
            Commands::addAction(menu, command, field);
        }
        menu->popup(static_cast<QContextMenuEvent *>(event)->globalPos());
        // Keeps the field from opening its own menu as well.
        return true;
    }
};

} // namespace

void FieldMenus::replace(QObject *owner) { qApp->installEventFilter(new Filter(owner)); }
