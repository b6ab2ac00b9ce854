/*
 * Builds the paragraph for one line from its text, in the style's body font and colour and with
 * its spacing. The index has to be that of an existing line.
 */
#include "ui/editor-next/ParagraphStyler.h"

#include "ui/editor-next/EditorStyle.h"
#include "ui/editor-next/LiveStructure.h"

StyledParagraph styledLine(const EditorContext &context, qsizetype line)
{
    const EditorStyle &style = context.style;
    StyledParagraph paragraph(context.store.view(context.lines.lines()[line].range()).toString(), {.font = style.body, .color = style.text});
    paragraph.style = {.font = style.body, .spaceAfter = style.bodySpaceAfter, .lineHeight = style.lineHeight, .tabInterval = style.indentUnit};
    return paragraph;
}
