/*
 * An event filter on the whole application notices when a visible tool tip window moves, and hides
 * and shows it once control is back in the event loop.
 */
#include "ui/desktop/MovedTips.h"

#include "ui/desktop/WaylandDesktop.h"

#include <QEvent>
#include <QTimer>
#include <QWidget>

void MovedTips::follow(QObject &application)
{
    if (WaylandDesktop::isHere())
        application.installEventFilter(new MovedTips(&application));
}

bool MovedTips::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::Move || !watched->isWidgetType())
        return false;
    auto *const tip = static_cast<QWidget *>(watched);
    if (tip->windowType() != Qt::ToolTip || !tip->isVisible() || m_moved == tip)
        return false;
    m_moved = tip;
    // With the tip as context, the call is dropped if the tip is deleted first, and the QPointer
    // is null by then.
    QTimer::singleShot(0, tip, [this, tip] {
        m_moved = nullptr;
        if (!tip->isVisible())
            return;
        tip->hide();
        tip->show();
    });
    return false;
}
