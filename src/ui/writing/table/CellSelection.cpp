/*
 * Lets a selection that begins in a table's cell go on over other cells and the text around, and
 * says what typing, deleting and styling do to it. Such a selection belongs to the note: leave
 * writes the open cell back and turns its places into the note's, and enter opens a cell again
 * once there is something to write. In between, m_isFromCell tells it from selections that the
 * note made by itself, and isThere guards what is typed, composed or commanded. Cells are changed
 * in a copy of the table that the editor's writer puts into the note.
 */
#include "ui/writing/table/CellSelection.h"

#include "core/markdown/InlineWrapping.h"
#include "core/markdown/TableCellText.h"
#include "ui/writing/EditingCommands.h"
#include "ui/writing/table/CellSurface.h"
#include "ui/writing/table/TableEditor.h"
#include "ui/writing/table/TableText.h"

#include <QMouseEvent>

using namespace Qt::StringLiterals;

namespace {

/// Where a key leads the end of a selection that moves.
struct Growth {
    // Towards the end of the text, or down for a vertical step.
    bool forward = false;
    bool vertical = false;
};

// Steps by word count like steps by letter, as leavesCell uses them only at the edge of a cell.
std::optional<Growth> growthOf(Command command)
{
    switch (command) {
    case Command::moveLeftAndModifySelection: case Command::moveBackwardAndModifySelection:
    case Command::moveWordLeftAndModifySelection: case Command::moveWordBackwardAndModifySelection:
        return Growth{false, false};
    case Command::moveRightAndModifySelection: case Command::moveForwardAndModifySelection:
    case Command::moveWordRightAndModifySelection: case Command::moveWordForwardAndModifySelection:
        return Growth{true, false};
    case Command::moveUpAndModifySelection:
        return Growth{false, true};
    case Command::moveDownAndModifySelection:
        return Growth{true, true};
    default:
        return {};
    }
}

DrawnTable *tableOf(const PlacedBlock *placed) { return placed ? dynamic_cast<DrawnTable *>(placed->block.get()) : nullptr; }

} // namespace

/// The table that a selection reaches into at one of its ends, without taking all of it.
std::optional<PlacedBlock> CellSelection::cutTable(TextRange selection, qsizetype end) const
{
    // With a table from 10 to 50, a selection from 20 to 60 cuts it at its start. One from 5 to 60
    // takes it whole, and neither of its ends gives a table.
    const PlacedBlock *placed = m_host.blocks().at(end);
    const bool isCut = tableOf(placed) && selection.intersects(placed->range) && !selection.contains(placed->range);
    return isCut ? std::optional(*placed) : std::nullopt;
}

bool CellSelection::isThere() const
{
    const TextRange selection = note().selectedRange();
    return m_isFromCell && (cutTable(selection, selection.location) || cutTable(selection, selection.end()));
}

void CellSelection::selectionChanged()
{
    // This can only take the flag away, since isThere needs it to be set: once neither end cuts a
    // table, a new selection has to start from a cell. While the mouse is still down the flag
    // stays, so a drag may pass over plain text and come back.
    if (!note().isStillSelecting())
        m_isFromCell = isThere();
}

// Out of the open cell

/// The note gets what was written there, and goes on with the selection. Nothing where the table is gone by then.
std::optional<CellSelection::Ends> CellSelection::leave(CellSurface &cell)
{
    // Goes first, as the places below are counted in the note's text after the cell has been
    // written to it.
    m_editor.commit();
    const TextRange table = m_editor.tableRange();
    const auto place = m_editor.cell();
    if (!place)
        return {};
    // Worked out before the note takes the input, because the cell's loss of it reaches the table
    // editor through CellCommands.
    const Ends ends{table, TableText::placeIn(m_host, table, *place, cell.anchor()), TableText::placeIn(m_host, table, *place, cell.caret().offset)};
    note().takeInput();
    return ends;
}

bool CellSelection::leavesCell(CellSurface &cell, Command command)
{
    const auto growth = growthOf(command);
    if (!growth || !m_host.cellsAreText())
        return false;
    // isOnEdgeLine takes true for the top line, hence the negation. Inside the cell the key is
    // left to the cell's own selection.
    const bool isAtEdge = growth->vertical ? cell.isOnEdgeLine(!growth->forward) : cell.caret().offset == (growth->forward ? cell.text().size() : 0);
    if (!isAtEdge)
        return false;
    if (const auto ends = leave(cell)) {
        const qsizetype next = ends->head + (growth->forward ? 1 : -1);
        // Set before the selection changes: selectionChanged keeps the flag only where it is set
        // already. One step from the caret may land between two cells, so nearestPlace finds the
        // place to go on from.
        m_isFromCell = true;
        note().select(ends->anchor, {growth->vertical ? beside(ends->head, growth->forward) : TableText::nearestPlace(m_host, ends->table, next, growth->forward)});
    }
    return true;
}

/// From a cell to the one below or above; behind the last one, to the text.
qsizetype CellSelection::beside(qsizetype place, bool down) const
{
    // The place must lie in a table, as the block there is used untested; both callers see to
    // that.
    const TextRange table = m_host.blocks().at(place)->range;
    const auto cell = TableText::placeOf(m_host, table, {place, 0});
    for (const TableText::Part &part : TableText::parts(m_host, table, table)) {
        // Down goes to the end of the next cell and up to the start of the one before, so that the
        // cell reached is selected whole.
        if (cell && part.cell.column == cell->cell.column && part.cell.row == cell->cell.row + (down ? 1 : -1))
            return down ? part.source.end() : part.source.location;
    }
    // No such row, so the selection goes out of the table: from one at 10 to 50, down to 51 and up
    // to 9, kept within the text.
    return down ? std::min(table.end() + 1, note().text().size()) : std::max<qsizetype>(table.location - 1, 0);
}

void CellSelection::watch(CellSurface &cell) { cell.installEventFilter(this); }

bool CellSelection::eventFilter(QObject *watched, QEvent *event)
{
    if (!m_host.cellsAreText() || (event->type() != QEvent::MouseMove && event->type() != QEvent::MouseButtonRelease))
        return false;
    // The cast is unchecked, so this filter may be installed on cells only, as watch does.
    auto &cell = *static_cast<CellSurface *>(watched);
    const QPointF inCell = static_cast<QMouseEvent *>(event)->position(), point = inCell + cell.pos();
    if (event->type() == QEvent::MouseButtonRelease) {
        // The exchange ends the drag, and a release without one changes nothing here.
        if (const auto anchor = std::exchange(m_anchor, std::nullopt)) {
            note().select(note().anchor(), note().caret()); // the same, now that it is done
            const PlacedBlock *table = m_host.blocks().at(*anchor);
            // Dragged back to where it began, nothing is selected, and the cell opens again there.
            if (table && note().selectedRange().isEmpty())
                enter(*table, cellAt(*table, *anchor, true));
        }
        // The cell has to see the release too, or it would go on selecting.
        return false;
    }
    // Inside its own bounds the cell selects by itself. Once the pointer has been outside, the
    // note keeps the selection until the release, even if the pointer comes back.
    if (!m_anchor && (!cell.isStillSelecting() || QRectF(cell.rect()).contains(inCell)))
        return false;
    if (!m_anchor) {
        const auto ends = leave(cell);
        if (!ends)
            return true;
        m_anchor = ends->anchor;
        m_isFromCell = true;
        cell.store().setText({}); // it keeps the mouse, and the table shows all
    }
    // The last argument says that the selection still goes on. The strip below reaches 24 above
    // and below the pointer, so that the note scrolls a little ahead of it.
    note().select(*m_anchor, note().caretAt(point), true);
    note().scrollRectToVisible({point.x(), point.y() - 24, 1, 48});
    return true;
}

/// The cell that a selection begins in, or ends: between two of them, that is the one inside.
std::optional<TableText::Place> CellSelection::cellAt(const PlacedBlock &table, qsizetype end, bool isStart) const
{
    return TableText::placeOf(m_host, table.range, {TableText::nearestPlace(m_host, table.range, end, isStart), 0});
}

// The selection is set after opening, because cellText is then the cell that was opened. False
// means that nothing was opened.
bool CellSelection::enter(const PlacedBlock &table, const std::optional<TableText::Place> &place, bool takesInput)
{
    if (!place || !m_editor.open(*tableOf(&table), place->cell, TableEditor::Caret::Start, takesInput))
        return false;
    m_editor.cellText()->setSelectedRange(place->text);
    return true;
}

// What happens to a selection

bool CellSelection::typed(const QString &text)
{
    if (!isThere())
        return false;
    TextSurface &target = cut();
    // Here the selection is gone but writing goes on in the note, so false lets the note type the
    // text itself.
    if (&target == &note())
        return false;
    target.type(text);
    return true;
}

/// What is composed in place of a selection shows in its first cell. The note stays the one that the input method talks to until
/// then: it would begin anew elsewhere.
bool CellSelection::composed(QInputMethodEvent &event)
{
    const MarkdownSurface *open = m_editor.cellText();
    const bool goesOn = open && !open->hasInput() && open->hasMarkedText();
    // The order counts: cut deletes the selection, so it must come last and run only for a new
    // composition that has some text.
    if (!goesOn && (event.preeditString().isEmpty() || !isThere() || &cut(false) == &note()))
        return false;
    MarkdownSurface &cell = *m_editor.cellText();
    QCoreApplication::sendEvent(&cell, &event);
    // Without marked text the composition is over, and now the input can move to the cell without
    // breaking it off.
    if (!cell.hasMarkedText())
        cell.takeInput();
    return true;
}

bool CellSelection::performCommand(Command command)
{
    if (!isThere())
        return false;
    const TextRange selection = note().selectedRange();
    const QString name = CommandTable::name(command);
    if (const auto growth = growthOf(command)) {
        // Only up and down need help here; steps to the side are left to the note.
        const bool isInTable = growth->vertical && cutTable(selection, note().caret().offset);
        if (isInTable)
            note().select(note().anchor(), {beside(note().caret().offset, growth->forward)});
        return isInTable;
    }
    // As in any text, an arrow gives up the selection and goes to its start or end, here into the
    // cell at that end. If that end is outside a table, the note does it.
    if (command == Command::moveLeft || command == Command::moveRight) {
        const bool isStart = command == Command::moveLeft;
        const qsizetype end = isStart ? selection.location : selection.end();
        const auto table = cutTable(selection, end);
        return table && enter(*table, cellAt(*table, end, isStart));
    } else if (command == Command::paste || command == Command::pasteAsPlainText) {
        // The same command goes on to the cell that is now open. If there is none, false makes the
        // note paste.
        TextSurface &target = cut();
        return &target != &note() && Commands::send(command, &target);
    } else if (name.startsWith(u"insert")) {
        // In a cell the key only clears the selection, so Return does not also go on to another
        // cell.
        return &cut() != &note();
    } else if (name.startsWith(u"delete") || command == Command::cut) {
        if (command == Command::cut)
            note().copy();
        cut();
    } else if (const QString marker = EditingCommands::inlineMarker(command); !marker.isEmpty()) {
        toggleStyle(marker);
    } else {
        return name.startsWith(u"md"); // those for lines have no place in a table
    }
    return true;
}

/// Deletes what is selected. Rows and columns stay, unless all cells of a table were selected. Answers where people go on writing.
TextSurface &CellSelection::cut(bool takesInput)
{
    TextRange selection = note().selectedRange();
    // With cells from 12 to 48 in a table from 10 to 50, a selection from 12 to 60 grows to 10 to
    // 60, and the table goes as a whole.
    for (const qsizetype end : {selection.location, selection.end()}) {
        const auto table = cutTable(selection, end);
        const QList<TableText::Part> cells = table ? TableText::parts(m_host, table->range, table->range) : QList<TableText::Part>();
        if (!cells.isEmpty() && selection.contains(cells.first().source.united(cells.last().source)))
            selection = selection.united(table->range);
    }
    const auto first = cutTable(selection, selection.location), last = cutTable(selection, selection.end());
    // Found before anything is deleted, while the places of the selection still hold.
    const auto target = first ? cellAt(*first, selection.location, true) : std::nullopt;
    // Two tables and the text between them may change, and one undo brings all of it back.
    note().store().beginUndoGroup();
    // From the end, so that the places before stay right.
    if (last && (!first || first->block != last->block))
        empty(*last, selection);
    if (!first || !last || first->block != last->block) {
        // Line ends keep the text apart from the tables.
        const qsizetype start = first ? std::min(first->range.end() + 1, selection.end()) : selection.location;
        // Between a table that ends at 50 and one that begins at 80, the text from 51 to 79 goes,
        // and the line ends at 50 and 79 stay. Tables too close for that give an empty range.
        const qsizetype end = last ? last->range.location - 1 : selection.end();
        note().setSelectedRange(TextRange::between(start, std::max(start, end)));
        note().deleteSelection();
    }
    if (first)
        empty(*first, selection);
    note().store().endUndoGroup();
    return first && enter(*first, target, takesInput) ? static_cast<TextSurface &>(*m_editor.cellText()) : note();
}

void CellSelection::empty(const PlacedBlock &placed, TextRange selection)
{
    const MarkdownTable &before = tableOf(&placed)->table();
    MarkdownTable table = before;
    for (const TableText::Part &part : TableText::parts(m_host, placed.range, selection)) {
        // The part's places are the note's; minus the start of the cell's source they are the
        // cell's. With a source at 30, 32 to 35 means 2 to 5.
        QString &cell = table.rows[part.cell.row][part.cell.column];
        cell = TableCellText::escape(TableCellText::without(cell, part.selected.shifted(-part.source.location)));
    }
    m_editor.writer().write(placed.range, before, table);
}

/// In all cells at once, as in lines of a text.
void CellSelection::toggleStyle(const QString &marker)
{
    const TextRange selection = note().selectedRange();
    const auto placed = cutTable(selection, selection.location);
    // A selection that reaches out of the table is left unstyled, though the command counts as
    // done.
    if (!placed || !placed->range.contains(selection))
        return;
    MarkdownTable table = tableOf(&*placed)->table();
    const QList<TableText::Part> parts = TableText::parts(m_host, placed->range, selection);
    QStringList cells;
    // The location -1 marks that no part has been added yet.
    TextRange selected{-1, 0};
    qsizetype start = 0;
    for (const TableText::Part &part : parts) {
        const TextRange inText = part.selected.shifted(start - part.source.location);
        selected = selected.location < 0 ? inText : selected.united(inText);
        cells.append(table.rows[part.cell.row][part.cell.column]);
        // One more for the line end that joins the cells: ab and cde become one text in which cde
        // starts at 3, and with both selected the range is 0 to 6.
        start += cells.last().size() + 1;
    }
    const QString text = cells.join(u'\n');
    const auto result = parts.isEmpty() ? std::nullopt : InlineWrapping::toggleStyle(marker, selected, text, false);
    const QStringList styled = result && result->edit ? result->edit->appliedTo(text).split(u'\n') : QStringList();
    // Each line goes back to the cell it came from, so a result with another number of lines
    // cannot be shared out and is dropped.
    if (styled.size() != parts.size())
        return;
    for (qsizetype i = 0; i < parts.size(); ++i)
        table.rows[parts[i].cell.row][parts[i].cell.column] = styled[i];
    if (!m_editor.writer().write(placed->range, tableOf(&*placed)->table(), table))
        return;
    const auto place = [&](qsizetype inText) {
        qsizetype i = 0;
        // With styled cells of 6 and 7 letters, place 9 is past the first, and 9 - 7 = 2 is the
        // place in the second.
        for (; inText > styled[i].size(); ++i)
            inText -= styled[i].size() + 1;
        // The table's range is looked up again, since writing the styles has changed its length.
        return TableText::placeIn(m_host, m_host.blocks().find(*placed->block)->range, parts[i].cell, 0) + inText;
    };
    note().select(place(result->selection.location), {place(result->selection.end())});
}
