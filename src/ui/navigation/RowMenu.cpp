/*
 * Finds the row that a context menu is meant for, and opens the menu with that row marked until it
 * hides.
 */
#include "ui/navigation/RowMenu.h"

#include <QAbstractItemView>
#include <QContextMenuEvent>
#include <QMenu>

#include <algorithm>

QModelIndex RowMenu::row(const QAbstractItemView &view, const QContextMenuEvent &event)
{
    // A key press has no place of its own, so the current row counts.
    return event.reason() == QContextMenuEvent::Keyboard ? view.currentIndex() : view.indexAt(event.pos());
}

void RowMenu::open(QMenu *menu, QAbstractItemView &view, const QContextMenuEvent &event, QPersistentModelIndex &marked)
{
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const auto mark = [&view, &marked](const QModelIndex &row) {
        marked = row;
        view.viewport()->update();
    };
    mark(row(view, event));
    // The view is the context, so this ends with it. `marked` must live as long, because it is
    // written to here.
    QObject::connect(menu, &QMenu::aboutToHide, &view, [mark] { mark({}); });
    // The row may be out of sight.
    const QPoint middle = view.visualRect(marked).center();
    const QRect shown = view.viewport()->rect();
    const QPoint onRow(middle.x(), std::clamp(middle.y(), shown.top(), shown.bottom()));
    menu->popup(event.reason() == QContextMenuEvent::Keyboard ? view.viewport()->mapToGlobal(onRow) : event.globalPos());
}
