#pragma once

#include "ui/note-editor/EditorContext.h"

#include "base/TextRange.h"

#include <QList>

/// Keep the caret out of what nobody sees: hidden markup, folded text, the inside of things that are drawn as one.
namespace SelectionRules {

/// What leads a selection somewhere.
enum class Cause {
    Jump, ///< the mouse, or any command that goes to a place
    Step, ///< a key, one character on: out at the other side of what it steps into, and a selection takes hidden markers at its end along
    Edit, ///< behind what was written, be that a backslash that hides at once
};
TextRange adjusted(const EditorContext &context, TextRange from, TextRange to, Cause cause = Cause::Jump);
/// Where a line's text begins for those who select it: behind a marker that isn't text to them.
qsizetype textStart(const EditorContext &context, const StructureLine &line);
/// Whether nothing that shows stands between there and a place.
bool isAtTextStart(const EditorContext &context, const StructureLine &line, qsizetype place);
/// What a selection of several lines stands for: the marker of its first line goes with the text of that line, and so does
/// that of the last.
TextRange withMarkers(const EditorContext &context, TextRange selection);
/// A selection without hidden markers at its ends.
TextRange shownPart(const EditorContext &context, TextRange range);
/// Whether nothing of a range is hidden, as a link's address is.
bool isSeen(const EditorContext &context, TextRange range);
/// The block that one end of a selection cuts, where that selects in its text.
const PlacedBlock *cutBlock(const EditorContext &context, TextRange selection, qsizetype end);
/// Whether nothing but pictures or a card is selected.
bool isWithinBlock(const EditorContext &context, TextRange selection);
/// Whether a step of the caret passed nothing that shows, neither under the spans revealed before it nor now.
bool crossedOnlyHidden(const EditorContext &context, TextRange from, TextRange to, const QList<TextRange> &revealedBefore);

} // namespace SelectionRules
