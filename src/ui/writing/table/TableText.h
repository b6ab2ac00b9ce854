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

/// What was searched for and is marked in the note, by cell. Nothing while nothing is.
TableGrid::Highlights highlights(EditorHost &host, TextRange table);

} // namespace TableText
