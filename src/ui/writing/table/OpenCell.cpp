/*
 * Keeps one table cell open for writing in a surface laid over the grid, and carries its text to
 * and from the note. Opening a cell closes the one before, loads the source and places the
 * surface; committing writes a changed copy of the whole table. Since the note can change at any
 * time, follow() finds the cell again before a commit, and it may end with no table at all.
 * Callers therefore have to look at m_table again after commit(), load() or place(). A table that
 * was left keeps its column widths in m_left until settle() releases it.
 */
#include "ui/writing/table/OpenCell.h"

#include "base/InterfaceText.h"
#include "base/Trim.h"
#include "core/markdown/TableCellText.h"
#include "ui/text/AccessibleTextSurface.h"
#include "ui/writing/CaretCompletion.h"
#include "ui/writing/table/CellSurface.h"
#include "ui/writing/table/FollowedCell.h"
#include "ui/writing/table/TableHandles.h"
#include "ui/writing/table/TableText.h"

using namespace Qt::StringLiterals;

OpenCell::OpenCell(EditorHost &host, TableWriter &writer)
    : m_host(host)
    , m_writer(writer)
{
}

OpenCell::~OpenCell() = default;

TextRange OpenCell::tableRange() const
{
    // The range is looked up each time, as edits move it. A location of -1 stands for no open or
    // no placed table.
    const PlacedBlock *placed = m_table ? m_host.blocks().find(*m_table) : nullptr;
    return placed ? placed->range : TextRange{-1, 0};
}

// Opening and closing

void OpenCell::makeSurface()
{
    m_surface = new CellSurface(m_host);
    m_surface->setSurroundings(m_host.surroundings());
    m_surface->addTool(std::make_unique<CaretCompletion>(*m_surface));
    m_handles = std::make_unique<TableHandles>(note());
    emit surfaceMade();
}

bool OpenCell::open(DrawnTable &table, Cell cell)
{
    // Held here because close() writes to the note, which may drop the table from the blocks.
    const auto kept = table.shared_from_this();
    if (m_table == kept && m_cell == cell)
        return true;
    close(); // what it writes may leave another table here
    const PlacedBlock *placed = m_host.blocks().find(table);
    if (!placed || !table.grid().contains(cell))
        return false;
    if (!m_surface)
        makeSurface();
    // Undo and whoever asks for the caret find the table, not the place where the note was left. Nothing else stays selected.
    const TextRange range = placed->range;
    // An empty selection inside the table may stay where it is; anything else becomes a caret at
    // the table's start.
    if (!note().selectedRange().isEmpty() || !range.contains(note().selectedRange()))
        note().setSelectedRange({range.location, 0});
    m_table = kept;
    m_cell = cell;
    // goAlong() compares the next state of the table with these rows.
    m_rows = m_table->table().rows;
    m_surface->show(); // a hidden one would be measured with the width of the cell before
    m_surface->raise();
    AccessibleTextSurface::forget(*m_surface);
    load();
    if (!m_table) // folded away
        return false;
    AccessibleTextSurface::introduce(*m_surface, spokenName());
    return true;
}

QString OpenCell::spokenName() const
{
    // Counted from one with the header included: the cell {2, 0} is spoken as row 3, column 1.
    const QString place = interfaceText(u"表の%1行目、%2列目").arg(m_cell.row + 1).arg(m_cell.column + 1);
    const QString heading = m_cell.row == 0 ? QString() : TableCellText::display(m_table->table().rows.first().value(m_cell.column));
    return heading.isEmpty() ? place : heading + u"、"_s + place;
}

void OpenCell::load()
{
    m_source = m_table->table().rows[m_cell.row][m_cell.column];
    m_surface->forgetWaitingStyles();
    // The surface gets exactly m_known, so isChanged() is false right after loading.
    m_known = CellLook::written(m_source);
    m_surface->store().setText(m_known);
    m_surface->setSelectedRange({m_surface->text().size(), 0});
    // Starts without a height of its own; place() then measures the text and asks for what it
    // needs.
    m_table->grid().open(m_cell, 0);
    m_host.blocks().redraw(*m_table);
    place();
}

void OpenCell::close()
{
    if (!m_table)
        return;
    // A composition has to end first, since commit() reads the committed text.
    m_surface->unmarkText();
    commit();
    // The commit follows the table first and may have found it gone.
    if (!m_table)
        return;
    m_table->grid().close();
    m_host.blocks().redraw(*m_table);
    // Just one table at a time is remembered as left, so an earlier one gives up its widths now.
    if (m_left != m_table)
        release(m_left);
    m_left = std::exchange(m_table, nullptr);
    // Queued, so that a cell opened next in the same table makes m_left equal m_table, and the
    // columns don't shrink and grow again in between.
    QMetaObject::invokeMethod(this, &OpenCell::settle, Qt::QueuedConnection);
}

std::shared_ptr<DrawnTable> OpenCell::giveUp()
{
    // Needs an open table. Nothing is committed, and m_cell keeps its value for the caller to
    // read.
    m_table->grid().release();
    return std::exchange(m_table, nullptr);
}

void OpenCell::release(std::shared_ptr<DrawnTable> &table)
{
    // The member is emptied before the redraw, so whatever runs during it no longer finds the
    // table there.
    if (const auto left = std::exchange(table, nullptr)) {
        left->grid().release();
        m_host.blocks().redraw(*left);
    }
}

void OpenCell::settle()
{
    // A later call does the work: selectionChanged() in TableEditor settles again.
    if (note().isStillSelecting()) // the mouse would lose its place
        return;
    if (m_left != m_table)
        release(m_left);
    if (!m_table && m_surface) {
        m_surface->hide();
        m_handles->hide();
    }
}

// The note's text

bool OpenCell::isChanged() const { return m_surface->text() != m_known; }

bool OpenCell::commit()
{
    // The table and the cell must be up to date before the row and column are used as indices.
    follow();
    // Blanks at the ends are no news: "a " over a source of "a" writes nothing, though isChanged()
    // is true.
    if (!m_table || Trim::blanks(m_surface->store().committedText()) == CellLook::written(m_source))
        return false;
    MarkdownTable table = m_table->table();
    QString &source = table.rows[m_cell.row][m_cell.column];
    source = m_surface->source();
    // Both are set ahead of the write. Should follow() run during it, it finds the new text equal
    // to m_source and leaves the surface and its caret alone. A failed write puts the old values
    // back, and the text still counts as changed.
    const QString sourceBefore = std::exchange(m_source, Trim::blanks(source).toString());
    const QString knownBefore = std::exchange(m_known, m_surface->store().committedText());
    const bool isDone = m_writer.write(tableRange(), m_table->table(), table);
    if (!isDone) {
        m_source = sourceBefore;
        m_known = knownBefore;
    }
    return isDone;
}

/// What is typed next belongs to the same row and column, wherever they are now.
void OpenCell::goAlong()
{
    const QList<QStringList> &rows = m_table->table().rows;
    // Exchanged at each call, so every comparison covers just what happened since the last one.
    const QList<QStringList> before = std::exchange(m_rows, rows);
    const Cell cell = followedCell(m_cell, before, rows);
    if (std::exchange(m_cell, cell) != cell)
        m_host.blocks().redraw(*m_table);
}

void OpenCell::follow()
{
    if (!m_table)
        return;
    // The table is gone from the note, so there is nowhere to write. The input goes back to the
    // note before settle() hides the surface.
    if (!m_host.blocks().find(*m_table)) {
        release(m_table);
        if (m_surface->hasInput())
            note().takeInput();
        return settle();
    }
    goAlong();
    const MarkdownTable &table = m_table->table();
    // followedCell() can return an old index that no longer exists: row 4 of a table that now has
    // three rows becomes row 2.
    const Cell cell{std::min(m_cell.row, table.rows.size() - 1), std::min(m_cell.column, table.aligns.size() - 1)};
    // Compared as written in the cell, so a source that differs without showing it doesn't disturb
    // the typing. Otherwise load() replaces the surface's text.
    if (std::exchange(m_cell, cell) != cell || CellLook::written(table.rows[cell.row][cell.column]) != CellLook::written(m_source)) {
        m_surface->unmarkText();
        load();
    }
}

// Places

void OpenCell::place()
{
    if (m_table)
        m_surface->setLook(m_table->grid().look(m_cell));
    // A new height changes the grid and with it the cell's place, so this repeats until the grid
    // reports no change. The redraw may also lose the table, hence the second condition.
    for (bool moves = true; moves && m_table;) {
        const PlacedBlock *placed = m_host.blocks().find(*m_table);
        const auto frame = placed ? DrawnBlocks::frame(note().flow(), *placed) : std::nullopt;
        if (!frame) { // folded away
            m_surface->hasInput() ? note().takeInput() : close();
            return;
        }
        const QRect seen = frame->translated(note().textOrigin()).toAlignedRect();
        const QRectF cell = m_table->grid().rect(m_cell).translated(frame->topLeft() + note().textOrigin() - QPointF(m_table->scrolled(), 0));
        const QRect place(qRound(cell.left()), qRound(cell.top()), qRound(cell.width()), qRound(cell.height()));
        // The width has to be set before neededHeight() is asked, as lines break by it.
        m_surface->setGeometry(place);
        // A table scrolled sideways can have the cell partly outside its frame. With a frame from
        // 0 to 400 and a cell from 350 to 450, the mask leaves the first 50 pixels visible.
        if (seen.contains(place))
            m_surface->clearMask();
        else
            m_surface->setMask(seen.translated(-place.topLeft()));
        m_handles->place(cell.intersected(seen), seen, m_host.hasOneTableMenu());
        moves = m_table->grid().open(m_cell, m_surface->neededHeight());
        if (moves)
            m_host.blocks().redraw(*m_table);
    }
    // The hits are places in the note's text and would be off in a text that has changed since.
    if (m_table && !isChanged())
        showHits();
}

/// What a search has found in the note, for as long as the cell says the same.
void OpenCell::showHits()
{
    const TableGrid::Highlights hits = TableText::highlights(m_host, tableRange());
    m_surface->flow().setHighlights(hits ? hits(m_cell) : QList<TextHighlight>());
}

void OpenCell::scrollTo(DrawnTable &table, Cell cell)
{
    const PlacedBlock *placed = m_host.blocks().find(table);
    const auto frame = placed ? DrawnBlocks::frame(note().flow(), *placed) : std::nullopt;
    if (!frame)
        return;
    const QRectF inTable = table.grid().rect(cell);
    // Scrolls no further than needed: with a frame 400 wide, nothing scrolled and a cell from 350
    // to 450, the result is 50. For a cell wider than the frame the left edge wins.
    if (table.scrollTo(std::min(inTable.left(), std::max(table.scrolled(), inTable.right() - frame->width())))) {
        m_host.blocks().redraw(table);
        place();
    }
    const QRectF all = inTable.translated(frame->topLeft() + note().textOrigin() - QPointF(table.scrolled(), 0)).adjusted(0, -24, 0, 24); // with its handles
    const bool isOpen = m_table.get() == &table && m_cell == cell;
    // An open cell taller than the view can't be shown whole, so the line with its caret is shown
    // instead.
    const bool fits = !isOpen || all.height() <= note().visiblePart().height();
    note().scrollRectToVisible(fits ? all : m_surface->caretRect().translated(m_surface->pos()).adjusted(0, -24, 0, 24));
}
