#include "ui/editor-classic/ClassicManner.h"

#include "core/session/EditorEngine.h"
#include "ui/editor-classic/ClassicLines.h"

const EditorManner &classicManner()
{
    static const EditorManner manner{
        .dialect = Dialect::Classic,
        .hidesFences = false,
        .opensRules = false,
        .marksMissingFiles = false,
        .addressesHoldTheirEnds = true,
        .hasOneTableMenu = true,
        .style = ClassicLines::style,
        .styledLine = ClassicLines::styled,
    };
    return manner;
}

const EditorManner &plainManner()
{
    const auto withoutMarkup = [](EditorManner manner) {
        manner.dialect = Dialect::Plain;
        return manner;
    };
    static const EditorManner next = withoutMarkup(EditorManner::next()), classic = withoutMarkup(classicManner());
    return EditorEngine::usesNext() ? next : classic;
}

const EditorManner &chosenManner() { return EditorEngine::usesNext() ? EditorManner::next() : classicManner(); }
