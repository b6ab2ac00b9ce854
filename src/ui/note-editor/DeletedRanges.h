#pragma once

#include "ui/note-editor/EditorContext.h"

/// What goes when a range is deleted that ends in the middle of blocks or markers.
namespace DeletedRanges {

/// What of a range goes one by one where it reaches into code blocks: what is left of a block keeps both fences. Text in place of
/// the range belongs where the first part is.
QList<TextRange> partsBesideCode(const EditorContext &context, TextRange range);
/// The lines that go as a whole, with their markers, when a range is deleted: it begins where the first one's text does, and
/// ends in a line that keeps its own marker, unless all its text goes, too, and the first line was of another kind. Nothing where no
/// marker is concerned.
std::optional<TextRange> wholeLines(const EditorContext &context, TextRange range);
/// With the marker of a line that joins the one where the range begins.
TextRange withJoinedMarker(const EditorContext &context, TextRange range);

} // namespace DeletedRanges
