#include "ui/editor-classic/ClassicLines.h"

#include "base/Trim.h"
#include "ui/note-editor/ParagraphStyler.h"

#include <cmath>

namespace {

/// Below a folded heading, where its text is left out.
constexpr qreal foldSpace = 12;

/// Small and grey, with links that can still be told.
void dimProperties(const EditorStyle &style, StyledParagraph &paragraph, qsizetype contentLength)
{
    if (contentLength == 0)
        return;
    QFont font = style.body;
    font.setPixelSize(std::max(11, int(std::lround(style.bodySize)) - 3));
    paragraph.restyle({0, contentLength}, [&](CharStyle &text) {
        text.font = font;
        if (!text.underline && text.color != Qt::transparent) // the mark of an item is drawn
            text.color = style.secondary;
    });
}

/// Those of a row that isn't part of a table yet step back behind its words.
void dimBars(const EditorStyle &style, StyledParagraph &paragraph)
{
    const QString text = paragraph.text();
    if (!Trim::spacesAndTabs(text).startsWith(u'|'))
        return;
    for (qsizetype bar = text.indexOf(u'|'); bar >= 0; bar = text.indexOf(u'|', bar + 1))
        paragraph.restyle({bar, 1}, [&style](CharStyle &sign) { sign.color = style.marker; });
}

} // namespace

EditorStyle ClassicLines::style(const EditorTheme &theme)
{
    EditorStyle style(theme);
    style.codeIndent = theme.codeParagraphStyle().headIndent;
    style.codeTailIndent = 0;
    style.codeOverhang = 4;
    style.narrowestColumn = 2 * style.bodySize + 40;
    style.codeBottomPadding = 0; // the last line is a fence
    return style;
}

StyledParagraph ClassicLines::styled(const EditorContext &context, qsizetype index, qreal width)
{
    StyledParagraph paragraph = styledLine(context, index, width);
    const StructureLine line = context.lines.lines()[index];
    if (!line.codeBlock && !context.reveal.drawnBlock(line)) {
        dimBars(context.style, paragraph);
        if (line.start < context.lines.frontMatterEnd())
            dimProperties(context.style, paragraph, line.contentLength);
    }
    if (context.folds.isFolded(line))
        paragraph.style.spaceAfter += foldSpace;
    return paragraph;
}
