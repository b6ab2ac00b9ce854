#include "ui/editor-classic/ClassicLines.h"

#include "ui/editor-next/ParagraphStyler.h"

#include <cmath>

namespace {

/// Small and grey, with links that can still be told.
void dimProperties(const EditorStyle &style, StyledParagraph &paragraph, qsizetype contentLength)
{
    if (contentLength == 0)
        return;
    QFont font = style.body;
    font.setPixelSize(std::max(11, int(std::lround(style.bodySize)) - 3));
    paragraph.restyle({0, contentLength}, [&](CharStyle &text) {
        text.font = font;
        if (!text.underline)
            text.color = style.secondary;
    });
}

} // namespace

StyledParagraph ClassicLines::styled(const EditorContext &context, qsizetype index, qreal width)
{
    StyledParagraph paragraph = styledLine(context, index, width);
    const StructureLine line = context.lines.lines()[index];
    if (line.start < context.lines.frontMatterEnd() && !context.reveal.drawnBlock(line))
        dimProperties(context.style, paragraph, line.contentLength);
    return paragraph;
}
