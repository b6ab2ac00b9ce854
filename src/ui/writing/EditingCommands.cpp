/*
 * Finds a command in a table of functions and runs it on a selection. Each function gets the
 * selection, the text and whether that text has a title, and answers an edit or nothing. The text
 * isn't changed here: whoever calls gets the edit and has to carry it out. Inline styles stand in
 * a second table, which gives only their marker, so `contains` and `run` don't look there. Both
 * tables are built when first asked for and stay as they are.
 */
#include "ui/writing/EditingCommands.h"

#include "core/markdown/Callouts.h"
#include "core/markdown/CodeBlocks.h"
#include "core/markdown/FootnoteEditing.h"
#include "core/markdown/HorizontalRule.h"
#include "core/markdown/InlineStyles.h"
#include "core/markdown/LineTransforms.h"
#include "core/markdown/LinkEditing.h"

#include <functional>

using namespace Qt::StringLiterals;

namespace {

using Change = std::function<std::optional<EditResult>(TextRange selection, QStringView text, bool hasTitle)>;

// Binds the level, so that all levels fit the table's one signature. Body text takes the same way
// with level 0.
Change heading(int level)
{
    return [level](TextRange selection, QStringView text, bool hasTitle) { return LineTransforms::setHeading(level, selection, text, hasTitle); };
}

Change list(ListContinuation::Kind kind)
{
    return [kind](TextRange selection, QStringView text, bool hasTitle) { return LineTransforms::toggleList(kind, selection, text, hasTitle); };
}

Change move(bool up)
{
    return [up](TextRange selection, QStringView text, bool hasTitle) { return LineTransforms::moveLines(up, selection, text, hasTitle); };
}

// The keyword is captured by value, since the function stays in the static table long after the
// argument is gone. `mdCallout` passes an empty optional: no keyword at all, which isn't the same
// as an empty string.
Change callout(const std::optional<QString> &keyword)
{
    return [keyword](TextRange selection, QStringView text, bool hasTitle) { return Callouts::change(keyword, selection, text, hasTitle); };
}

const QHash<Command, Change> &changes()
{
    using Kind = ListContinuation::Kind;
    static const QHash<Command, Change> changes = {
        {Command::mdHeading1, heading(1)},
        {Command::mdHeading2, heading(2)},
        {Command::mdHeading3, heading(3)},
        {Command::mdHeading4, heading(4)},
        {Command::mdBodyText, heading(0)},
        {Command::mdBulletList, list(Kind::Bullet)},
        {Command::mdNumberedList, list(Kind::Ordered)},
        {Command::mdTaskList, list(Kind::Task)},
        {Command::mdToggleTaskCheck, LineTransforms::toggleTaskCheck},
        {Command::mdMoveLineUp, move(true)},
        {Command::mdMoveLineDown, move(false)},
        {Command::mdQuote, LineTransforms::toggleQuote},
        {Command::mdCodeBlock, CodeBlocks::toggle},
        {Command::mdHorizontalRule, HorizontalRule::insert},
        {Command::mdInsertFootnote, FootnoteEditing::insert},
        {Command::mdCallout, callout({})},
        {Command::mdCalloutNote, callout(u"NOTE"_s)},
        {Command::mdCalloutTip, callout(u"TIP"_s)},
        {Command::mdCalloutImportant, callout(u"IMPORTANT"_s)},
        {Command::mdCalloutWarning, callout(u"WARNING"_s)},
        {Command::mdCalloutCaution, callout(u"CAUTION"_s)},
        {Command::mdLink, [](TextRange selection, QStringView text, bool) { return LinkEditing::link(selection, text); }},
        {Command::mdWikiLink, [](TextRange selection, QStringView text, bool) { return LinkEditing::wikiLink(selection, text); }},
    };
    return changes;
}

} // namespace

bool EditingCommands::contains(Command command) { return changes().contains(command); }

std::optional<EditResult> EditingCommands::run(Command command, TextRange selection, QStringView text, bool hasTitle)
{
    // For a command that isn't in the table, `value` gives an empty function. That tests as false,
    // so the answer is no result rather than a call that throws.
    const Change run = changes().value(command);
    return run ? run(selection, text, hasTitle) : std::nullopt;
}

QString EditingCommands::inlineMarker(Command command)
{
    // Filled from the list of inline styles, so a style added there gets its marker here without a
    // further entry. Each style has to name a command that the command table knows, as `value()`
    // is called on what it finds.
    static const QHash<Command, QString> markers = [] {
        QHash<Command, QString> markers;
        for (const InlineStyle &style : InlineStyles::all)
            markers.insert(CommandTable::named(style.command).value(), style.sign.toString());
        return markers;
    }();
    return markers.value(command);
}
