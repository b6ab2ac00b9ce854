/*
 * Shows the files as a scrolling grid of tiles and turns mouse and keys into a selection.
 * QListView handles the events, but all positions come from `m_grid`, which counts from the top of
 * the content; viewport positions are converted with `verticalOffset`. New lists pass through
 * `showFiles` into the rows, the grid and the selection. What the user selects goes back to the
 * model in `selectionChanged`, and `m_isSelecting` keeps the view's own changes from doing the
 * same. Opening, previewing and deleting are left to others by signal.
 */
#include "ui/attachments/GalleryView.h"

#include "base/AppSettings.h"
#include "base/InterfaceText.h"
#include "ui/attachments/GalleryModel.h"
#include "ui/commands/FileClipboard.h"
#include "ui/commands/HeldKeys.h"
#include "ui/navigation/AccessibleRows.h"
#include "ui/navigation/FileDrag.h"
#include "ui/navigation/RowMenu.h"
#include "ui/navigation/RowSelection.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/KeyboardRing.h"
#include "ui/theme/KnobScroller.h"
#include "ui/theme/Palette.h"

#include <QKeyEvent>
#include <QMenu>
#include <QScopedValueRollback>

using namespace Qt::StringLiterals;

namespace {

/// What stays visible beyond a tile that is scrolled into view.
constexpr int revealMargin = 8;
/// What is seen for a shorter time isn't worth reading its file, in milliseconds.
constexpr int glance = 35;

} // namespace

GalleryView::GalleryView(GalleryModel &gallery, QWidget *parent) : QListView(parent), m_gallery(gallery)
{
    AccessibleRows::install();
    setFrameShape(NoFrame);
    setSelectionMode(ExtendedSelection);
    setDragEnabled(true);
    setEditTriggers(NoEditTriggers);
    setVerticalScrollMode(ScrollPerPixel);
    setAutoScroll(false); // half a second after a click it would throw back who has scrolled on
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setAccessibleName(interfaceText(u"添付ファイル"));
    viewport()->setAutoFillBackground(false);
    KnobScroller::install(this);
    setModel(&m_items);
    KeyboardRing::install(this);

    // An empty path stands for all tiles. A file that has left the list meanwhile has no row and
    // is ignored.
    connect(&m_painter, &TilePainter::changed, this, [this](const QString &file) {
        if (file.isEmpty())
            viewport()->update();
        else if (const int row = m_items.row(file); row >= 0)
            update(m_items.index(row));
    });
    // Each fast scroll step starts the timer again, so it runs out 35 ms after the last one. Until
    // then the painter is told of the rush; the repaint at the end comes without it.
    m_rushing.setSingleShot(true);
    m_rushing.setInterval(glance);
    connect(&m_rushing, &QTimer::timeout, viewport(), qOverload<>(&QWidget::update));
    connect(&Settings::shared(), &Settings::changed, this, [this](const QString &key) {
        if (key == AppSettings::thumbnailSize.key)
            layOut();
    });
    connect(&gallery, &GalleryModel::listsChanged, this, [this](bool isOtherSearch) { showFiles(isOtherSearch); });
    connect(&gallery, &GalleryModel::filterChanged, this, [this] { showFiles(true); });
    connect(&gallery, &GalleryModel::selectionChanged, this, &GalleryView::showSelection);
    showFiles(true);
}

// What it shows

void GalleryView::showFiles(bool fromStart)
{
    // Rows mean other files after the reset, so the current file and the one at the top are
    // remembered by path.
    const QString focused = currentIndex().isValid() ? m_items.file(currentIndex().row()).file.path : QString();
    // What is looked at stays where it is while other files come and go above it.
    const int first = m_grid.between(verticalOffset(), verticalOffset() + 1).first;
    const bool isScrolled = verticalOffset() > 0 && first < m_items.rowCount();
    const QString seen = isScrolled ? m_items.file(first).file.path : QString();
    // How far the first visible tile is scrolled out at the top. With its top at 300 and an offset
    // of 340 that is 40; if the tile then moves to 500, the view scrolls to 540.
    const int hidden = isScrolled ? verticalOffset() - m_grid.tile(first).top() : 0;
    // The order matters: the grid needs the new number of rows, and the scroll bar needs the new
    // grid, or a value set below would be cut to the old range. The reset empties Qt's selection
    // without a signal, so the model keeps its own for `showSelection`.
    m_items.show(m_gallery.files());
    layOut();
    showSelection();
    // This follows `showSelection`, which may have made a single selected file the current one.
    // `NoUpdate` moves the keyboard's place without selecting anything.
    if (const int row = m_items.row(focused); row >= 0)
        selectionModel()->setCurrentIndex(m_items.index(row), QItemSelectionModel::NoUpdate);
    if (fromStart)
        verticalScrollBar()->setValue(0);
    else if (const int row = m_items.row(seen); row >= 0)
        verticalScrollBar()->setValue(m_grid.tile(row).top() + hidden);
}

void GalleryView::showSelection()
{
    QList<int> rows;
    for (const QString &path : m_gallery.selection()) {
        if (const int row = m_items.row(path); row >= 0)
            rows.append(row);
    }
    const QItemSelection wanted = RowSelection::of(m_items, rows);
    // Usually true when the selection came from this view, and the round ends here.
    if (RowSelection::rows(wanted) == RowSelection::rows(selectionModel()->selection()))
        return;
    // Until the end of this function `selectionChanged` reports nothing to the model, and
    // `selectionCommand` answers `NoUpdate`, so making a file current doesn't alter the selection.
    const QScopedValueRollback selecting(m_isSelecting, true);
    selectionModel()->select(wanted, QItemSelectionModel::ClearAndSelect);
    if (rows.size() == 1)
        setCurrentIndex(m_items.index(rows.first()));
}

void GalleryView::layOut()
{
    // The grid comes first, because the range of the scroll bar follows from its height.
    m_grid = TileGrid(AppSettings::thumbnailSize.value(), viewport()->width(), m_items.rowCount());
    updateGeometries();
    viewport()->update();
}

void GalleryView::doItemsLayout()
{
    // Skips QListView's own version, which would lay out the items a second time in its own way.
    QAbstractItemView::doItemsLayout(); // the grid knows where all tiles are
}

void GalleryView::updateGeometries()
{
    const int height = viewport()->height();
    verticalScrollBar()->setSingleStep(32);
    verticalScrollBar()->setPageStep(height);
    // Content of 1000 pixels in a viewport of 400 scrolls from 0 to 600; content that fits gives
    // 0. The call below passes over QListView, which would set the range from its own layout.
    verticalScrollBar()->setRange(0, std::max(0, m_grid.height() - height));
    QAbstractItemView::updateGeometries();
}

void GalleryView::resizeEvent(QResizeEvent *event)
{
    // With other columns the files that were seen go on being seen.
    const int first = m_grid.between(verticalOffset(), verticalOffset() + 1).first;
    const int columns = m_grid.columns();
    QListView::resizeEvent(event);
    layOut();
    // With the same number of columns the offset can stay. Otherwise the tile that was first goes
    // back to the top, 8 pixels below the edge.
    if (m_grid.columns() != columns && verticalOffset() > 0 && first < m_grid.count())
        verticalScrollBar()->setValue(m_grid.tile(first).top() - revealMargin);
}

int GalleryView::verticalOffset() const { return verticalScrollBar()->value(); }

void GalleryView::scrollContentsBy(int dx, int dy)
{
    // At least 1 ms, as the next lines divide by it. The first scrolling has nothing to measure
    // from and counts as if it had taken 35 ms.
    const qint64 time = m_sinceScrolling.isValid() ? std::max<qint64>(1, m_sinceScrolling.elapsed()) : glance;
    m_sinceScrolling.start();
    // Asks whether more than a whole viewport passes within 35 ms. At a height of 600, a step of
    // 400 pixels after 10 ms amounts to 1400 and is a rush; after 35 ms it is 400 and isn't.
    if (std::abs(dy) * glance / time > viewport()->height())
        m_rushing.start();
    // Moves the pixels that are already painted, so just the uncovered strip needs painting.
    viewport()->scroll(dx, dy);
}

QRect GalleryView::visualRect(const QModelIndex &index) const
{
    return index.isValid() ? m_grid.tile(index.row()).translated(0, -verticalOffset()) : QRect();
}

QModelIndex GalleryView::indexAt(const QPoint &point) const
{
    // Where there is no tile the grid gives a negative row, which the model turns into an invalid
    // index.
    return m_items.index(m_grid.tileAt(point + QPoint(0, verticalOffset())));
}

void GalleryView::scrollTo(const QModelIndex &index, ScrollHint)
{
    if (!index.isValid())
        return;
    // Scrolls no further than needed, whatever hint Qt gives. If the widened tile ends at 908
    // while 200 to 800 is visible, the offset becomes 308; a tile that is wholly visible moves
    // nothing.
    const QRect tile = m_grid.tile(index.row()).adjusted(0, -revealMargin, 0, revealMargin);
    if (tile.top() < verticalOffset())
        verticalScrollBar()->setValue(tile.top());
    else if (tile.bottom() > verticalOffset() + viewport()->height())
        verticalScrollBar()->setValue(tile.bottom() - viewport()->height());
}

void GalleryView::paintEvent(QPaintEvent *event)
{
    QPainter painter(viewport());
    // From here on everything is painted at its place in the content, so the area to paint is
    // moved likewise.
    painter.translate(0, -verticalOffset());
    const QRect shown = event->rect().translated(0, verticalOffset());
    // `bottom()` is the last pixel inside, while the grid expects the end after it, hence the 1.
    const TileGrid::Tiles tiles = m_grid.between(shown.top(), shown.bottom() + 1);
    for (int row = tiles.first; row < tiles.end; ++row) {
        const QRect tile = m_grid.tile(row);
        // The grid was asked by height alone, so tiles to the left or right of a narrow area are
        // still among them.
        if (!tile.intersects(shown))
            continue;
        const bool isSelected = selectionModel()->isSelected(m_items.index(row));
        // Keys with Ctrl go on to a file without selecting it.
        const bool hasKeyboard = hasFocus() && (isSelected || row == currentIndex().row());
        m_painter.paint(painter, tile.topLeft(),
                        {m_items.file(row), m_gallery.searchTerms(), isSelected, tile.size(), m_grid.boxHeight(), hasKeyboard},
                        m_rushing.isActive());
    }
    // Painted last, so the band lies over the tiles.
    if (state() == DragSelectingState)
        ControlPainting::box(painter, m_band, 3, Palette::selectedRow(), Palette::accent());
}

// Selection

std::optional<int> GalleryView::focusedRow() const
{
    // The current file counts if it is selected. Keys with Ctrl can lead it away from the
    // selection, and then the first selected row stands in.
    if (currentIndex().isValid() && selectionModel()->isSelected(currentIndex()))
        return currentIndex().row();
    const QList<int> rows = RowSelection::rows(selectionModel()->selection());
    return rows.isEmpty() ? std::nullopt : std::optional(rows.first());
}

QString GalleryView::focusedFile() const
{
    const auto row = focusedRow();
    return row ? m_items.file(*row).file.path : QString();
}

void GalleryView::selectOnly(int row)
{
    // Selects as well, because without an event `selectionCommand` answers `ClearAndSelect`.
    setCurrentIndex(m_items.index(row));
}

QItemSelectionModel::SelectionFlags GalleryView::selectionCommand(const QModelIndex &index, const QEvent *event) const
{
    if (event)
        return QListView::selectionCommand(index, event);
    // The program itself, whatever keys are held.
    return m_isSelecting ? QItemSelectionModel::NoUpdate : QItemSelectionModel::ClearAndSelect;
}

void GalleryView::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QAbstractItemView::currentChanged(current, previous);
    AccessibleRows::announce(*this, current);
}

void GalleryView::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    QAbstractItemView::selectionChanged(selected, deselected);
    if (m_isSelecting)
        return;
    // The model answers with its own `selectionChanged`, for which `showSelection` finds the same
    // rows and stops.
    QStringList paths;
    for (const int row : RowSelection::rows(selectionModel()->selection()))
        paths.append(m_items.file(row).file.path);
    m_gallery.select(paths);
}

/// The mouse draws a band around files; keys and clicks mean all from the one at a corner to the one at the other.
void GalleryView::setSelection(const QRect &rect, QItemSelectionModel::SelectionFlags command)
{
    // Left as it is for keys and clicks, whose corners name two tiles; the band needs it
    // normalised, since it can be drawn in any direction.
    const QRect area = rect.translated(0, verticalOffset());
    QList<int> rows;
    if (state() == DragSelectingState) {
        const TileGrid::Tiles tiles = m_grid.between(area.normalized().top(), area.normalized().bottom() + 1);
        for (int row = tiles.first; row < tiles.end; ++row) {
            if (m_grid.tile(row).intersects(area.normalized()))
                rows.append(row);
        }
    } else if (const int from = m_grid.tileAt(area.topLeft()), to = m_grid.tileAt(area.bottomRight()); from >= 0 && to >= 0) {
        // The corners may come in either order: from tile 7 to tile 4 selects 4 to 7.
        for (int row = std::min(from, to); row <= std::max(from, to); ++row)
            rows.append(row);
    }
    // Without rows this can still have an effect: a command that clears empties the selection.
    selectionModel()->select(RowSelection::of(m_items, rows), command);
}

QRegion GalleryView::visualRegionForSelection(const QItemSelection &selection) const
{
    // Qt repaints this region when the selection changes; the whole viewport covers any tile
    // concerned.
    return selection.isEmpty() ? QRegion() : QRegion(viewport()->rect());
}

// Mouse

void GalleryView::mousePressEvent(QMouseEvent *event)
{
    // Another button leaves the selection alone; what a right click does to it is decided in
    // `contextMenuEvent`.
    if (event->button() != Qt::LeftButton)
        return;
    const QPoint point = event->position().toPoint();
    const QModelIndex index = indexAt(point);
    // Kept in content coordinates, so the corner stays with the files if the view scrolls during
    // the drag.
    m_bandStart = point + QPoint(0, verticalOffset());
    m_band = {};
    const auto focused = focusedRow();
    // Applies with Shift but without Ctrl. From file 3, a click on 6 selects 3 to 6; a further one
    // on 1 adds 1 to 3, and 4 to 6 stay. Returning here keeps QListView from moving the current
    // file.
    if ((event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier)) == Qt::ShiftModifier && index.isValid() && focused) {
        // What was selected besides stays selected, and the next one counts from the same file.
        const QItemSelection between(m_items.index(std::min(*focused, index.row())), m_items.index(std::max(*focused, index.row())));
        selectionModel()->select(between, QItemSelectionModel::Select);
        return;
    }
    if (!index.isValid() && !event->modifiers())
        clearSelection();
    // Runs after a click beside the tiles too, since dragging from there begins the band.
    QListView::mousePressEvent(event);
}

void GalleryView::mouseMoveEvent(QMouseEvent *event)
{
    // QListView comes first, because it decides whether this movement is a band or a drag of
    // files.
    QListView::mouseMoveEvent(event);
    if (state() != DragSelectingState)
        return;
    m_band = QRect(m_bandStart, event->position().toPoint() + QPoint(0, verticalOffset())).normalized();
    viewport()->update();
}

void GalleryView::mouseReleaseEvent(QMouseEvent *event)
{
    QListView::mouseReleaseEvent(event);
    // The band is no longer painted once QListView has left its selecting state, but it takes a
    // repaint to make it disappear.
    viewport()->update();
}

void GalleryView::mouseDoubleClickEvent(QMouseEvent *event)
{
    const QModelIndex index = indexAt(event->position().toPoint());
    // Qt sends this in place of the second press, so two quick clicks with a modifier count as two
    // single ones.
    if (event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier))
        return mousePressEvent(event);
    if (event->button() != Qt::LeftButton || !index.isValid())
        return;
    selectOnly(index.row());
    emit openRequested(focusedFile());
}

void GalleryView::startDrag(Qt::DropActions)
{
    // The drag carries the whole selection as the model knows it, and with nothing selected none
    // begins.
    const QStringList files = m_gallery.selection();
    if (!files.isEmpty())
        FileDrag::start(*this, files, files.size() == 1 ? currentIndex().data().toString() : QString::number(files.size()) + interfaceText(u" 件のファイル"));
}

void GalleryView::contextMenuEvent(QContextMenuEvent *event)
{
    const QModelIndex row = RowMenu::row(*this, *event);
    if (!fillMenu || !row.isValid())
        return;
    // Afterwards the clicked file is among the selected ones, as `fillMenu` needs it: a click
    // within the selection keeps it, one outside replaces it. Hence this comes before the menu is
    // filled.
    if (selectionModel()->isSelected(row))
        selectionModel()->setCurrentIndex(row, QItemSelectionModel::NoUpdate);
    else
        selectOnly(row.row());
    auto *menu = new QMenu(this);
    fillMenu(*menu, m_items.file(row.row()));
    RowMenu::open(menu, *this, *event, m_marked);
}

// Keys

void GalleryView::keyPressEvent(QKeyEvent *event)
{
    const QString focused = focusedFile();
    if (CommandTable::ofKey(*event, KeyScope::Menu) == Command::trashSelection) {
        // A held key deletes once. The gallery selects the next file after a removal, so repeats
        // would go on through the list. The key is used up even when nothing is selected.
        if (!focused.isEmpty() && !HeldKeys::isRepeat())
            emit deletionRequested();
        return;
    }
    // `moveCursor` can't scroll: Qt asks it also when the focus comes, and then nobody wants to be anywhere else.
    const auto passOn = [this, event, before = currentIndex()] {
        QListView::keyPressEvent(event);
        if (currentIndex() != before)
            scrollTo(currentIndex());
    };
    // The keypad flag is let through because on macOS the arrow keys carry it too.
    if (event->modifiers() & ~Qt::KeypadModifier)
        return passOn();
    // Starts from the focused row and does nothing if the grid has no step in that direction. The
    // signal comes after selecting, so an open preview follows to the new file.
    const auto step = [this](int by) {
        const auto row = TileGrid::step(focusedRow(), by, m_grid.count());
        if (!row)
            return;
        selectOnly(*row);
        scrollTo(m_items.index(*row));
        emit steppedTo(focusedFile());
    };
    switch (event->key()) {
    case Qt::Key_Left: return step(-1);
    case Qt::Key_Right: return step(1);
    case Qt::Key_Up: return step(-m_grid.columns());
    case Qt::Key_Down: return step(m_grid.columns());
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (!focused.isEmpty())
            emit openRequested(focused);
        return;
    case Qt::Key_Space:
        if (!focused.isEmpty())
            emit lookToggled(focused);
        return;
    default: passOn();
    }
}

/// For keys with Shift, and those that lead far.
QModelIndex GalleryView::moveCursor(CursorAction action, Qt::KeyboardModifiers)
{
    // This is -1 for an empty grid, which the page keys check for below.
    const int last = m_grid.count() - 1;
    const auto current = focusedRow();
    // The distance between two rows of tiles is taken from the first tile of the second row, even
    // if there are too few files to fill it. A viewport of 700 with rows 200 apart gives 3, so in
    // 4 columns a page is 12 files. A viewport lower than a row still moves by one.
    const int rowsOnPage = std::max(1, viewport()->height() / (m_grid.tile(m_grid.columns()).top() - m_grid.tile(0).top()));
    // At the edge the row stays as it is. With nothing selected and no step to make it is -1, an
    // invalid index.
    const auto stepped = [&](int by) { return TileGrid::step(current, by, m_grid.count()).value_or(current.value_or(-1)); };
    // Needs at least one file, as `std::clamp` is undefined when the upper bound lies below the
    // lower.
    const auto paged = [&](int by) { return std::clamp(current.value_or(0) + by * rowsOnPage * m_grid.columns(), 0, last); };
    int row = -1;
    switch (action) {
    case MoveLeft:
    case MovePrevious: row = stepped(-1); break;
    case MoveRight:
    case MoveNext: row = stepped(1); break;
    case MoveUp: row = stepped(-m_grid.columns()); break;
    case MoveDown: row = stepped(m_grid.columns()); break;
    // In an empty grid row 0 is out of range, and the model gives an invalid index for it.
    case MoveHome: row = 0; break;
    case MoveEnd: row = last; break;
    case MovePageUp: row = last < 0 ? -1 : paged(-1); break;
    case MovePageDown: row = last < 0 ? -1 : paged(1); break;
    }
    return m_items.index(row);
}

void GalleryView::focusInEvent(QFocusEvent *event)
{
    QListView::focusInEvent(event);
    // Qt makes the first file the current one without selecting it.
    if (!selectionModel()->hasSelection())
        selectionModel()->clearCurrentIndex();
    AccessibleRows::announceFocused(*this);
}

bool GalleryView::performCommand(Command command)
{
    // True means that the command belongs here, not that something happened: copying with nothing
    // selected, or in the trash, is taken and has no effect.
    if (command == Command::selectAll)
        selectAll();
    else if (command != Command::copy)
        return false;
    else if (commandState(command)->enabled)
        FileClipboard::copyFiles(m_gallery.selection());
    return true;
}

std::optional<CommandState> GalleryView::commandState(Command command) const
{
    if (command == Command::selectAll)
        return CommandState{m_grid.count() > 0};
    // Files in the trash can't be copied by command, just as their menu doesn't offer it.
    if (command == Command::copy)
        return CommandState{!focusedFile().isEmpty() && m_gallery.filter() != AttachmentFilter::Trash};
    return {};
}
