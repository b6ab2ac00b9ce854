/*
 * Answers keys and menu commands in table blocks with an edit and a selection to apply, and leaves
 * the text itself alone. What acts inside a block first looks up the cell at the selection and
 * answers nothing without one. A mere move yields a caret and no edit. A change is made to a
 * MarkdownTable read from the block, and then the whole block is written anew, with the caret
 * found in the fresh text. Inserting and converting work the other way round: they make blocks
 * where there were none.
 */
#include "core/markdown/TableEditing.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/TableDocument.h"
#include "core/markdown/TableOperation.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using Cell = MarkdownTable::Cell;
using TableDocument::Group;

namespace {

struct Place {
    Group group;
    Cell cell;
    TextRange text; ///< of the cell
};

/// The cell that holds the whole selection.
std::optional<Place> placeOf(TextRange selection, QStringView text)
{
    auto group = TableDocument::groupContaining(selection.location, text);
    const auto cell = group ? group->cellAt(selection.location) : std::nullopt;
    // A selection that starts in one cell and ends in another has no place, so the keys that ask
    // for one leave it to the editor.
    if (!cell || selection.end() > group->textOf(*cell)->end())
        return {};
    // Read before the group is moved into the result, for its list of cells can't be relied on
    // afterwards.
    const TextRange cellText = *group->textOf(*cell);
    return Place{std::move(*group), *cell, cellText};
}

// Callers pass the place before a block, which is -1 for a block that begins the text; that
// becomes 0.
EditResult caretAt(qsizetype location) { return {{}, {std::max<qsizetype>(0, location), 0}}; }

EditResult caretIn(Cell cell, const Group &group)
{
    // The last row may lack cells: five cells in two columns count as three rows, and the sixth
    // has no text. The caret then goes to the block's start.
    const auto text = group.textOf(cell);
    return caretAt(text ? text->end() : group.range.location);
}

/// The block with another table in it, and the caret at the end of a cell.
EditResult replaced(TextRange block, const MarkdownTable &table, Cell cell)
{
    const QString text = TableDocument::displayText(table);
    // The cell may lie outside the table, so it is brought back to the nearest one. This needs at
    // least one row and one column, or the upper bound would be below zero.
    cell.row = std::clamp<qsizetype>(cell.row, 0, table.rows.size() - 1);
    cell.column = std::clamp<qsizetype>(cell.column, 0, table.aligns.size() - 1);
    // The new block is parsed by itself from 0, so the caret is counted from there and must be
    // shifted to where the block stands in the note.
    const EditResult caret = caretIn(cell, *TableDocument::groupStartingAt(0, text));
    return {TextReplacement{block, text}, caret.selection.shifted(block.location)};
}

} // namespace

QList<TableEditing::Action> TableEditing::actions(qsizetype location, QStringView text)
{
    const auto place = placeOf({location, 0}, text);
    if (!place)
        return {};
    const MarkdownTable table = place->group.table(text);
    QList<Action> actions;
    const auto add = [&](const auto &operations) {
        for (const TableOperation operation : operations) {
            // The closure holds copies of the block's range, the table and the cell, but not the
            // view of the text, so it may outlive that view. The range fits only as long as the
            // text is unchanged.
            actions.append({.operation = operation,
                            .enabled = TableOperations::isPossible(operation, table, place->cell),
                            .destructive = operation == TableOperation::RowDelete || operation == TableOperation::ColumnDelete,
                            .checked = TableOperations::isSet(operation, table, place->cell),
                            .result = [operation, block = place->group.range, table, cell = place->cell] {
                                // The captured table stays as it is; a second call gives the same
                                // result.
                                MarkdownTable changed = table;
                                const Cell next = TableOperations::apply(operation, changed, cell);
                                return replaced(block, changed, next);
                            }});
        }
    };
    add(TableOperations::rows);
    add(TableOperations::columns);
    add(TableOperations::aligns);
    return actions;
}

std::optional<EditResult> TableEditing::newline(TextRange selection, QStringView text)
{
    const auto place = placeOf(selection, text);
    if (!place)
        return {};
    MarkdownTable table = place->group.table(text);
    const Cell next = table.cellBelow(place->cell);
    // The rows are counted in the block as it stands. With three rows, a next row of 2 is there
    // already and takes a bare caret move, while 3 has the block written anew from `table`.
    return next.row < place->group.rowCount() ? caretIn(next, place->group) : replaced(place->group.range, table, next);
}

std::optional<EditResult> TableEditing::tab(bool forward, TextRange selection, QStringView text, bool selectContents)
{
    const auto place = placeOf(selection, text);
    if (!place)
        return {};
    const Group &group = place->group;
    Cell target = place->cell;
    if (forward) {
        MarkdownTable table = group.table(text);
        target = table.cellAfter(target);
        if (target.row >= group.rowCount())
            return replaced(group.range, table, target);
    } else if (target.column > 0) {
        // Backwards, the caret goes one column left, or to the last column of the row above: from
        // row 1, column 0 of three columns to row 0, column 2. In the very first cell the target
        // stays, and no row is added.
        --target.column;
    } else if (target.row > 0) {
        target = {target.row - 1, group.aligns.size() - 1};
    }
    const auto contents = group.textOf(target);
    return selectContents && contents ? EditResult{{}, *contents} : caretIn(target, group);
}

std::optional<EditResult> TableEditing::previousRow(TextRange selection, QStringView text)
{
    const auto place = placeOf(selection, text);
    if (!place)
        return {};
    // Above the header lies the text before the block; one less than the block's start is the end
    // of the line above, not the start of the block.
    if (place->cell.row == 0)
        return caretAt(place->group.range.location - 1);
    return caretIn({place->cell.row - 1, place->cell.column}, place->group);
}

std::optional<EditResult> TableEditing::vertical(bool up, TextRange selection, qsizetype moved, QStringView text)
{
    const auto place = selection.isEmpty() ? placeOf(selection, text) : std::nullopt;
    if (!place)
        return {};
    // The text of the cell has several lines on the screen.
    if (moved != selection.location && place->text.location <= moved && moved <= place->text.end())
        return caretAt(moved);
    const Group &group = place->group;
    const qsizetype row = place->cell.row + (up ? -1 : 1);
    if (row >= 0 && row < group.rowCount())
        return caretIn({row, place->cell.column}, group);
    if (up)
        return caretAt(group.range.location - 1);
    const qsizetype end = group.range.end();
    // A block that ends the text without a line break has no line below to go to, so one is added:
    // with the end at 40, the break goes in at 40 and the caret to 41.
    if (end == text.size() && !Trim::isNewline(text.back().unicode()))
        return EditResult{TextReplacement{{end, 0}, u"\n"_s}, {end + 1, 0}};
    return caretAt(end);
}

bool TableEditing::blocksDelete(bool forward, TextRange selection, QStringView text)
{
    const auto place = selection.isEmpty() ? placeOf(selection, text) : std::nullopt;
    // At these two edges the next character to be deleted lies outside the cell's text and holds
    // the block together. A selection that isn't empty is not judged here.
    return place && selection.location == (forward ? place->text.end() : place->text.location);
}

std::optional<TextRange> TableEditing::selectWithinTable(TextRange selection, QStringView text)
{
    // Looked up by the start alone, since a selection over several cells would have no place and
    // couldn't be compared with the whole table.
    const auto place = placeOf({selection.location, 0}, text);
    if (!place)
        return {};
    const TextRange all = place->group.cells.front().united(place->group.cells.back());
    if (selection == all || selection.end() > all.end())
        return {};
    // An empty cell goes straight to the table, because selecting its text would show no change.
    // In a table of one cell both ranges are equal, and the next step is the whole note.
    return selection == place->text || place->text.isEmpty() ? all : place->text;
}

std::optional<EditResult> TableEditing::insertTable(qsizetype location, QStringView text, bool hasTitle)
{
    const auto title = EditedText::titleLine(text, hasTitle);
    if ((title && Lines::paragraphRange(text, {location, 0}).contains(title->location)) || EditedText::isInFrontMatter(location, text))
        return {};
    // A table can't go inside another one, so it is put behind the block that holds the location.
    for (const Group &group : TableDocument::groups(text)) {
        if (group.range.contains(location))
            location = group.range.end();
    }
    const MarkdownTable::Insertion insertion = TableDocument::insertion(location, text);
    // `tableStart` counts in the note after the insertion, but the marks are read from the
    // inserted text: inserted at 10 with the table at 12, they begin at 2. The caret goes behind
    // them, into the first cell.
    const qsizetype prefix = TableDocument::prefixLength(insertion.tableStart - insertion.location, insertion.text);
    return EditResult{TextReplacement{{insertion.location, 0}, insertion.text}, {insertion.tableStart + prefix, 0}};
}

std::optional<EditResult> TableEditing::convertTypedTable(TextRange selection, QStringView text)
{
    // A cheap test that spares most texts the parsing, as this may run often while typing.
    if (!text.startsWith(u'|') && !text.contains(u"\n|"_s))
        return {};
    QList<TableDocument::TypedTable> tables = TableDocument::typedTables(text);
    // A table with the caret in it, or right at the end of its last line, may still be being
    // written.
    tables.removeIf([caret = selection.location](const TableDocument::TypedTable &table) {
        return table.range.location <= caret && caret <= table.contentEnd;
    });
    if (tables.isEmpty())
        return {};
    TableDocument::TypedTable &typed = tables.back();
    TextRange range = typed.range;
    const bool endsLine = typed.contentEnd < range.end();
    const bool isBelow = selection == TextRange{range.end(), 0} && endsLine;
    const bool isNew = typed.table.rows.size() == 1;
    // A header alone gets a row below it, so that row 1 exists for the caret.
    if (isNew)
        typed.table.insertRow(1);
    // Return behind the second line asked for the first row, not for an empty line.
    if (isNew && isBelow && selection.location < text.size()) {
        const Lines::Bounds line = Lines::lineBounds(text, selection);
        if (line.content().isEmpty())
            range = range.united(line.range());
    }
    EditResult result = replaced(range, typed.table, {1, 0});
    // The block's text ends with a line break; where the typed table had none, it is taken off
    // again.
    if (!endsLine)
        result.edit->text.chop(1);
    // Unless the caret goes to the new first row, it stays with its text: unmoved before the
    // table, and shifted behind it by as much as the text grew.
    if (!isNew || !isBelow)
        result.selection = selection.location < range.end() ? selection : selection.shifted(result.edit->growth());
    return result;
}
