/*
 * Watches the drag events of a whole column through an event filter and shows itself as a frame
 * over it while a drop would be taken. What is dragged is read when the drag enters; each move and
 * the drop work out the target anew from it, and the drop hands both to `DroppedItems::bring`.
 */
#include "ui/navigation/ListDropArea.h"

#include "core/workspace/Workspace.h"
#include "ui/navigation/SelectedRow.h"

#include <QDropEvent>
#include <QPainter>

ListDropArea::ListDropArea(QWidget &column, Workspace &workspace)
    : QWidget(&column), m_column(column), m_workspace(workspace)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    hide();
    column.setAcceptDrops(true);
    column.installEventFilter(this);
}

bool ListDropArea::eventFilter(QObject *, QEvent *event)
{
    switch (event->type()) {
    case QEvent::DragEnter:
        // Only here, since there may be thousands of paths and moves come often.
        m_dropped = DroppedItems::of(static_cast<const QDropEvent &>(*event), m_workspace);
        [[fallthrough]];
    case QEvent::DragMove:
        dragOver(static_cast<QDropEvent &>(*event));
        return true;
    case QEvent::Drop:
        dragOver(static_cast<QDropEvent &>(*event));
        hide();
        // Leaves `m_dropped` empty, so that no paths outlast the drag.
        std::exchange(m_dropped, {}).bring(m_target, m_workspace);
        return true;
    case QEvent::DragLeave:
        hide();
        return true;
    default:
        return false;
    }
}

void ListDropArea::dragOver(QDropEvent &event)
{
    const auto &place = m_workspace.list().place();
    // The program's own rows are dragged away from here.
    m_target = place && !event.source() ? m_dropped.offer(event, DroppedItems::place(*place), m_workspace.root()) : SidebarDrop::Target();
    const bool isWelcome = m_target.kind != SidebarDrop::Target::None;
    // Needed also where `offer` wasn't called and the event has no answer yet.
    event.setAccepted(isWelcome);
    setGeometry(m_column.rect().adjusted(SelectedRow::margin, SelectedRow::margin, -SelectedRow::margin, -SelectedRow::margin));
    setVisible(isWelcome);
    raise();
}

void ListDropArea::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    SelectedRow::mark(painter, rect(), 0.12f);
}
