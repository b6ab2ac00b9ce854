/*
 * Lets people write into the cells of a table that is drawn in the note. One input widget, made
 * when first needed, is laid over the open cell; what is typed stays there until commit() puts it
 * into a copy of the table and write() replaces the table's Markdown. The note has the last word:
 * after changes and layouts, follow() and place() fit the open cell to it. m_block is set while a
 * cell is open, and calls that write or close can clear it, so look at it again after those.
 */
#include "ui/editor/table/TableEditor.h"

#include "base/Trim.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/TableCellText.h"
#include "ui/editor/table/CellCommands.h"
#include "ui/editor/table/CellSurface.h"
#include "ui/editor/table/TableHandles.h"
#include "ui/editor/table/TableMenu.h"
#include "ui/editor/table/TableText.h"

#include <QMenu>

using namespace Qt::StringLiterals;

TableEditor::TableEditor(EditorHost &host, std::function<void()> edited)
    : m_host(host)
    , m_edited(std::move(edited))
    , m_typed(host)
{
}

TableEditor::~TableEditor() = default;

std::unique_ptr<DrawnBlockSource> TableEditor::source() { return std::make_unique<TableSource>(m_host.editorStyle(), *this); }

// Opening and closing a cell

bool TableEditor::open(DrawnTable &block, Cell cell, Caret caret)
{
    if (!show(block, cell))
        return false;
    m_surface->takeInput();
    const qsizetype length = m_surface->text().size();
    m_surface->setSelectedRange(caret == Caret::All ? TextRange{0, length} : TextRange{caret == Caret::Start ? 0 : length, 0});
    scrollToCell();
    return true;
}

// Turns a range of the note into a cell and a range within it. Unlike open(), it leaves the input
// where it is, so a search can show its hit in a cell and go on.
bool TableEditor::select(TextRange found)
{
    const PlacedBlock *placed = m_host.blocks().at(found.location);
    auto *table = placed ? dynamic_cast<DrawnTable *>(placed->block.get()) : nullptr;
    const auto place = table ? placeOf(*table, found.shifted(-placed->range.location)) : std::nullopt;
    if (!place || !show(*table, place->cell))
        return false;
    m_surface->setSelectedRange(place->text);
    return true;
}

/// Whether the cell is open then.
bool TableEditor::show(DrawnTable &block, Cell cell)
{
    // Closing can write, and the block may drop out of the note with that; this pointer keeps it
    // alive through the rest of the method. An open cell asked for again returns before anything
    // is loaded, so what was typed stays.
    const auto kept = block.shared_from_this();
    if (m_block == kept && m_cell == cell)
        return true;
    close(); // what it writes may leave another table here
    if (!m_host.blocks().find(block) || !block.grid().contains(cell))
        return false;
    if (!m_surface) {
        m_surface = new CellSurface(m_host.editorStyle(), &note());
        m_surface->addTool(std::make_unique<CellCommands>(*this, *m_surface));
        m_surface->showMenu = [this](QPoint onScreen) { TableMenu::forCell(*this, m_surface)->exec(onScreen); };
        m_handles = std::make_unique<TableHandles>(note());
        connect(m_handles.get(), &TableHandles::rowPressed, this, [this] { showMenu(Band::Row); });
        connect(m_handles.get(), &TableHandles::columnPressed, this, [this] { showMenu(Band::Column); });
    }
    // Undo and whoever asks for the caret find the table, not the place where the note was left.
    const TextRange range = m_host.blocks().find(block)->range;
    if (!range.contains(note().selectedRange()))
        note().setSelectedRange({range.location, 0});
    m_block = kept;
    m_cell = cell;
    load();
    if (!m_block) // folded away
        return false;
    m_surface->show();
    m_surface->raise();
    return true;
}

/// Shows the open cell as the note has it.
void TableEditor::load()
{
    // m_source is the cell's Markdown as last read from the note. commit() compares what was typed
    // with it, and follow() notices by it that the note has changed the cell.
    m_source = m_block->table().rows[m_cell.row][m_cell.column];
    m_surface->load(CellLook::written(m_source), m_block->grid().look(m_cell));
    m_surface->setSelectedRange({m_surface->text().size(), 0});
    m_block->grid().open(m_cell, 0);
    m_host.blocks().redraw(*m_block);
    place();
}

/// The grid shows its text again. The input stays where it is.
void TableEditor::close()
{
    if (!m_block)
        return;
    // Composition ends first, so that commit() reads the whole text. commit() also follows the
    // note and may find the table gone; then nothing is left to close.
    m_surface->unmarkText();
    commit();
    if (!m_block)
        return;
    m_block->grid().close();
    m_host.blocks().redraw(*m_block);
    // The block moves on to m_settling and the rest waits for the event loop, so going from cell
    // to cell doesn't refit the columns in between: settle() returns while another cell is open.
    m_settling = std::exchange(m_block, nullptr);
    QMetaObject::invokeMethod(this, &TableEditor::settle, Qt::QueuedConnection);
}

/// Once nobody writes in a table any longer, its columns fit what is in them. The mouse that went elsewhere isn't to lose its
/// place, though.
void TableEditor::settle()
{
    // Gives up while the mouse still selects; selectionChanged() comes back here as long as
    // m_settling is set.
    if (m_block || note().isStillSelecting())
        return;
    if (m_surface)
        m_surface->hide();
    if (m_handles)
        m_handles->hide();
    if (const auto block = std::exchange(m_settling, nullptr)) {
        block->grid().release();
        m_host.blocks().redraw(*block);
    }
}

MarkdownSurface *TableEditor::cellText() const { return m_block ? m_surface.data() : nullptr; }

// Following the note

/// The table may have changed around the open cell, or be gone.
void TableEditor::follow()
{
    // While replace() writes, the input and the note may disagree for a moment; following then
    // could load the cell over what is being written.
    if (!m_block || m_isWriting)
        return;
    if (!m_host.blocks().find(*m_block)) {
        m_settling = std::exchange(m_block, nullptr);
        if (m_surface->hasInput())
            note().takeInput();
        return settle();
    }
    // A cell beyond the edge moves to the nearest one left: {3, 1} becomes {1, 1} when two rows
    // remain. What is being typed is given up only if the cell moved or its Markdown changed; an
    // edit elsewhere in the table leaves it.
    const Cell last = lastCell(), cell{std::min(m_cell.row, last.row), std::min(m_cell.column, last.column)};
    if (std::exchange(m_cell, cell) != cell || m_block->table().rows[cell.row][cell.column] != m_source) {
        m_surface->unmarkText();
        load();
    }
}

/// The open cell lies where the grid has it, and the grid gives it the height that it needs.
void TableEditor::place()
{
    // The height of the input can move the rows, and with them the cell, so this goes round until
    // open() reports no more movement.
    for (bool moves = true; moves && m_block;) {
        const PlacedBlock *placed = m_host.blocks().find(*m_block);
        const auto frame = placed ? DrawnBlocks::frame(note().flow(), *placed) : std::nullopt;
        if (!frame) { // folded away
            m_surface->hasInput() ? note().takeInput() : close();
            return;
        }
        const QPointF corner = frame->topLeft() + note().textOrigin() - QPointF(m_block->scrolled(), 0);
        const QRectF cell = m_block->grid().rect(m_cell).translated(corner);
        const QRect place(qRound(cell.left()), qRound(cell.top()), qRound(cell.width()), qRound(cell.height()));
        m_surface->setGeometry(place);
        const QRect seen = frame->translated(note().textOrigin()).toAlignedRect();
        // What sticks out of the table's frame is masked off, in the input's own coordinates. With
        // a frame from 0 to 300 and a cell at 250, the mask begins at -250 and leaves the cell's
        // first 50 pixels.
        if (seen.contains(place))
            m_surface->clearMask();
        else
            m_surface->setMask(seen.translated(-place.topLeft()));
        m_handles->place(cell.intersected(seen), seen.topLeft());
        moves = m_block->grid().open(m_cell, m_surface->neededHeight());
        if (moves)
            m_host.blocks().redraw(*m_block);
    }
}

void TableEditor::scrollToCell()
{
    const PlacedBlock *placed = m_host.blocks().find(*m_block);
    const auto frame = placed ? DrawnBlocks::frame(note().flow(), *placed) : std::nullopt;
    if (!frame)
        return;
    const QRectF cell = m_block->grid().rect(m_cell);
    // Scrolls no further than needed. In a frame 300 wide, not yet scrolled, a cell from 250 to
    // 400 gives max(0, 100) = 100, which brings its right edge in. One from 250 to 600 gives
    // min(250, 300) = 250: too wide to fit, it shows its beginning.
    const qreal left = std::min(cell.left(), std::max(m_block->scrolled(), cell.right() - frame->width()));
    if (m_block->scrollTo(left)) {
        m_host.blocks().redraw(*m_block);
        place();
    }
    note().scrollRectToVisible(QRectF(m_surface->geometry()).adjusted(0, -24, 0, 24));
}

void TableEditor::textChanged() { follow(); }

void TableEditor::selectionChanged()
{
    if (m_block && !m_surface->hasInput() && !range(*m_block).contains(note().selectedRange()))
        close(); // a search went on
    if (m_settling)
        settle();
    // Waits until the selection change is over, because finishTyped() changes the text and the
    // selection itself. Just the start is kept, and it is checked again there.
    if (const auto table = m_typed.left())
        QMetaObject::invokeMethod(this, [this, start = table->location] { finishTyped(start); }, Qt::QueuedConnection);
}

void TableEditor::focusChanged()
{
    if (m_block && note().hasInput())
        close();
}

void TableEditor::laidOut()
{
    follow();
    if (m_block)
        place();
}

void TableEditor::cellChanged()
{
    if (!m_block)
        return;
    place();
    if (!m_surface->hasMarkedText())
        m_edited();
}

// Writing into the note

bool TableEditor::commit()
{
    // Brings m_source up to date before comparing. Blanks at the ends don't count as a change, so
    // a cell with just a space added isn't written. The answer is whether the note was changed.
    follow();
    if (!m_block || Trim::blanks(m_surface->store().committedText()) == CellLook::written(m_source))
        return false;
    MarkdownTable table = m_block->table();
    table.rows[m_cell.row][m_cell.column] = m_surface->source();
    const bool isDone = write(*m_block, table);
    // Read back as the note has it now, or follow() would take the cell's own write for a change
    // from outside.
    m_source = m_block->table().rows[m_cell.row][m_cell.column];
    return isDone;
}

/// A table that says the same as before keeps every byte.
bool TableEditor::write(const DrawnTable &block, const MarkdownTable &table)
{
    const PlacedBlock *placed = m_host.blocks().find(block);
    QString text = table.markdown();
    const auto read = MarkdownTable::parse(text);
    if (!placed || !read || *read == block.table())
        return false;
    // It stands apart from the text around it.
    const TextRange range = placed->range;
    const DocumentStructure &structure = m_host.structure();
    // A neighbouring line with text in it gets an empty line in between: the replacement then
    // begins or ends with a newline of its own, beside the one that is there.
    const qsizetype first = structure.lineIndex(range.location), last = structure.lineIndex(range.end());
    if (first > 0 && structure.lines[first - 1].contentLength > 0)
        text.prepend(u'\n');
    if (last + 1 < structure.lines.size() && structure.lines[last + 1].contentLength > 0)
        text += u'\n';
    return replace({range, text});
}

bool TableEditor::replace(const TextReplacement &replacement, std::optional<TextRange> selection)
{
    // Cut down to what differs, so a changed cell doesn't replace the whole table. The breaks on
    // both sides make it an undo step of its own, and m_isWriting lets it past allowsChange() and
    // keeps follow() out.
    const TextReplacement edit = replacement.withoutCommonEnds(note().text());
    m_isWriting = true;
    note().breakUndoCoalescing();
    const bool isDone = note().changeText(edit.range, edit.text, selection);
    note().breakUndoCoalescing();
    m_isWriting = false;
    return isDone;
}

// Whether an edit leaves the table's rows and cells as they are. It has to stay within one table
// row and bring no line break, and the row must have as many cells afterwards: a bar typed into "|
// a | b |" makes three of two and is refused.
bool TableEditor::keepsShape(const DrawnTable &block, TextRange range, const QString &text) const
{
    const PlacedBlock *placed = m_host.blocks().find(block);
    if (!placed || range.location < 0 || range.end() > block.length())
        return false;
    const StructureLine &line = m_host.lineAt(placed->range.location + range.location);
    const TextRange inLine = range.shifted(placed->range.location - line.start);
    const bool isOnOneLine = inLine.end() <= line.contentLength && std::ranges::none_of(text, [](QChar unit) { return Trim::isNewline(unit.unicode()); });
    if (!isOnOneLine || line.kind.type != StructureLineKind::TableRow)
        return false;
    const QString before = note().store().view(line.contentRange()).toString();
    return MarkdownTable::cells(TextReplacement{inLine, text}.appliedTo(before)).size() == MarkdownTable::cells(before).size();
}

// Parts of the text

TextRange TableEditor::range(const DrawnTable &block) const
{
    const PlacedBlock *placed = m_host.blocks().find(block);
    return placed ? placed->range : TextRange{-1, 0};
}

std::optional<TableEditor::Place> TableEditor::placeOf(const DrawnTable &block, TextRange part) const
{
    const TextRange table = range(block), found = part.shifted(table.location);
    const auto place = TableText::cellWith(m_host, table, found);
    return place && block.grid().contains(place->cell) ? std::optional(Place{place->cell, TableText::inCell(m_host, place->source, found)}) : std::nullopt;
}

TableGrid::Highlights TableEditor::highlights(const DrawnTable &block) const
{
    const TextRange table = range(block);
    QList<TextHighlight> all = note().flow().highlights();
    all.removeIf([table](const TextHighlight &highlight) { return !highlight.range.intersects(table); });
    if (all.isEmpty())
        return {};
    return [this, table, all](Cell cell) {
        const TextRange source = TableText::row(m_host, table, cell.row).value(cell.column);
        QList<TextHighlight> marks;
        for (const TextHighlight &highlight : all) {
            if (highlight.range.intersects(source))
                marks.append({TableText::inCell(m_host, source, highlight.range), highlight.background, highlight.text});
        }
        return marks;
    };
}

// Undo

bool TableEditor::canUndo(bool redoes) const
{
    if (!m_block || m_surface->hasMarkedText())
        return false;
    const TextStore &store = note().store();
    // Text that was typed but not committed counts as something to undo, though the store doesn't
    // know of it yet.
    return redoes ? store.canRedo() : store.canUndo() || m_surface->text() != CellLook::written(m_source);
}

// Before an undo the typed text is committed, so that it is the step which is taken back.
void TableEditor::undo(bool redoes)
{
    if (!canUndo(redoes))
        return;
    // Blanks at its ends are nothing that the note would know of.
    if (!redoes && !commit() && m_surface->text() != CellLook::written(m_source))
        return load();
    const MarkdownTable before = m_block->table();
    const auto selection = redoes ? note().store().redo() : note().store().undo();
    if (!selection)
        return;
    note().didChangeText();
    if (m_block && m_block->table() != before)
        return scrollToCell();
    // It was about something else: that is where people look next.
    note().takeInput();
    note().setSelectedRange(*selection);
    note().scrollRangeToVisible(*selection);
}

// Going from cell to cell, and out

MarkdownTable::Cell TableEditor::lastCell() const { return {m_block->table().rows.size() - 1, m_block->table().aligns.size() - 1}; }

void TableEditor::goTo(Cell cell, Caret caret)
{
    const auto block = m_block;
    open(*block, cell, caret);
}

void TableEditor::goOn(bool below)
{
    const auto block = m_block;
    commit();
    if (!m_block)
        return;
    MarkdownTable table = block->table();
    const qsizetype rows = table.rows.size();
    // cellBelow() and cellAfter() work on the copy and may add a row to it. That has to be written
    // before open(), since show() refuses a cell that the grid doesn't have.
    const Cell next = below ? table.cellBelow(m_cell) : table.cellAfter(m_cell);
    if (table.rows.size() > rows)
        write(*block, table);
    open(*block, next, below ? Caret::End : Caret::All);
}

void TableEditor::goBack(Caret caret)
{
    // From the first column it goes to the last of the row above: {2, 0} leads to {1, 2} with
    // three columns. At {0, 0} the cell stays, and just the caret moves.
    Cell cell = m_cell;
    if (cell.column > 0)
        --cell.column;
    else if (cell.row > 0)
        cell = {cell.row - 1, m_block->table().aligns.size() - 1};
    goTo(cell, caret);
}

/// The place of the table, with what was written in it.
std::optional<TextRange> TableEditor::writtenRange()
{
    // Written before the input moves: the close that follows then has nothing to change, and the
    // range still holds.
    commit();
    const PlacedBlock *placed = m_block ? m_host.blocks().find(*m_block) : nullptr;
    return placed ? std::optional(placed->range) : std::nullopt;
}

void TableEditor::leave(bool after)
{
    if (const auto range = writtenRange()) {
        note().takeInput();
        note().setSelectedRange({after ? range->end() : range->location, 0});
    }
}

void TableEditor::leaveBelow()
{
    const auto range = writtenRange();
    if (!range)
        return;
    note().takeInput();
    const StructureLine &last = m_host.lineAt(range->end());
    // A line that has its newline leads on to the next. A table that ends the text at 40 gets a
    // newline there, and the caret goes to 41.
    if (last.length > last.contentLength)
        note().setSelectedRange({last.end(), 0});
    else
        replace({{range->end(), 0}, u"\n"_s}, TextRange{range->end() + 1, 0});
    note().scrollRangeToVisible(note().selectedRange());
}

void TableEditor::selectTable()
{
    if (const auto range = writtenRange()) {
        note().takeInput();
        note().setSelectedRange(*range);
    }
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
    const PlacedBlock *placed = target ? m_host.blocks().at(target->offset) : nullptr;
    auto *table = placed ? dynamic_cast<DrawnTable *>(placed->block.get()) : nullptr;
    // A table that the caret already stands at isn't entered from here, nor is one without a
    // frame. Where nothing is opened, false leaves the key to the note.
    const auto frame = table && placed != m_host.blocks().at(caret.offset) ? DrawnBlocks::frame(flow, *placed) : std::nullopt;
    return frame && open(*table, table->grid().cellAt({x - frame->left() + table->scrolled(), down ? 0 : frame->height()}), Caret::End);
}

// Rows and columns

CommandState TableEditor::state(TableOperation operation) const
{
    if (!m_block || m_surface->hasMarkedText() || !TableOperations::isPossible(operation, m_block->table(), m_cell))
        return {.enabled = false};
    return {.checked = TableOperations::isSet(operation, m_block->table(), m_cell)};
}

void TableEditor::perform(TableOperation operation)
{
    if (!state(operation).enabled)
        return;
    commit(); // a step of its own
    // Asked again, because commit() may have changed the table or found it gone.
    if (!state(operation).enabled)
        return;
    MarkdownTable table = m_block->table();
    const Cell next = TableOperations::apply(operation, table, m_cell);
    // Emptied before the write, so that show() neither takes the cell for open already nor writes
    // its old text back. After a row is deleted, the same indices mean another cell.
    const auto block = std::exchange(m_block, nullptr);
    block->grid().release();
    write(*block, table);
    open(*block, next, Caret::End);
}

// The note's keys and mouse

bool TableEditor::performCommand(const QString &command)
{
    if (command == u"mdInsertTable") {
        insertTable();
        return true;
    }
    static const QStringList growing = {u"moveRightAndModifySelection"_s, u"moveForwardAndModifySelection"_s, u"moveDownAndModifySelection"_s,
                                        u"moveWordRightAndModifySelection"_s, u"moveWordForwardAndModifySelection"_s};
    // False lets the command run on from the caret's new place; at the end of the text it is
    // swallowed.
    if (growing.contains(command))
        return !selectsBelow();
    return (command == u"moveDown" || command == u"moveUp") && enterVertically(command == u"moveDown");
}

/// Whoever selects from behind a table on means the lines below. False where there are none.
bool TableEditor::selectsBelow()
{
    const TextRange selection = note().selectedRange();
    const PlacedBlock *placed = m_host.blocks().at(selection.location);
    if (!selection.isEmpty() || !placed || placed->range.end() != selection.location || !dynamic_cast<DrawnTable *>(placed->block.get()))
        return true;
    if (selection.location == note().text().size())
        return false;
    note().setSelectedRange({m_host.lineAt(selection.location).end(), 0});
    return true;
}

/// A table begins and ends its lines, whatever is put beside it.
bool TableEditor::allowsChange(TextRange range, const QString &text) const
{
    const QString &all = note().text();
    const auto table = [this](qsizetype offset) {
        const PlacedBlock *placed = m_host.blocks().at(offset);
        return placed && dynamic_cast<DrawnTable *>(placed->block.get()) ? placed->range : TextRange{-1, 0};
    };
    const auto isLineEnd = [](QChar unit) { return Trim::isNewline(unit.unicode()); };
    if (m_isWriting || (range.isEmpty() && text.isEmpty()))
        return true;
    // For a change that ends where a table begins, what comes to stand before the table has to be
    // a line end or the start of the text. With a table at 10, inserting "a" there is refused, and
    // "a" with a newline is allowed; deleting the newline at 9 needs another at 8.
    if (table(range.end()).location == range.end() && !(text.isEmpty() ? range.location == 0 || isLineEnd(all[range.location - 1]) : isLineEnd(text.back())))
        return false;
    // The same behind the table, with the first unit that comes to stand there.
    return table(range.location).end() != range.location
        || (text.isEmpty() ? range.end() == all.size() || isLineEnd(all[range.end()]) : isLineEnd(text.front()));
}

std::optional<CommandState> TableEditor::commandState(const QString &command) const
{
    return command == u"mdInsertTable" ? std::optional(CommandState{}) : std::nullopt;
}

QWidget *TableEditor::widgetFor(const Click &click)
{
    const auto hit = m_host.blocks().hit(note().flow(), click.point - note().textOrigin());
    auto *table = hit ? dynamic_cast<DrawnTable *>(hit->placed.block.get()) : nullptr;
    if (!table || click.modifiers.testFlag(Qt::ShiftModifier)) // a selection grows over the table
        return nullptr;
    const QPointF point = click.point - note().textOrigin() - hit->rect.topLeft() + QPointF(table->scrolled(), 0);
    return open(*table, table->grid().cellAt(point), Caret::End) ? m_surface.data() : nullptr;
}

/// An empty one, to be written in at once.
void TableEditor::insertTable()
{
    const QString &text = note().text();
    const qsizetype caret = note().selectedRange().location;
    const auto title = EditedText::titleLine(text, m_host.hasTitleLine());
    // No table goes into the title line, its two ends included, nor into the front matter.
    if ((title && title->location <= caret && caret <= title->end()) || EditedText::isInFrontMatter(caret, text))
        return;
    // A caret at a drawn block puts the new table behind that block instead of into it.
    const PlacedBlock *placed = m_host.blocks().at(caret);
    const MarkdownTable::Insertion insertion = MarkdownTable::insertion(placed ? placed->range.end() : caret, text);
    if (replace({{insertion.location, 0}, insertion.text}, TextRange{insertion.tableStart, 0}))
        enterAt(insertion.tableStart, {});
}

void TableEditor::enterAt(qsizetype start, Cell cell)
{
    const PlacedBlock *placed = m_host.blocks().at(start);
    if (auto *table = placed ? dynamic_cast<DrawnTable *>(placed->block.get()) : nullptr)
        open(*table, cell, Caret::Start);
}

/// Makes the columns of a table even that was written as text. One with a header only gets its first row; who pressed Return
/// below goes on there.
void TableEditor::finishTyped(qsizetype start)
{
    const DocumentStructure &structure = m_host.structure();
    // The text may have changed since this was queued: the offset is kept within the text, and a
    // table has to begin exactly there.
    const StructureLine &first = m_host.lineAt(std::min(start, note().text().size()));
    if (!first.table || first.start != start)
        return;
    TextRange range = TextRange::between(start, structure.lines[structure.table(*first.table).lastLine].contentEnd());
    auto table = MarkdownTable::parse(note().store().view(range));
    if (!table)
        return;
    const TextRange selection = note().selectedRange();
    const bool isNew = table->rows.size() == 1;
    if (isNew)
        table->insertRow(1);
    // After Return the caret stands on an empty line just below. Taking that newline into the
    // range lets the new row have the line: with a table from 0 to 20 and the caret at 21, the
    // range grows to 21.
    const bool goesOn = isNew && selection == TextRange{range.end() + 1, 0} && m_host.lineAt(selection.location).contentLength == 0;
    if (goesOn)
        ++range.length;
    const QString text = table->markdown();
    if (note().store().view(range) != text)
        replace({range, text});
    m_host.blocks().askAgain({start, text.size()});
    if (goesOn)
        enterAt(start, {1, 0});
}

// Menus

void TableEditor::mark(const DrawnTable::Marks &marks)
{
    if (!m_block)
        return;
    m_block->setMarks(marks);
    m_host.blocks().redraw(*m_block);
}

QRectF TableEditor::band(Band band) const
{
    return band == Band::Row ? m_block->grid().row(m_cell.row) : band == Band::Column ? m_block->grid().column(m_cell.column) : QRectF();
}

void TableEditor::markDeleted(Band deleted)
{
    if (m_block)
        mark({m_block->marks().target, band(deleted)});
}

void TableEditor::showMenu(Band target)
{
    if (!m_block)
        return;
    mark({band(target), {}});
    const QAbstractButton *handle = target == Band::Row ? m_handles->row() : m_handles->column();
    const auto menu = target == Band::Row ? TableMenu::forRow(*this) : TableMenu::forColumn(*this);
    // exec() returns when the menu has closed. What was chosen may have closed the cell by then,
    // which is why mark() checks m_block before it clears the marks.
    menu->exec(handle->mapToGlobal(QPoint(0, handle->height() + 4)));
    mark({});
}
