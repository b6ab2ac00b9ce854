#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/writing/table/TableGrid.h"

/// Between the note's text and the cells of a table that stands at `table` in it.
namespace TableText {

struct Place {
    MarkdownTable::Cell cell;
    TextRange text; ///< As people read it there.
};
/// The cell that holds a range of the note.
std::optional<Place> placeOf(EditorHost &host, TextRange table, TextRange range);

/// The place in the note that an offset in a cell's text means.
qsizetype placeIn(EditorHost &host, TextRange table, MarkdownTable::Cell cell, qsizetype offset);

/// A cell that a selection of the note reaches.
struct Part {
    MarkdownTable::Cell cell;
    TextRange source;   ///< Its text in the note.
    TextRange selected; ///< What of it is.
};
/// In reading order. An empty cell is one at the selection's ends, too.
QList<Part> parts(EditorHost &host, TextRange table, TextRange selection);
/// The nearest place in a cell's text from a place of the table on, which itself may be one. Beyond its cells: the table's edge.
qsizetype nearestPlace(EditorHost &host, TextRange table, qsizetype place, bool forward);

/// What was searched for and is marked in the note, by cell. Nothing while nothing is.
TableGrid::Highlights highlights(EditorHost &host, TextRange table);

} // namespace TableText
