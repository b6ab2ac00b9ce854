/*
 * Builds one shared manner on the first call, setting only its two functions; the rest keeps its
 * defaults.
 */
#include "ui/note-editor/EditorManner.h"

#include "ui/note-editor/ParagraphStyler.h"

const EditorManner &EditorManner::next()
{
    static const EditorManner manner{
        .style = [](const EditorTheme &theme) { return EditorStyle(theme); },
        .styledLine = ::styledLine,
    };
    return manner;
}
