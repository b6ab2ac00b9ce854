#include "ui/theme/MenuButton.h"

#include "ui/theme/SymbolIcon.h"

#include <QCursor>
#include <QMenu>
#include <QStyleOptionToolButton>
#include <QStylePainter>

MenuButton::MenuButton(const QString &symbol, const QString &title, const std::function<void(QMenu &)> &fill, QWidget *parent)
    : HeaderButton(parent)
{
    setIcon(SymbolIcon::icon(symbol));
    setToolTip(title);
    setAccessibleName(title);
    setPopupMode(InstantPopup);
    auto *menu = new QMenu(this);
    connect(menu, &QMenu::aboutToShow, menu, [menu, fill] {
        menu->clear();
        fill(*menu);
        // The menu stays, and keys that the menu bar has as well would be ambiguous: neither item would answer to them.
        for (QAction *item : menu->actions())
            item->setShortcut({});
    });
    setMenu(menu);
    menu->installEventFilter(this);
}

bool MenuButton::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == menu() && event->type() == QEvent::Show && !event->spontaneous())
        menu()->move(mapToGlobal(QPoint(width(), 0)).x() - menu()->width(), menu()->y());
    if (watched == menu() && event->type() == QEvent::Hide) { // the mouse has left for the menu, and Qt tells only that one
        setAttribute(Qt::WA_UnderMouse, rect().contains(mapFromGlobal(QCursor::pos())));
        update();
    }
    return HeaderButton::eventFilter(watched, event);
}

void MenuButton::paintEvent(QPaintEvent *)
{
    QStyleOptionToolButton option;
    initStyleOption(&option);
    option.features &= ~QStyleOptionToolButton::HasMenu;
    QStylePainter(this).drawComplexControl(QStyle::CC_ToolButton, option);
}
