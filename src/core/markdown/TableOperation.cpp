#include "core/markdown/TableOperation.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using enum TableOperation;
using Align = MarkdownTable::Align;

namespace {

const std::array<TableOperations::Description, 9> &descriptions()
{
    static const std::array<TableOperations::Description, 9> all{{
        {u"mdTableAddRowAbove"_s, u"行を上に追加"_s, u"arrow.up.to.line"_s},
        {u"mdTableAddRowBelow"_s, u"行を下に追加"_s, u"arrow.down.to.line"_s},
        {u"mdTableDeleteRow"_s, u"行を削除"_s, u"trash"_s},
        {u"mdTableAddColumnLeft"_s, u"列を左に追加"_s, u"arrow.left.to.line"_s},
        {u"mdTableAddColumnRight"_s, u"列を右に追加"_s, u"arrow.right.to.line"_s},
        {u"mdTableDeleteColumn"_s, u"列を削除"_s, u"trash"_s},
        {u"mdTableAlignLeft"_s, u"左揃え"_s, u"text.alignleft"_s},
        {u"mdTableAlignCenter"_s, u"中央揃え"_s, u"text.aligncenter"_s},
        {u"mdTableAlignRight"_s, u"右揃え"_s, u"text.alignright"_s},
    }};
    return all;
}

Align alignOf(TableOperation operation)
{
    return operation == AlignLeft ? Align::Left : operation == AlignCenter ? Align::Center : operation == AlignRight ? Align::Right : Align::None;
}

} // namespace

const TableOperations::Description &TableOperations::describe(TableOperation operation) { return descriptions()[std::size_t(operation)]; }

std::optional<TableOperation> TableOperations::ofCommand(const QString &command)
{
    const auto found = std::ranges::find(descriptions(), command, &Description::command);
    return found == descriptions().end() ? std::nullopt : std::optional(TableOperation(found - descriptions().begin()));
}

bool TableOperations::isPossible(TableOperation operation, const MarkdownTable &table, MarkdownTable::Cell cell)
{
    if (cell.row >= table.rows.size() || cell.column >= table.aligns.size())
        return false;
    if (operation == RowAbove || operation == RowDelete)
        return cell.row > 0; // the header stays on top
    return operation != ColumnDelete || table.aligns.size() > 1;
}

bool TableOperations::isSet(TableOperation operation, const MarkdownTable &table, MarkdownTable::Cell cell)
{
    const Align align = alignOf(operation);
    return align != Align::None && table.aligns[cell.column] == align;
}

MarkdownTable::Cell TableOperations::apply(TableOperation operation, MarkdownTable &table, MarkdownTable::Cell cell)
{
    switch (operation) {
    case RowAbove: table.insertRow(cell.row); break;
    case RowBelow: table.insertRow(++cell.row); break;
    case RowDelete: table.removeRow(cell.row--); break;
    case ColumnLeft: table.insertColumn(cell.column); break;
    case ColumnRight: table.insertColumn(++cell.column); break;
    case ColumnDelete: table.removeColumn(cell.column--); break;
    case AlignLeft: case AlignCenter: case AlignRight:
        table.aligns[cell.column] = isSet(operation, table, cell) ? Align::None : alignOf(operation);
        break;
    }
    return {std::clamp<qsizetype>(cell.row, 0, table.rows.size() - 1), std::clamp<qsizetype>(cell.column, 0, table.aligns.size() - 1)};
}
