/*
 * Builds the sets of switches and functions by which the editors differ, and picks one by build
 * and settings. Each set is made once and kept until the program ends, so references to it stay
 * valid. The choice itself is made anew at each call, so a changed setting counts from the next
 * call on.
 */
#include "ui/editor-classic/ClassicManner.h"

#include "base/AppIdentity.h"
#include "base/AppSettings.h"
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
        .cellsAreText = true,
        .alignsTypedTables = true,
        .style = ClassicLines::style,
        .styledLine = ClassicLines::styled,
    };
    return manner;
}

const EditorManner &plainManner()
{
    // Works on a copy, so the shared manner keeps its dialect.
    const auto withoutMarkup = [](EditorManner manner) {
        manner.dialect = Dialect::Plain;
        return manner;
    };
    static const EditorManner next = withoutMarkup(EditorManner::next()), classic = withoutMarkup(classicManner());
    // Follows the choice for notes, so both kinds of file show in the same editor.
    return chosenManner().dialect == Dialect::Classic ? classic : next;
}

const EditorManner &chosenManner()
{
    // Only who develops the program has the choice.
    if (!AppIdentity::isTestBuild())
        return EditorManner::next();
    if (!AppSettings::usesNextEditor.value())
        return classicManner();
    // Differs from the next manner in this one switch.
    static const EditorManner unlabelled = [] {
        EditorManner manner = EditorManner::next();
        manner.marksMissingFiles = false;
        return manner;
    }();
    return AppSettings::labelsMissingImages.value() ? EditorManner::next() : unlabelled;
}
