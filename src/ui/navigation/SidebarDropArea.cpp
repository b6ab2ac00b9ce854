#include "ui/navigation/SidebarDropArea.h"

#include "core/notes/NotePaths.h"
#include "core/workspace/Workspace.h"
#include "ui/navigation/SelectedRow.h"
#include "ui/navigation/SidebarView.h"

#include <QDir>
#include <QDropEvent>
#include <QFileInfo>
#include <QMimeData>
#include <QPainter>
#include <QScrollBar>
#include <QUrl>

#include <algorithm>

namespace {

constexpr std::chrono::milliseconds tick{50};
constexpr int ticksToOpen = 14;
constexpr int edge = 20, step = 10;

/// Paths, as the workspace knows them.
QStringList itemsOf(const QDropEvent &event)
{
    QStringList items;
    for (const QUrl &url : event.mimeData()->urls()) {
        if (url.isLocalFile())
            items.append(QDir::cleanPath(url.toLocalFile()));
    }
    return items;
}

bool isAttachment(const QString &item, const QString &root)
{
    return NotePaths::isWithin(item, root) && !NotePaths::isNote(item) && QFileInfo(item).isFile();
}

} // namespace

SidebarDropArea::SidebarDropArea(SidebarView &sidebar, Workspace &workspace)
    : QWidget(sidebar.viewport()), m_sidebar(sidebar), m_workspace(workspace)
{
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
        m_items = itemsOf(static_cast<const QDropEvent &>(*event));
        m_areAttachments = std::ranges::all_of(m_items, [&root = m_workspace.root()](const QString &item) { return isAttachment(item, root); });
        dragOver(static_cast<QDropEvent &>(*event));
        // Qt tells only those who accept this of the places that follow, and the first may be the only wrong one.
        event->setAccepted(!m_items.isEmpty());
        return true;
    case QEvent::DragMove:
        dragOver(static_cast<QDropEvent &>(*event));
        return true;
    case QEvent::Drop: {
        auto &dropped = static_cast<QDropEvent &>(*event);
        dragOver(dropped);
        const SidebarDrop::Target target = m_target;
        const QStringList items = m_items;
        end();
        drop(items, target);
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
    switch (row.place.kind) {
    case SidebarItem::Kind::Folder: return {Place::Folder, row.place.value};
    case SidebarItem::Kind::AllNotes: return {Place::AllNotes};
    case SidebarItem::Kind::Archive: return {Place::Archive};
    case SidebarItem::Kind::Trash: return {Place::Trash};
    default: return {Place::Other};
    }
}

void SidebarDropArea::dragOver(QDropEvent &event)
{
    m_point = event.position().toPoint();
    // Only as a copy: who is told that something was moved away may delete it.
    const bool isPossible = !m_items.isEmpty() && !m_workspace.root().isEmpty() && event.possibleActions() & Qt::CopyAction;
    m_target = isPossible ? SidebarDrop::target(placeAt(m_point), m_items, m_workspace.root()) : SidebarDrop::Target();
    if (m_areAttachments && m_target.kind != SidebarDrop::Target::Trash)
        m_target = {};
    event.setDropAction(Qt::CopyAction);
    event.setAccepted(m_target.kind != SidebarDrop::Target::None);
    m_clock.start();
    mark();
}

void SidebarDropArea::drop(const QStringList &items, const SidebarDrop::Target &target)
{
    FileOperations &files = m_workspace.files();
    switch (target.kind) {
    case SidebarDrop::Target::None:
        return;
    case SidebarDrop::Target::Folder:
        return files.move(items, target.folder);
    case SidebarDrop::Target::Root:
        return files.move(items, m_workspace.root());
    case SidebarDrop::Target::Archive:
        return files.archive(items);
    case SidebarDrop::Target::Trash:
        break;
    }
    // It may ask, and the pointer is still held by the drag.
    QTimer::singleShot(0, &files, [&files, items] {
        QStringList notes, attachments;
        for (const QString &item : items) {
            if (QFileInfo(item).isDir())
                files.trashFolder(item);
            else
                (NotePaths::isNote(item) ? notes : attachments).append(item);
        }
        files.trashAttachments(attachments);
        if (notes.size() == 1)
            files.trash(notes.first());
        else if (!notes.isEmpty())
            files.trashNotes(notes);
    });
}

void SidebarDropArea::mark()
{
    const QModelIndex index = m_sidebar.indexAt(m_point);
    const bool isOnRow = index.isValid() && !m_sidebar.row(index).isHeader();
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
    bar->setValue(bar->value() + (m_point.y() < edge ? -step : m_point.y() >= height - edge ? step : 0));

    const QModelIndex index = m_sidebar.indexAt(m_point);
    m_waited = index == m_waitingOver ? m_waited + 1 : 0;
    m_waitingOver = index;
    if (m_waited == ticksToOpen && index.isValid())
        m_sidebar.expand(index);
    mark();
}

void SidebarDropArea::end()
{
    m_clock.stop();
    m_items.clear();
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
