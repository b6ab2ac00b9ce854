#pragma once

#include "core/markdown/InlineSpan.h"
#include "ui/writing/EditorStyle.h"
#include "ui/writing/MissingFile.h"
#include "ui/text/StyledParagraph.h"

struct SpanLook {
    bool isRevealed = false; ///< Its markers show.
    QString footnote;        ///< The number in place of a reference; without one it stays as it is written.
    std::optional<MissingFile> missing; ///< What a link or a picture names isn't there.
    bool isInRightToLeft = false; ///< Its line reads so: Arabic, Hebrew.
};

/// Gives one span of a line its look and shows or hides its markers. `base` is the font of the line's text.
void styleInline(const EditorStyle &style, StyledParagraph &paragraph, qsizetype lineStart, const InlineSpan &span, const QFont &base,
                 const SpanLook &look = {});

/// When all spans have their look: Japanese has no blanks around a box, so it gets room there.
void spaceBoxes(StyledParagraph &paragraph);
