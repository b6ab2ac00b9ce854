/*
 * Connects the note's keys, mouse, undo and menus with the table cell that is open for writing.
 * Operations on a cell commit its text first and then check that it is still open, because a
 * commit can find the table gone. Changes to rows are made on a copy of the table, which the
 * writer puts into the note in place of the old one. The note reports back through
 * selectionChanged(), focusChanged() and laidOut(), which close, settle or move the open cell. A
 * table just typed as text is tidied and entered by finishTyped(), either from the queue or at the
 * next key.
 */
#include "ui/writing/table/TableEditor.h"

#include "base/Trim.h"
#include "ui/writing/LinkFollowing.h"
#include "ui/writing/table/CellCommands.h"
#include "ui/writing/table/CellLinks.h"
#include "ui/writing/table/CellSurface.h"
#include "ui/writing/table/TableHandles.h"
#include "ui/writing/table/TableMenu.h"
#include "ui/writing/table/TableText.h"
#include "ui/writing/table/TypedRows.h"

#include <QMenu>
#include <QPointer>
#include <QWheelEvent>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Whether text that is written in the line stands apart from what follows.
bool isFree(const EditorHost &host, const StructureLine &line)
{
    // The line has to be empty and so does the one after it; a line without a break is the note's
    // last and has none after it.
    return line.contentLength == 0 && (line.length == 0 || host.lineAt(line.end()).contentLength == 0);
}

/// The first cell that says something else now; the last row where some are gone from the end.
MarkdownTable::Cell firstChange(const QList<QStringList> &before, const QList<QStringList> &now)
{
    // With three equal rows and a fourth added, the mismatch is at index 3, the new row. With the
    // fourth removed it is also 3, and is cut back to 2.
    const auto [old, changed] = std::ranges::mismatch(before, now);
    if (old == before.end() || changed == now.end())
        return {std::min(changed - now.begin(), now.size() - 1), 0};
    // Cut back as well, for a row that has merely lost cells at its end.
    return {changed - now.begin(), std::min(std::ranges::mismatch(*old, *changed).in2 - changed->begin(), changed->size() - 1)};
}

} // namespace

TableEditor::TableEditor(EditorHost &host, std::function<void()> edited)
    : m_host(host)
    , m_edited(std::move(edited))
    , m_typed(host)
    , m_writer(host)
    , m_open(host, m_writer)
    , m_selection(host, *this)
{
    // Lets eventFilter() see the note's input method and wheel events first.
    host.surface().installEventFilter(this);
    // The surface is made once, for the first cell, so its tools and connections are set up here
    // and serve every later cell. Its handles exist by the time the signal comes.
    connect(&m_open, &OpenCell::surfaceMade, this, [this] {
        CellSurface &cell = *m_open.surface();
        auto links = std::make_unique<CellLinks>(m_host, cell);
        // The plain pointer stays good after the move below, as the surface then owns the tool.
        cell.showMenu = [this, &cell, links = links.get()](QPoint onScreen) {
            const auto menu = TableMenu::forCell(*this, &cell, m_host.hasOneTableMenu());
            links->addTo(*menu, cell.mapFromGlobal(onScreen));
            menu->exec(onScreen);
        };
        cell.addTool(std::make_unique<TypedRows>(*this, cell));
        cell.addTool(std::make_unique<CellCommands>(*this, cell));
        cell.addTool(std::move(links));
        m_selection.watch(cell);
        connect(m_open.handles(), &TableHandles::rowPressed, this, [this] { showMenu(Band::Row); });
        connect(m_open.handles(), &TableHandles::columnPressed, this, [this] { showMenu(Band::Column); });
        connect(m_open.handles(), &TableHandles::bothPressed, this, [this] { showMenu(Band::None); });
    });
}

std::unique_ptr<DrawnBlockSource> TableEditor::source() { return std::make_unique<TableSource>(m_host, *this); }

// The surface outlives a closed cell, so its existence alone doesn't tell whether somebody writes
// in it.
MarkdownSurface *TableEditor::cellText() const { return m_open.isOpen() ? m_open.surface() : nullptr; }

DrawnTable *TableEditor::tableAt(qsizetype offset) const
{
    const PlacedBlock *placed = m_host.blocks().at(offset);
    return placed ? dynamic_cast<DrawnTable *>(placed->block.get()) : nullptr;
}

// Into a cell

bool TableEditor::open(DrawnTable &table, Cell cell, Caret caret, bool takesInput)
{
    if (!m_open.open(table, cell))
        return false;
    CellSurface &surface = *m_open.surface();
    if (takesInput)
        surface.takeInput();
    const qsizetype length = surface.text().size();
    const auto line = surface.flow().lineFor(0);
    const Caret side = line && line->layout->isRightToLeft() ? Caret::Right : Caret::Left; // where it begins
    // Left and Right are sides on screen: Left is offset 0 in a line from left to right, and the
    // end of the text in one from right to left.
    surface.setSelectedRange(caret == Caret::All ? TextRange{0, length} : TextRange{caret == Caret::Start || caret == side ? 0 : length, 0});
    // After a click the cell is under the pointer already, and scrolling would move it away.
    if (caret != Caret::AtPointer)
        m_open.scrollTo(table, cell);
    return true;
}

bool TableEditor::select(TextRange found)
{
    DrawnTable *table = tableAt(found.location);
    // Text that can't be placed within a cell opens nothing. The surface doesn't take the input
    // here, so whoever searches keeps it.
    const auto place = table ? TableText::placeOf(m_host, m_host.blocks().at(found.location)->range, found) : std::nullopt;
    if (!place || !m_open.open(*table, place->cell))
        return false;
    m_open.surface()->setSelectedRange(place->text);
    return true;
}

void TableEditor::enterAt(qsizetype start, Cell cell)
{
    if (DrawnTable *table = tableAt(start))
        open(*table, cell, Caret::Start);
}

/// From the line above or below, into the nearest cell.
bool TableEditor::enterVertically(bool down)
{
    const TextCaret caret = note().caret();
    if (!note().selectedRange().isEmpty() || note().hasMarkedText())
        return false;
    TextFlow &flow = note().flow();
    const qreal x = flow.caretRect(caret).x();
    const auto target = down ? flow.below(caret, x) : flow.above(caret, x);
    DrawnTable *table = target ? tableAt(target->offset) : nullptr;
    // A caret at the table itself may find the same table as its neighbour; that isn't entering
    // from outside.
    if (!table || table == tableAt(caret.offset))
        return false;
    const auto frame = DrawnBlocks::frame(flow, *m_host.blocks().find(*table));
    // The caret's x is turned into the table's coordinates, scrolling included; the top edge picks
    // the first row and the bottom edge the last.
    return frame && open(*table, table->grid().cellAt({x - frame->left() + table->scrolled(), down ? 0 : frame->height()}), Caret::End);
}

// From cell to cell

MarkdownTable::Cell TableEditor::lastCell() const
{
    // The alignments give the number of columns.
    const MarkdownTable &table = m_open.table()->table();
    return {table.rows.size() - 1, table.aligns.size() - 1};
}

void TableEditor::goTo(Cell cell, Caret caret) { open(*m_open.table(), cell, caret); }

void TableEditor::goOn(bool below)
{
    m_open.commit();
    if (!m_open.isOpen())
        return;
    DrawnTable &table = *m_open.table();
    MarkdownTable longer = table.table();
    // Asking for the next cell may add a row to the copy. The note is written only if that
    // happened.
    const Cell next = below ? longer.cellBelow(m_open.cell()) : longer.cellAfter(m_open.cell());
    if (longer.rows.size() > table.table().rows.size())
        m_writer.write(m_open.tableRange(), table.table(), longer);
    // Going below puts the caret at the end, while going to the cell after selects all of it.
    open(table, next, below ? Caret::End : Caret::All);
}

void TableEditor::goBack(Caret caret)
{
    // With three columns, {2, 0} goes to {1, 2}. The first cell of the header stays where it is
    // and just gets the caret.
    Cell cell = m_open.cell();
    if (cell.column > 0)
        --cell.column;
    else if (cell.row > 0)
        cell = {cell.row - 1, lastCell().column};
    goTo(cell, caret);
}

// Out into the note

void TableEditor::goInto(TextRange selection)
{
    // The input goes first: once the note has it, focusChanged() closes the cell, and the
    // selection is then set in the note as that leaves it.
    note().takeInput();
    note().setSelectedRange(selection);
}

void TableEditor::leave(bool after)
{
    m_open.commit();
    // The range is taken after the commit, which may have changed the table's length.
    if (const TextRange range = m_open.tableRange(); m_open.isOpen())
        goInto({after ? range.end() : range.location, 0});
}

void TableEditor::leaveBelow(bool forNewText)
{
    m_open.commit();
    if (!m_open.isOpen())
        return;
    const qsizetype end = m_open.tableRange().end();
    const StructureLine last = m_host.lineAt(end);
    // A line break after the last row means there is a line below to go to. For new text that line
    // must also stand free, or what is typed would join the text there.
    if (last.length > last.contentLength && (!forNewText || isFree(m_host, m_host.lineAt(last.end())))) {
        goInto({last.end(), 0});
    } else {
        note().takeInput();
        // With the table ending at 40, the break goes in at 40 and the caret to 41.
        m_writer.replace({{end, 0}, u"\n"_s}, TextRange{end + 1, 0});
    }
    note().scrollRangeToVisible(note().selectedRange());
}

void TableEditor::goToNextRow()
{
    m_open.commit();
    if (!m_open.isOpen())
        return;
    const qsizetype row = m_open.cell().row;
    // In the last row goOn() comes first, so that there is a row to go to; goTo() then moves from
    // the same column to the first.
    if (row == lastCell().row)
        goOn(true);
    goTo({row + 1, 0}, Caret::End);
}

bool TableEditor::leaveEmptyRow()
{
    m_open.commit();
    // Zero also stands for a closed cell, so the header and a lost table are turned down by the
    // same test.
    const qsizetype row = m_open.isOpen() ? m_open.cell().row : 0;
    const auto isEmpty = [](const QString &cell) { return Trim::blanks(cell).isEmpty(); };
    if (row == 0 || row < lastCell().row || !std::ranges::all_of(m_open.table()->table().rows[row], isEmpty))
        return false;
    MarkdownTable shorter = m_open.table()->table();
    shorter.rows.removeLast();
    m_writer.write(m_open.tableRange(), m_open.table()->table(), shorter);
    // The open cell still has the removed row's index. The commit in leaveBelow() follows the
    // table and cuts it back, from row 3 to row 2 if three rows are left.
    leaveBelow(true);
    return true;
}

void TableEditor::selectTable()
{
    m_open.commit();
    if (m_open.isOpen())
        goInto(m_open.tableRange());
}

void TableEditor::turnPage(bool up) { note().scrollByPage(up); }

// Undo

bool TableEditor::canUndo(bool redoes) const
{
    if (!m_open.isOpen() || m_open.surface()->hasMarkedText())
        return false;
    const TextStore &store = note().store();
    // Text not yet committed can be undone too, even if the note's store has nothing to undo.
    return redoes ? store.canRedo() : store.canUndo() || m_open.isChanged();
}

// Typed text is committed first and so becomes the step that is taken back. If the commit wrote
// nothing but the cell still differs, loading it again is the whole undo. Redo commits nothing.
void TableEditor::undo(bool redoes)
{
    if (!canUndo(redoes))
        return;
    // Blanks at the ends of a cell are nothing that the note would know of.
    if (!redoes && !m_open.commit() && m_open.isChanged())
        return m_open.load();
    if (!m_open.isOpen())
        return;
    // A copy, to compare with once the store has changed the table.
    const MarkdownTable before = m_open.table()->table();
    const auto selection = redoes ? note().store().redo() : note().store().undo();
    if (!selection)
        return;
    note().didChangeText();
    if (m_open.isOpen() && m_open.table()->table() != before) {
        const QList<QStringList> &rows = m_open.table()->table().rows;
        // The first differing row is the one that returned: from h, a, c to h, a, b, c it is row
        // 2.
        if (rows.size() > before.rows.size()) // a row came back: people go on there
            goTo({std::ranges::mismatch(rows, before.rows).in1 - rows.begin(), m_open.cell().column}, Caret::End);
        const Cell cell = m_open.cell();
        // The open cell says the same and no row came or went, yet something changed: show the
        // changed cell instead of the open one.
        const bool isElsewhere = rows != before.rows && rows.size() == before.rows.size() && rows[cell.row].value(cell.column) == before.rows[cell.row].value(cell.column);
        return m_open.scrollTo(*m_open.table(), isElsewhere ? firstChange(before.rows, rows) : cell);
    }
    // It was about something else: that is where people look next.
    goInto(*selection);
    note().scrollRangeToVisible(*selection);
}

/// The note's caret only knows where a table begins, and that may be far from what changes in it.
void TableEditor::undoInNote(bool redoes)
{
    // The blocks' addresses serve as keys alone. A table that is another block after the undo
    // isn't found, and nothing is scrolled for it.
    QHash<const DrawnBlock *, QList<QStringList>> before;
    for (const PlacedBlock &placed : m_host.blocks().all()) {
        if (const auto *table = dynamic_cast<const DrawnTable *>(placed.block.get()))
            before.insert(table, table->table().rows);
    }
    redoes ? note().redo() : note().undo();
    DrawnTable *const table = note().selectedRange().isEmpty() ? tableAt(note().selectedRange().location) : nullptr;
    // No null key was ever inserted, so without a table at the caret the search fails and the null
    // pointer isn't used.
    const auto rows = before.constFind(table);
    if (rows != before.cend() && *rows != table->table().rows)
        m_open.scrollTo(*table, firstChange(*rows, table->table().rows));
}

// Rows and columns

CommandState TableEditor::state(TableOperation operation) const
{
    // Nothing can be done to rows and columns during a composition, whose text isn't in the note
    // yet.
    if (!m_open.isOpen() || m_open.surface()->hasMarkedText() || !TableOperations::isPossible(operation, m_open.table()->table(), m_open.cell()))
        return {.enabled = false};
    return {.checked = TableOperations::isSet(operation, m_open.table()->table(), m_open.cell())};
}

void TableEditor::perform(TableOperation operation)
{
    m_open.commit(); // a step of its own
    if (!state(operation).enabled)
        return;
    // Taken before giveUp(), after which tableRange() has no table to ask.
    const TextRange range = m_open.tableRange();
    // With the cell given up, the write isn't followed as a change around it. The shared pointer
    // keeps the table for opening the next cell, and m_open.cell() still tells the old place.
    const auto table = m_open.giveUp();
    MarkdownTable changed = table->table();
    const Cell next = TableOperations::apply(operation, changed, m_open.cell());
    m_writer.write(range, table->table(), changed);
    open(*table, next, Caret::End);
}

QRectF TableEditor::band(Band band) const
{
    const TableGrid &grid = m_open.table()->grid();
    // Any other band, as for the whole table, gives an empty rectangle and so marks nothing.
    return band == Band::Row ? grid.row(m_open.cell().row) : band == Band::Column ? grid.column(m_open.cell().column) : QRectF();
}

void TableEditor::mark(const DrawnTable::Marks &marks)
{
    m_open.table()->setMarks(marks);
    m_host.blocks().redraw(*m_open.table());
}

void TableEditor::markDeleted(Band deleted)
{
    // The target's mark stays while the part that would be deleted is shown.
    if (m_open.isOpen())
        mark({m_open.table()->marks().target, band(deleted)});
}

void TableEditor::showMenu(Band target)
{
    if (!m_open.isOpen())
        return;
    mark({band(target), {}});
    const TableHandles &handles = *m_open.handles();
    const QAbstractButton *handle = target == Band::Row ? handles.row() : target == Band::Column ? handles.column() : handles.both();
    const auto menu = target == Band::Row ? TableMenu::forRow(*this) : target == Band::Column ? TableMenu::forColumn(*this) : TableMenu::forTable(*this);
    // The menu runs its own event loop, during which the note's surface may be destroyed or the
    // cell closed. Both are checked before the marks are taken off.
    const QPointer<TextSurface> alive = &note();
    menu->exec(handle->mapToGlobal(QPoint(0, handle->height() + 4)));
    if (alive && m_open.isOpen())
        mark({});
}

void TableEditor::cellLeft()
{
    m_begun.reset();
    if (!m_open.isOpen())
        return;
    const Written written{m_open.cell(), m_open.surface()->selectedRange()};
    m_open.close();
    // Stored after closing, since selectionChanged() and focusChanged() reset m_left and would
    // drop it if they ran during the close.
    m_left = written;
}

void TableEditor::reopen()
{
    const auto left = std::exchange(m_left, std::nullopt);
    // The cell is looked for in the table at the note's caret. What was left is forgotten even if
    // there is none.
    DrawnTable *table = left && !m_open.isOpen() ? tableAt(note().selectedRange().location) : nullptr;
    if (table && m_open.open(*table, left->cell))
        m_open.surface()->setSelectedRange(left->selection);
}

void TableEditor::cellChanged()
{
    if (!m_open.isOpen())
        return;
    // The new text may need another height. A composition resizes the cell too, but isn't reported
    // as an edit.
    m_open.place();
    if (!m_open.surface()->hasMarkedText())
        m_edited();
}

// The note's keys

/// The next key doesn't wait for that: who types fast writes in the cell already.
bool TableEditor::finishTyped()
{
    // Emptied at once, so of the queued call and the next key just the first does the work.
    const auto start = std::exchange(m_finished, std::nullopt);
    if (!start || !m_writer.tidy(*start))
        return false;
    // The first cell below the header, which has been typed already.
    enterAt(*start, {1, 0});
    if (m_open.isOpen())
        m_begun = m_open.table()->weak_from_this();
    return m_open.isOpen();
}

bool TableEditor::typed(const QString &text)
{
    // A key that comes before the queued call finishes the table itself, and its text goes into
    // the cell.
    if (!finishTyped())
        return m_selection.typed(text);
    m_open.surface()->type(text);
    return true;
}

bool TableEditor::performCommand(Command command)
{
    if (finishTyped())
        return Commands::send(command, m_open.surface());
    if (m_selection.performCommand(command))
        return true;
    if (command == Command::undo || command == Command::redo) {
        undoInNote(command == Command::redo);
        return true;
    }
    if (command == Command::mdInsertTable) {
        // The new table is entered at its first header cell. The command counts as done even if
        // nothing was inserted.
        if (const auto start = m_writer.insertEmpty())
            enterAt(*start, {});
        return true;
    }
    static constexpr Command growing[] = {Command::moveRightAndModifySelection, Command::moveForwardAndModifySelection, Command::moveDownAndModifySelection,
                                        Command::moveWordRightAndModifySelection, Command::moveWordForwardAndModifySelection};
    // True from selectsBelow() lets the note carry out the command from the caret it may have
    // moved; false means there is nothing to select, and the command ends here.
    if (std::ranges::find(growing, command) != std::end(growing))
        return !selectsBelow();
    return (command == Command::moveDown || command == Command::moveUp) && enterVertically(command == Command::moveDown);
}

std::optional<CommandState> TableEditor::commandState(Command command) const
{
    return command == Command::mdInsertTable ? std::optional(CommandState{}) : std::nullopt;
}

/// Whoever selects from behind a table on means the lines below. False where there are none.
bool TableEditor::selectsBelow()
{
    const TextRange selection = note().selectedRange();
    // This concerns a plain caret exactly at the end of a table; elsewhere the command goes on
    // unchanged.
    if (!selection.isEmpty() || !tableAt(selection.location) || m_host.blocks().at(selection.location)->range.end() != selection.location)
        return true;
    if (selection.location == note().text().size())
        return false;
    // The end of the caret's line is where the line below begins, so the selection grows from
    // there and leaves the table out.
    note().setSelectedRange({m_host.lineAt(selection.location).end(), 0});
    return true;
}

void TableEditor::selectionChanged()
{
    m_selection.selectionChanged();
    // The caret has moved, so reopen() must not return to the cell that was left.
    m_left.reset();
    if (m_open.isOpen() && !m_open.surface()->hasInput() && !m_open.tableRange().contains(note().selectedRange()))
        m_open.close(); // a search went on
    // Also does what was put off while the mouse was selecting.
    m_open.settle();
    if (const auto table = m_typed.left()) {
        m_finished = table->location;
        // Queued, so the table isn't rewritten while the note is still reporting its selection.
        QMetaObject::invokeMethod(this, &TableEditor::finishTyped, Qt::QueuedConnection);
    }
}

void TableEditor::focusChanged()
{
    if (!note().hasInput())
        return;
    m_left.reset();
    m_open.close();
}

void TableEditor::laidOut()
{
    // The cell has to be found again before it is placed, as its old row or column may be gone.
    m_open.follow();
    m_open.place();
}

// The mouse

TableEditor::Spot TableEditor::spotAt(QPointF point) const
{
    const auto hit = m_host.blocks().hit(note().flow(), point - note().textOrigin());
    auto *table = hit ? dynamic_cast<DrawnTable *>(hit->placed.block.get()) : nullptr;
    // With the pointer at 120, the text's origin at 20, the table 10 further in and scrolled by
    // 50, x in the grid is 140.
    return table ? Spot{table, point - note().textOrigin() - hit->rect.topLeft() + QPointF(table->scrolled(), 0)} : Spot{};
}

std::optional<InlineSpan> TableEditor::linkFor(const Click &click) const
{
    const auto [table, point] = spotAt(click.point);
    return table && CellLinks::opensLinks(click, m_host) ? table->grid().linkAt(point) : std::nullopt;
}

std::function<void()> TableEditor::clickAction(const Click &click)
{
    const auto link = linkFor(click);
    // The link is copied into the action, which may run after the grid has changed.
    return link ? [this, link = *link] { LinkFollowing::follow(m_host, link); } : std::function<void()>();
}

QWidget *TableEditor::widgetFor(const Click &click)
{
    const auto [table, point] = spotAt(click.point);
    if (!table || click.modifiers.testFlag(Qt::ShiftModifier) || linkFor(click)) // a selection grows over the table
        return nullptr;
    // The surface is returned so that the click goes on in the cell, where the pointer sets the
    // caret.
    return open(*table, table->grid().cellAt(point), Caret::AtPointer) ? m_open.surface() : nullptr;
}

bool TableEditor::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::InputMethod)
        return m_selection.composed(static_cast<QInputMethodEvent &>(*event));
    if (event->type() != QEvent::Wheel)
        return QObject::eventFilter(watched, event);
    // A table that is wider than the text moves sideways.
    const auto *wheel = static_cast<QWheelEvent *>(event);
    // Without pixel values the angle is halved: an ordinary wheel step of 120 moves by 60.
    const QPoint turn = wheel->pixelDelta().isNull() ? wheel->angleDelta() / 2 : wheel->pixelDelta();
    const int sideways = wheel->modifiers().testFlag(Qt::ShiftModifier) && turn.x() == 0 ? turn.y() : turn.x();
    // Mostly vertical turns are left to the note. With Shift a vertical turn counts as sideways
    // and passes this test.
    DrawnTable *table = sideways != 0 && std::abs(sideways) >= std::abs(turn.y()) ? spotAt(wheel->position()).table : nullptr;
    // A table that can't move further lets the event through to the note.
    if (!table || !table->scrollTo(table->scrolled() - sideways))
        return false;
    m_host.blocks().redraw(*table);
    // The open cell's surface has to move along with the grid beneath it.
    m_open.place();
    return true;
}
