#pragma once

#include "core/markdown/MarkdownTable.h"
#include "ui/editor/EditorHost.h"

/// Where the cells of a table stand in the note's text. `table` is the place of the whole table.
namespace TableText {

/// The sources of a row's cells.
QList<TextRange> row(EditorHost &host, TextRange table, qsizetype row);

struct Place {
    MarkdownTable::Cell cell;
    TextRange source;
};
/// The cell that holds a range.
std::optional<Place> cellWith(EditorHost &host, TextRange table, TextRange range);

/// A range of the note in what people read in the cell that stands at `source`.
TextRange inCell(EditorHost &host, TextRange source, TextRange range);

} // namespace TableText
