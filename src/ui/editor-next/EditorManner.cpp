/*
 * Fills in the functions for style and lines; the switches keep the header's defaults.
 */
#include "ui/editor-next/EditorManner.h"

#include "ui/editor-next/ParagraphStyler.h"

const EditorManner &EditorManner::next()
{
    static const EditorManner manner{
        .style = [](const EditorTheme &theme) { return EditorStyle(theme); },
        .styledLine = ::styledLine,
    };
    return manner;
}
