#pragma once

#include "core/markdown/MarkdownTable.h"

#include <array>

/// What can be done to the rows and columns of a table, seen from one of its cells.
enum class TableOperation {
    RowAbove, RowBelow, RowDelete, ColumnLeft, ColumnRight, ColumnDelete, AlignLeft, AlignCenter, AlignRight,
};

namespace TableOperations {

inline constexpr std::array rows{TableOperation::RowAbove, TableOperation::RowBelow, TableOperation::RowDelete};
inline constexpr std::array columns{TableOperation::ColumnLeft, TableOperation::ColumnRight, TableOperation::ColumnDelete};
inline constexpr std::array aligns{TableOperation::AlignLeft, TableOperation::AlignCenter, TableOperation::AlignRight};

bool isPossible(TableOperation operation, const MarkdownTable &table, MarkdownTable::Cell cell);
/// Whether the column is aligned that way already: then it is aligned no longer.
bool isSet(TableOperation operation, const MarkdownTable &table, MarkdownTable::Cell cell);
/// Changes the table, and answers the cell to go on in.
MarkdownTable::Cell apply(TableOperation operation, MarkdownTable &table, MarkdownTable::Cell cell);

} // namespace TableOperations
