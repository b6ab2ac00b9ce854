#pragma once

#include "ui/note-editor/EditorContext.h"
#include "ui/text/StyledParagraph.h"

/// A line of the note as it is shown in a column of that width: the same number of units, markup hidden, list marks made
/// ready to be drawn.
StyledParagraph styledLine(const EditorContext &context, qsizetype line, qreal width);

/// Colours a line of code. Apart, since it takes the whole block and changes no heights.
void colorCode(const EditorContext &context, qsizetype line, StyledParagraph &styled);
