/*
 * Judges and carries out the row, column and alignment commands on a table, seen from one cell.
 * Ask `isPossible` before `apply`, which doesn't check the cell or the command itself.
 */
#include "core/markdown/TableOperation.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using enum TableOperation;
using Align = MarkdownTable::Align;

namespace {

Align alignOf(TableOperation operation)
{
    return operation == AlignLeft ? Align::Left : operation == AlignCenter ? Align::Center : operation == AlignRight ? Align::Right : Align::None;
}

} // namespace

bool TableOperations::isPossible(TableOperation operation, const MarkdownTable &table, MarkdownTable::Cell cell)
{
    if (cell.row >= table.rows.size() || cell.column >= table.aligns.size())
        return false;
    if (operation == RowAbove || operation == RowDelete)
        return cell.row > 0; // the header stays on top
    // The header can't be deleted, so a row is always left; this keeps the last column, too.
    return operation != ColumnDelete || table.aligns.size() > 1;
}

bool TableOperations::isSet(TableOperation operation, const MarkdownTable &table, MarkdownTable::Cell cell)
{
    // Row and column commands map to `None` and so are never set.
    const Align align = alignOf(operation);
    return align != Align::None && table.aligns[cell.column] == align;
}

MarkdownTable::Cell TableOperations::apply(TableOperation operation, MarkdownTable &table, MarkdownTable::Cell cell)
{
    switch (operation) {
    case RowAbove: table.insertRow(cell.row); break;
    // The cell moves along to the new row: below row 1, the row goes in at 2, and 2 is answered.
    case RowBelow: table.insertRow(++cell.row); break;
    case RowDelete: table.removeRow(cell.row--); break;
    case ColumnLeft: table.insertColumn(cell.column); break;
    case ColumnRight: table.insertColumn(++cell.column); break;
    // Removes first, then steps left; from column 0 that gives -1, which the clamp below turns
    // into 0.
    case ColumnDelete: table.removeColumn(cell.column--); break;
    case AlignLeft: case AlignCenter: case AlignRight:
        table.aligns[cell.column] = isSet(operation, table, cell) ? Align::None : alignOf(operation);
        break;
    }
    return {std::clamp<qsizetype>(cell.row, 0, table.rows.size() - 1), std::clamp<qsizetype>(cell.column, 0, table.aligns.size() - 1)};
}
