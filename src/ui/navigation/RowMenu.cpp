#include "ui/navigation/RowMenu.h"

#include <QAbstractItemView>
#include <QContextMenuEvent>
#include <QMenu>

QModelIndex RowMenu::row(const QAbstractItemView &view, const QContextMenuEvent &event)
{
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
    QObject::connect(menu, &QMenu::aboutToHide, &view, [mark] { mark({}); });
    const bool isKey = event.reason() == QContextMenuEvent::Keyboard;
    menu->popup(isKey ? view.viewport()->mapToGlobal(view.visualRect(marked).center()) : event.globalPos());
}
