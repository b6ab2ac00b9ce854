/*
 * Shows the places, folders and tags as a tree, and keeps selection, open branches and scroll
 * position in step with the workspace. Changes there start m_update, which reads new branches;
 * showBranches() then hands them to the model, opens what was open, selects the chosen place and
 * starts the motion. User actions go the other way, through selectionChanged() to the list and
 * through remember() to m_open. m_isShowing separates the two directions and must be set while the
 * program itself changes rows or the selection. Layout, scrolling and painting share a coordinate
 * system shifted down by a small space above the first row.
 */
#include "ui/navigation/SidebarView.h"

#include "base/InterfaceText.h"
#include "core/notes/NotePaths.h"
#include "core/workspace/Workspace.h"
#include "ui/commands/CommandTable.h"
#include "ui/commands/HeldKeys.h"
#include "ui/navigation/FileDrag.h"
#include "ui/navigation/RowMenu.h"
#include "ui/navigation/RowNameField.h"
#include "ui/navigation/SidebarDropArea.h"
#include "ui/navigation/SidebarMenu.h"
#include "ui/navigation/SpokenRows.h"
#include "ui/text/DragStart.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/KeyboardRing.h"
#include "ui/theme/KnobScroller.h"
#include "ui/theme/Palette.h"

#include <QApplication>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QScopedValueRollback>
#include <QStyledItemDelegate>
#include <QToolTip>

namespace {

/// Above the first row and below the last one. It scrolls with them, and puts the first row beside the search field.
constexpr int space = 6;
constexpr int motionTime = 200; // ms

// Only the height counts here: the view paints its rows itself and gives them the full width of
// the viewport.
class RowDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override { return {0, SidebarRowPainter::height}; }
};

} // namespace

SidebarView::SidebarView(Workspace &workspace, QWidget *parent) : QTreeView(parent), m_workspace(workspace)
{
    setAccessibleName(interfaceText(u"サイドバー"));
    setFrameShape(NoFrame);
    setHeaderHidden(true);
    // Lets QTreeView take one height for all rows and find a row by arithmetic instead of
    // measuring those above it.
    setUniformRowHeights(true);
    setIndentation(0); // rows are indented and opened by what is painted here
    setExpandsOnDoubleClick(false);
    setEditTriggers(NoEditTriggers);
    setSelectionMode(SingleSelection);
    // The scroll bar's value must be in pixels, because keepInPlace(), scrollTo() and
    // updateGeometries() add it to pixel positions.
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setItemDelegate(new RowDelegate(this));
    KnobScroller::install(this);
    setModel(&m_model);
    KeyboardRing::install(this);

    // These only note that rows came or went. showBranches() asks later, and skips layout,
    // reopening and motion when merely titles or counts differ.
    connect(&m_model, &QAbstractItemModel::rowsInserted, this, [this] { m_hasOtherRows = true; });
    connect(&m_model, &QAbstractItemModel::rowsRemoved, this, [this] { m_hasOtherRows = true; });
    connect(this, &QTreeView::expanded, this, [this](const QModelIndex &index) { remember(index, true); });
    connect(this, &QTreeView::collapsed, this, [this](const QModelIndex &index) { remember(index, false); });

    m_motion.setDuration(motionTime);
    m_motion.setStartValue(0.0);
    m_motion.setEndValue(1.0);
    m_motion.setEasingCurve(QEasingCurve::OutCubic);
    connect(&m_motion, &QVariantAnimation::valueChanged, viewport(), qOverload<>(&QWidget::update));

    // Starting a running timer begins it anew, so several changes in one pass of the event loop
    // lead to a single reading of the branches.
    m_update.setSingleShot(true);
    m_update.setInterval(0);
    connect(&m_update, &QTimer::timeout, this, [this] {
        // With thousands of rows each half takes its time; the user's events come in between.
        m_branches = SidebarBranch::of(m_workspace);
        QTimer::singleShot(0, this, &SidebarView::showBranches);
    });
    const auto update = qOverload<>(&QTimer::start);
    connect(&workspace, &Workspace::rootChanged, &m_update, update);
    connect(&workspace, &Workspace::pinsChanged, &m_update, update);
    connect(&workspace, &Workspace::itemsMoved, this, [this](const QList<FileMover::Moved> &items) {
        // What is stored by path has to follow before anything looks a folder up again: the open
        // branches, the rows, and the folder being named, whose path finishFolder() gets later.
        m_open.moved(items);
        m_model.moved(items);
        for (const auto &[from, to] : items)
            m_named = NotePaths::moved(m_named, from, to);
        showPlace();
        m_branches = SidebarBranch::of(m_workspace); // those that were about to be shown have the old places
        m_hasOtherRows = true; // the drive may have told of them first
        m_update.start();
    });
    connect(&workspace.library(), &NoteLibrary::foldersChanged, &m_update, update);
    connect(&workspace.library(), &NoteLibrary::tagsChanged, &m_update, update);
    connect(&workspace.library(), &NoteLibrary::countsChanged, &m_update, update);
    connect(&workspace.attachments(), &Attachments::changed, &m_update, update);
    NoteList &list = workspace.list();
    // The lambda keeps the last value in its own copy, so a change of another option starts no
    // update.
    connect(&list, &NoteList::optionsChanged, this, [this, &list, counted = list.includesSubfolders()]() mutable {
        const bool counts = list.includesSubfolders();
        if (std::exchange(counted, counts) != counts)
            m_update.start();
    });
    // A folder is revealed first, since showPlace() selects only rows that no closed branch hides.
    // An invalid answer from showPlace() can also mean that the row was selected already, so the
    // model is asked once more before an update is started.
    connect(&list, &NoteList::placeChanged, this, [this, &list] {
        if (list.place() && list.place()->kind == SidebarItem::Kind::Folder)
            reveal(list.place()->value);
        if (const QModelIndex index = showPlace(); index.isValid())
            scrollTo(index);
        else if (list.place() && !m_model.indexOf(*list.place()).isValid())
            m_update.start(); // some places only have a row while there is something in them, or they are chosen
    });
    connect(this, &QTreeView::clicked, &workspace.imports(), &Imports::stay);
    connect(&workspace.files(), &FileOperations::folderMoved, this, [this](const QString &folder) {
        // Kept until the next showBranches(), which reveals the folder at its new place.
        m_revealed = folder; // its row is still where it was
    });
    connect(&workspace.naming(), &ItemNaming::folderChanged, this, &SidebarView::showNaming);
    new SidebarDropArea(*this, workspace);
    // This comes after the connections: without the rowsInserted signal m_hasOtherRows would stay
    // false, and the first rows would not be opened as remembered.
    m_branches = SidebarBranch::of(workspace);
    showBranches();
}

// What is shown

void SidebarView::showBranches()
{
    // Taken before the model changes, with copies of the contents, so that rows about to vanish
    // can still be drawn while they fade.
    const QList<VisibleRow> before = visibleRows();
    {
        // Keeps remember() from storing the openings below as the user's, and selectionChanged()
        // from choosing another place when a selected row goes.
        const QScopedValueRollback showing(m_isShowing, true);
        m_model.show(m_branches);
        if (m_hasOtherRows) {
            scheduleDelayedItemsLayout(); // once, and not for each row that opens
            restoreOpen({});
        }
    }
    showPlace();
    if (std::exchange(m_hasOtherRows, false)) {
        // The scroll position is set right before the motion starts, because scrolling stops a
        // motion.
        keepInPlace(before);
        if (!m_workspace.library().isLoading())
            moveFrom(before);
    }
    // Folders that had no row when they were asked for get another try now, and so does the name
    // field.
    if (!m_revealed.isEmpty())
        reveal(m_revealed);
    showNaming();
}

void SidebarView::reveal(const QString &folder)
{
    const QModelIndex index = m_model.indexOf(SidebarItem::folder(folder));
    // The argument may be m_revealed itself, as in showBranches(), so it must not be read after
    // this line. Without a row the folder is kept for later, the loop has nothing to open and
    // scrollTo() does nothing.
    m_revealed = index.isValid() ? QString() : folder;
    // m_isShowing is not set here, so the branches opened on the way up are remembered as open.
    for (QModelIndex above = index.parent(); above.isValid(); above = above.parent())
        expand(above);
    scrollTo(index);
}

void SidebarView::showNaming()
{
    const QString folder = m_workspace.naming().folder();
    // This also runs after each update of the rows. A field already there for the same folder
    // stays, with what has been typed; without a field, as when the row was missing, another
    // attempt is made.
    if (folder == m_named && m_name)
        return;
    if (m_name)
        m_name->dismiss();
    m_named = folder;
    if (folder.isEmpty())
        return;
    reveal(folder);
    // A persistent index follows its row when others come or go. The field asks for its rectangle
    // through it, and gets an empty one while the row is hidden.
    const QPersistentModelIndex index = m_model.indexOf(SidebarItem::folder(folder));
    if (!index.isValid())
        return; // it is quite new
    m_name = new RowNameField(*this, row(index).title, [this, index] {
        return isShown(index) ? SidebarRowPainter::nameField(visualRect(index), row(index), depth(index)) : QRect();
    });
    m_name->setFont(Fonts::interface());
    connect(m_name, &RowNameField::finished, this, [this](const std::optional<QString> &name) {
        m_workspace.naming().finishFolder(QString(m_named), name); // a copy: finishing clears it
    });
}

void SidebarView::keepInPlace(const QList<VisibleRow> &rows)
{
    // Positions are only right once the pending layout is done.
    executeDelayedItemsLayout();
    const int value = verticalScrollBar()->value();
    // The topmost row that was visible before and is not hidden now serves as the anchor. If it
    // stood at 40 and stands at 96 after two rows came in above, a value of 100 becomes 156. At
    // the very top nothing is adjusted, so new first rows can be seen.
    const auto first = std::find_if(rows.begin(), rows.end(), [this](const VisibleRow &row) { return isShown(row.index); });
    if (value > 0 && first != rows.end())
        verticalScrollBar()->setValue(value + visualRect(first->index).top() - first->rect.top());
}

void SidebarView::restoreOpen(const QModelIndex &parent)
{
    for (int row = 0; row < m_model.rowCount(parent); ++row) {
        const QModelIndex index = m_model.index(row, 0, parent);
        // Below a closed branch nothing is opened yet; remember() calls this again for it when the
        // user opens it.
        if (!m_model.hasChildren(index) || !m_open.contains(m_model.row(index)))
            continue;
        expand(index);
        restoreOpen(index);
    }
}

QModelIndex SidebarView::showPlace()
{
    // The place comes from the list here, so selecting its row must not send it back there.
    const QScopedValueRollback showing(m_isShowing, true);
    const auto &place = m_workspace.list().place();
    const QModelIndex index = place ? m_model.indexOf(*place) : QModelIndex();
    // A row hidden in a closed branch loses the selection but is still returned; scrollTo()
    // ignores it.
    if (!isShown(index))
        selectionModel()->clearSelection();
    else if (!selectionModel()->isSelected(index))
        selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect);
    else
        return {};
    return index;
}

void SidebarView::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    QTreeView::selectionChanged(selected, deselected);
    // An emptied selection is no choice: the list keeps its place when the row is hidden.
    if (!m_isShowing && !selected.isEmpty())
        m_workspace.list().setPlace(m_model.row(selected.indexes().first()).place);
}

void SidebarView::toggle(const QModelIndex &index)
{
    const QList<VisibleRow> before = visibleRows();
    // The expanded or collapsed signal runs remember() within this call, so branches further down
    // are open again before moveFrom() compares the rows.
    setExpanded(index, !isExpanded(index));
    moveFrom(before);
}

void SidebarView::remember(const QModelIndex &index, bool isOpen)
{
    if (m_isShowing)
        return;
    m_open.set(m_model.row(index), isOpen);
    announceOpen(*this, index);
    if (isOpen) {
        // Only the row that was clicked is announced and stored; those reopened below it were
        // remembered before.
        const QScopedValueRollback showing(m_isShowing, true);
        restoreOpen(index);
    }
    // The chosen row may just have come into sight or been hidden, and its selection follows.
    showPlace();
}

// Rows

bool SidebarView::isShown(const QModelIndex &index) const
{
    if (!index.isValid())
        return false;
    // Only closed branches count: a row scrolled out of the viewport is still shown in this sense.
    for (QModelIndex above = index.parent(); above.isValid(); above = above.parent()) {
        if (!isExpanded(above))
            return false;
    }
    return true;
}

int SidebarView::depth(const QModelIndex &index) const
{
    int depth = 0;
    for (QModelIndex above = index.parent(); above.isValid(); above = above.parent())
        depth += !m_model.row(above).isHeader();
    return depth;
}

QRect SidebarView::foldersRect() const
{
    const auto header = [this](SidebarRow::Kind kind) {
        int top = m_model.rowCount() - 1;
        while (top >= 0 && m_model.row(m_model.index(top, 0)).kind != kind)
            --top;
        return m_model.index(top, 0);
    };
    // The row above the tags' header is the lowest folder not hidden, however deep it lies, so
    // both rectangles together span all folders.
    return visualRect(header(SidebarRow::Kind::FoldersHeader)) | visualRect(indexAbove(header(SidebarRow::Kind::TagsHeader)));
}

QModelIndex SidebarView::lastShown() const
{
    QModelIndex last = m_model.index(m_model.rowCount() - 1, 0);
    // Goes into the last child as long as the branch is open, and ends at the bottom row of the
    // whole tree.
    while (last.isValid() && isExpanded(last) && m_model.hasChildren(last))
        last = m_model.index(m_model.rowCount(last) - 1, 0, last);
    return last;
}

QModelIndex SidebarView::next(const QModelIndex &index, int step) const
{
    QModelIndex next = index;
    // Headers are stepped over, several in a row if need be. At either end the starting row comes
    // back, so the cursor stays.
    do
        next = step > 0 ? indexBelow(next) : indexAbove(next);
    while (next.isValid() && m_model.row(next).isHeader());
    return next.isValid() ? next : index;
}

QModelIndex SidebarView::togglerAt(const QPoint &point) const
{
    const QModelIndex index = indexAt(point);
    const bool isHit = index.isValid() && m_model.hasChildren(index)
        && SidebarRowPainter::toggler(visualRect(index), m_model.row(index), depth(index)).contains(point);
    return isHit ? index : QModelIndex();
}

QRect SidebarView::visualRect(const QModelIndex &index) const
{
    const QRect rect = QTreeView::visualRect(index);
    // The empty rectangle of a hidden row must stay empty and not be shifted into a real one. The
    // third row, at 56 for Qt when not scrolled, stands at 62; indexAt() takes the same 6 pixels
    // off again.
    return rect.isNull() ? rect : QRect(0, rect.y() + space, viewport()->width(), rect.height());
}

QModelIndex SidebarView::indexAt(const QPoint &point) const { return QTreeView::indexAt(point - QPoint(0, space)); }

void SidebarView::scrollTo(const QModelIndex &index, ScrollHint)
{
    // While rows come and go, Qt's idea of a current row wanders, and the view must not go with it.
    if (m_isShowing || !isShown(index))
        return;
    executeDelayedItemsLayout();
    const QRect rect = visualRect(index);
    const int value = verticalScrollBar()->value();
    // The hint is ignored: the view moves just as far as needed and leaves the space free at the
    // edge. In a viewport 400 high, a row whose bottom is at 413 scrolls by 20 and ends at 393.
    if (rect.top() < space)
        verticalScrollBar()->setValue(value + rect.top() - space);
    else if (rect.bottom() >= viewport()->height() - space)
        verticalScrollBar()->setValue(value + rect.bottom() + 1 - viewport()->height() + space);
}

void SidebarView::updateGeometries()
{
    QScrollBar *bar = verticalScrollBar();
    const int value = bar->value(), range = bar->maximum();
    {
        // It reckons without the space around the rows, and would scroll them.
        const QSignalBlocker blocker(bar);
        QTreeView::updateGeometries();
        // Puts back what the base class changed while signals are blocked, so the real change
        // below is the only one that others hear of.
        bar->setRange(0, range);
        bar->setValue(value);
    }
    const QModelIndex last = lastShown();
    // Adding the value turns a position in the viewport into one in the content. Ten rows make
    // 280, with the space at both ends 292; a viewport 200 high can then scroll by 92.
    const int height = last.isValid() ? QTreeView::visualRect(last).bottom() + 1 + value + 2 * space : 0;
    bar->setRange(0, std::max(0, height - viewport()->height()));
}

// Keys

QModelIndex SidebarView::moveCursor(CursorAction action, Qt::KeyboardModifiers)
{
    executeDelayedItemsLayout();
    QModelIndex current = currentIndex();
    if (!current.isValid())
        return m_model.index(0, 0);
    // The current row may lie in a closed branch. The keys start from its nearest ancestor that
    // can be seen; a top row has nothing above to hide it, so this ends.
    while (!isShown(current))
        current = current.parent();

    switch (action) {
    case MoveLeft:
        // Left first closes an open branch and only then goes to the parent; Right opens first and
        // then goes to the first child.
        if (m_model.hasChildren(current) && isExpanded(current))
            toggle(current);
        else if (const QModelIndex parent = current.parent(); parent.isValid() && !m_model.row(parent).isHeader())
            return parent;
        return current;
    case MoveRight:
        if (!m_model.hasChildren(current))
            return current;
        if (isExpanded(current))
            return m_model.index(0, 0, current);
        toggle(current);
        return current;
    case MoveUp:
    case MovePrevious:
        return next(current, -1);
    case MoveDown:
    case MoveNext:
        return next(current, 1);
    case MoveHome:
        return m_model.index(0, 0);
    case MoveEnd: {
        const QModelIndex last = lastShown();
        return m_model.row(last).isHeader() ? next(last, -1) : last;
    }
    case MovePageUp:
    case MovePageDown:
        // One row less than fits, so that a page overlaps the one before: 560 pixels hold 20 rows
        // and move by 19. Headers are skipped and not counted.
        for (int rows = viewport()->height() / SidebarRowPainter::height - 1; rows > 0; --rows)
            current = next(current, action == MovePageDown ? 1 : -1);
        return current;
    }
    return current;
}

QItemSelectionModel::SelectionFlags SidebarView::selectionCommand(const QModelIndex &index, const QEvent *) const
{
    // One place is always chosen: nothing takes that away.
    return index.isValid() && !m_model.row(index).isHeader() ? QItemSelectionModel::ClearAndSelect : QItemSelectionModel::NoUpdate;
}

void SidebarView::keyPressEvent(QKeyEvent *event)
{
    // Only what is shown selected: a chosen folder may be hidden in a closed one.
    const QModelIndexList selected = selectionModel()->selectedIndexes();
    const SidebarItem place = selected.isEmpty() ? SidebarItem() : row(selected.first()).place;
    const bool isFolder = place.kind == SidebarItem::Kind::Folder;
    // Enter on the number pad carries the keypad modifier, which must not count as a held key.
    const bool isPlain = !(event->modifiers() & ~Qt::KeypadModifier);
    if (isPlain && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)) {
        if (isFolder)
            m_workspace.naming().editFolder(place.value);
    } else if (CommandTable::ofKey(*event, KeyScope::Menu) == Command::trashSelection) {
        // A held key puts only one folder in the trash. The key is consumed here even when no
        // folder is selected.
        if (isFolder && !HeldKeys::isRepeat())
            m_workspace.files().trashFolder(place.value);
    } else {
        QTreeView::keyPressEvent(event);
    }
}

// Mouse

void SidebarView::contextMenuEvent(QContextMenuEvent *event)
{
    const QModelIndex index = RowMenu::row(*this, *event);
    if (!index.isValid())
        return;
    auto *menu = new QMenu(this);
    fillSidebarMenu(*menu, m_workspace, row(index));
    if (menu->isEmpty())
        delete menu;
    else
        RowMenu::open(menu, *this, *event, m_marked);
}

void SidebarView::mousePressEvent(QMouseEvent *event)
{
    // Kept for mouseMoveEvent(), which measures distance and time from here. The base class would
    // select the row, so presses on togglers and headers do not reach it.
    m_pressed = event->position().toPoint();
    m_pressTime = event->timestamp();
    m_pressedToggler = togglerAt(event->position().toPoint());
    if (event->button() == Qt::LeftButton && !m_pressedToggler.isValid() && !m_model.row(indexAt(event->position().toPoint())).isHeader())
        QTreeView::mousePressEvent(event);
}

void SidebarView::mouseMoveEvent(QMouseEvent *event)
{
    if (event->buttons() == Qt::NoButton)
        return QTreeView::mouseMoveEvent(event);
    // Dragging doesn't choose one place after the other: it takes a folder along.
    const QModelIndex index = indexAt(m_pressed);
    const bool isFar = isDragStart(event->position() - m_pressed, event->timestamp() - m_pressTime);
    if (event->buttons() != Qt::LeftButton || !isFar || !index.isValid() || m_pressedToggler.isValid())
        return;
    const SidebarRow &dragged = row(index);
    if (dragged.place.kind == SidebarItem::Kind::Folder)
        FileDrag::start(*this, {dragged.place.value}, dragged.title);
}

void SidebarView::mouseReleaseEvent(QMouseEvent *event)
{
    // Cleared before anything else, so that no later release finds it. The branch toggles only
    // when the button goes up on the toggler it went down on; moving away cancels the click.
    const QModelIndex pressed = m_pressedToggler;
    m_pressedToggler = QModelIndex();
    if (!pressed.isValid())
        QTreeView::mouseReleaseEvent(event);
    else if (event->button() == Qt::LeftButton && togglerAt(event->position().toPoint()) == pressed)
        toggle(pressed);
}

void SidebarView::mouseDoubleClickEvent(QMouseEvent *event)
{
    const QPoint point = event->position().toPoint();
    const QModelIndex index = indexAt(point);
    // The second press on a toggler comes as a double click. Treated as a press, it lets the
    // following release toggle again, so two quick clicks open and close.
    if (togglerAt(point).isValid())
        mousePressEvent(event); // two clicks
    else if (event->button() == Qt::LeftButton && m_model.hasChildren(index) && index.isValid())
        toggle(index);
}

bool SidebarView::viewportEvent(QEvent *event)
{
    if (event->type() == QEvent::ToolTip) {
        const auto *help = static_cast<QHelpEvent *>(event);
        const QModelIndex index = indexAt(help->pos());
        const QRect rect = visualRect(index);
        const bool isNeeded = index.isValid() && SidebarRowPainter::isElided(rect, m_model.row(index), depth(index));
        // An empty text hides a tip that is still there from another row. The rectangle makes the
        // tip go once the pointer leaves the row.
        QToolTip::showText(help->globalPos(), isNeeded ? m_model.row(index).title : QString(), viewport(), rect);
        return true;
    }
    return QTreeView::viewportEvent(event);
}

// Painting

QList<SidebarView::VisibleRow> SidebarView::visibleRows() const
{
    QList<VisibleRow> rows;
    const bool isEmphasised = hasFocus() && isActiveWindow();
    // Unscrolled, the point 0 lies in the space above the first row and would find none, so the
    // search starts at 6. From a scroll value of 6 on it starts at the edge.
    const int top = std::max(0, space - verticalScrollBar()->value());
    for (QModelIndex index = indexAt({0, top}); index.isValid(); index = indexBelow(index)) {
        const QRect rect = visualRect(index);
        if (rect.top() >= viewport()->height())
            break;
        rows.append({.index = index,
                     .row = m_model.row(index),
                     .look = {.depth = depth(index),
                              .hasChildren = m_model.hasChildren(index),
                              .isOpen = isExpanded(index),
                              .selected = selectionModel()->isSelected(index),
                              .emphasised = isEmphasised,
                              .marked = index == m_marked},
                     .rect = rect});
    }
    return rows;
}

void SidebarView::moveFrom(const QList<VisibleRow> &rows)
{
    // The layout comes first because it can scroll, and scrolling would stop a motion already
    // started.
    executeDelayedItemsLayout();
    if (!isVisible() || rows.isEmpty())
        return;
    m_motion.stop();
    m_movingFrom = rows;
    m_motion.start();
}

void SidebarView::scrollContentsBy(int dx, int dy)
{
    m_motion.stop(); // its places are those on the screen
    QTreeView::scrollContentsBy(dx, dy);
}

void SidebarView::paintMotion(QPainter &painter, qreal progress) const
{
    const auto paint = [&painter](const VisibleRow &row, qreal top, qreal opacity) {
        painter.setOpacity(opacity);
        SidebarRowPainter::paint(painter, QRect(row.rect.x(), qRound(top), row.rect.width(), row.rect.height()), row.row, row.look);
    };
    const auto between = [progress](int from, int to) { return from + (to - from) * progress; };
    const auto find = [](const QList<VisibleRow> &rows, const QModelIndex &index) {
        return std::find_if(rows.begin(), rows.end(), [&index](const VisibleRow &row) { return row.index == index; });
    };

    const QList<VisibleRow> rows = visibleRows();
    // Rows gone or hidden fade where they stood; a removed one has an invalid index and counts as
    // hidden. Rows pushed out of the viewport travel to their new place. Those visible before and
    // after are left to the next loop.
    for (const VisibleRow &old : m_movingFrom) {
        if (!isShown(old.index))
            paint(old, old.rect.top(), 1 - progress);
        else if (find(rows, old.index) == rows.end())
            paint(old, between(old.rect.top(), visualRect(old.index).top()), 1); // on its way out
    }
    for (const VisibleRow &row : rows) {
        const auto old = find(m_movingFrom, row.index);
        const bool isNew = old == m_movingFrom.end();
        // A row that was there moves at full opacity: from 62 to 118 it stands at 90 when progress
        // is 0.5. A new one stays at its final place and fades in.
        paint(row, isNew ? row.rect.top() : between(old->rect.top(), row.rect.top()), isNew ? progress : 1);
    }
}

void SidebarView::paintEvent(QPaintEvent *event)
{
    // Done before the painter exists, since the layout can move the rows and the scroll bar.
    executeDelayedItemsLayout();
    QPainter painter(viewport());
    painter.fillRect(event->rect(), Palette::sidebarBackground());
    // In motion all rows are drawn, as they may cross any part of the viewport; at rest those
    // outside the area to repaint are left out.
    if (m_motion.state() == QAbstractAnimation::Running)
        return paintMotion(painter, m_motion.currentValue().toReal());
    for (const VisibleRow &row : visibleRows()) {
        if (row.rect.intersects(event->rect()))
            SidebarRowPainter::paint(painter, row.rect, row.row, row.look);
    }
}
