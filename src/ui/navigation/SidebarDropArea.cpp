/*
 * Watches the drag events of the sidebar's viewport through an event filter and draws a mark where
 * the drop would land. Entering reads what is dragged, each move works out the target and places
 * the mark, and a drop hands both items and target on. A timer runs beside the events, so that a
 * pointer at rest can still scroll the rows and open a folder. Leaving and dropping both end in
 * end(), which clears the state of the drag.
 */
#include "ui/navigation/SidebarDropArea.h"

#include "core/workspace/Workspace.h"
#include "ui/navigation/SelectedRow.h"
#include "ui/navigation/SidebarView.h"

#include <QDropEvent>
#include <QPainter>
#include <QScrollBar>

namespace {

constexpr std::chrono::milliseconds tick{50};
// 14 ticks of 50 ms make 700 ms over one row before it opens.
constexpr int ticksToOpen = 14;
constexpr int edge = 20, step = 10;

/// Nothing can be dropped there, nor below.
bool isAboutTags(const SidebarRow &row)
{
    return row.kind == SidebarRow::Kind::TagsHeader || (!row.isHeader() && row.place.kind == SidebarItem::Kind::Tag);
}

} // namespace

SidebarDropArea::SidebarDropArea(SidebarView &sidebar, Workspace &workspace)
    : QWidget(sidebar.viewport()), m_sidebar(sidebar), m_workspace(workspace)
{
    // The mark lies over the rows and must not take the events meant for the viewport below.
    setAttribute(Qt::WA_TransparentForMouseEvents);
    hide();
    m_clock.setInterval(tick);
    connect(&m_clock, &QTimer::timeout, this, &SidebarDropArea::wait);
    sidebar.viewport()->setAcceptDrops(true);
    sidebar.viewport()->installEventFilter(this);
}

bool SidebarDropArea::eventFilter(QObject *, QEvent *event)
{
    switch (event->type()) {
    case QEvent::DragEnter:
        m_dropped = DroppedItems::of(static_cast<const QDropEvent &>(*event), m_workspace);
        dragOver(static_cast<QDropEvent &>(*event));
        // Qt tells only those who accept this of the places that follow, and the first may be the only wrong one.
        event->setAccepted(!m_dropped.items.isEmpty());
        return true;
    case QEvent::DragMove:
        dragOver(static_cast<QDropEvent &>(*event));
        return true;
    case QEvent::Drop: {
        auto &dropped = static_cast<QDropEvent &>(*event);
        // Works out the target again for the final point, as rows may have scrolled or opened
        // beneath the pointer since the last move.
        dragOver(dropped);
        const SidebarDrop::Target target = m_target;
        // Target and items are taken out before end() clears them.
        const DroppedItems items = std::exchange(m_dropped, {});
        end();
        items.bring(target, m_workspace);
        return true;
    }
    case QEvent::DragLeave:
        end();
        return true;
    default:
        return false;
    }
}

SidebarDrop::Place SidebarDropArea::placeAt(const QPoint &point) const
{
    using Place = SidebarDrop::Place;
    const QModelIndex index = m_sidebar.indexAt(point);
    if (!index.isValid())
        return {Place::Blank};
    const SidebarRow &row = m_sidebar.row(index);
    if (row.isHeader())
        return {row.kind == SidebarRow::Kind::FoldersHeader ? Place::FoldersHeader : Place::Blank};
    return DroppedItems::place(row.place);
}

void SidebarDropArea::dragOver(QDropEvent &event)
{
    m_point = event.position().toPoint();
    m_target = m_dropped.offer(event, placeAt(m_point), m_workspace.root());
    // Starting a running timer begins its interval anew, so ticks come while these events pause.
    m_clock.start();
    mark();
}

void SidebarDropArea::mark()
{
    const QModelIndex index = m_sidebar.indexAt(m_point);
    const bool isOnRow = index.isValid() && !m_sidebar.row(index).isHeader();
    // The mark on a row is two pixels less high than the row, which is how paintEvent() tells it
    // from the mark around the folders section.
    const QRect rect = isOnRow ? m_sidebar.visualRect(index).adjusted(SelectedRow::margin, 1, -SelectedRow::margin, -1)
                               : m_sidebar.foldersRect().adjusted(6, 1, -6, -1);
    setGeometry(rect);
    setVisible(m_target.kind != SidebarDrop::Target::None && !rect.isEmpty());
    raise();
    update();
}

void SidebarDropArea::wait()
{
    const int height = m_sidebar.viewport()->height();
    QScrollBar *const bar = m_sidebar.verticalScrollBar();
    // In a viewport 400 high, y below 20 scrolls by -10 and y from 380 by 10; between them nothing
    // moves. The bar keeps the value within its range.
    bar->setValue(bar->value() + (m_point.y() < edge ? -step : m_point.y() >= height - edge ? step : 0));

    const QModelIndex index = m_sidebar.indexAt(m_point);
    // Another row sets the count back to 0. The test for equality below opens a row once per stay,
    // as the count runs on past 14.
    m_waited = index == m_waitingOver ? m_waited + 1 : 0;
    m_waitingOver = index;
    if (m_waited == ticksToOpen && index.isValid() && !isAboutTags(m_sidebar.row(index)))
        m_sidebar.expand(index);
    mark();
}

void SidebarDropArea::end()
{
    m_clock.stop();
    m_dropped = {};
    m_target = {};
    m_waitingOver = QModelIndex();
    hide();
}

void SidebarDropArea::paintEvent(QPaintEvent *)
{
    const bool isSection = height() != SidebarRowPainter::height - 2;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    SelectedRow::mark(painter, rect(), isSection ? 0.12f : 0.22f);
}
