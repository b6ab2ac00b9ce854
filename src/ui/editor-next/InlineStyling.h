#pragma once

#include "core/markdown/InlineSpan.h"
#include "ui/editor-next/EditorContext.h"
#include "ui/text/StyledParagraph.h"

/// Gives one span of a line its look and shows or hides its markers. `base` is the font of the line's text.
void styleInline(const EditorContext &context, StyledParagraph &paragraph, qsizetype lineStart, const InlineSpan &span, const QFont &base);
