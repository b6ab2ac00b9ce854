/*
 * Maps command names to the functions that make the edits. One table gives all editing commands
 * the same signature, and both `contains` and `run` read it, so they can't disagree about which
 * names exist. Inline styles have a table of their own that yields just their markers; `run`
 * answers nothing for them.
 */
#include "core/markdown/EditingCommands.h"

#include "core/markdown/Callouts.h"
#include "core/markdown/CodeBlocks.h"
#include "core/markdown/FootnoteEditing.h"
#include "core/markdown/HorizontalRule.h"
#include "core/markdown/LineTransforms.h"
#include "core/markdown/LinkEditing.h"

#include <functional>

using namespace Qt::StringLiterals;

namespace {

using Command = std::function<std::optional<EditResult>(TextRange selection, QStringView text, bool hasTitle)>;

// The level is captured by value because the lambda stays in the table long after this call has
// returned.
Command heading(int level)
{
    return [level](TextRange selection, QStringView text, bool hasTitle) { return LineTransforms::setHeading(level, selection, text, hasTitle); };
}

Command list(ListContinuation::Kind kind)
{
    return [kind](TextRange selection, QStringView text, bool hasTitle) { return LineTransforms::toggleList(kind, selection, text, hasTitle); };
}

Command move(bool up)
{
    return [up](TextRange selection, QStringView text, bool hasTitle) { return LineTransforms::moveLines(up, selection, text, hasTitle); };
}

// The capture copies the keyword, which may refer to a temporary of the table's initializer. An
// unset keyword is handed on as such, not as an empty string.
Command callout(const std::optional<QString> &keyword)
{
    return [keyword](TextRange selection, QStringView text, bool hasTitle) { return Callouts::change(keyword, selection, text, hasTitle); };
}

const QHash<QString, Command> &commands()
{
    using Kind = ListContinuation::Kind;
    // Built once, on the first call. Each name may stand here only once, since a later entry would
    // replace an earlier one. Level 0 is how body text is asked for.
    static const QHash<QString, Command> commands = {
        {u"mdHeading1"_s, heading(1)},
        {u"mdHeading2"_s, heading(2)},
        {u"mdHeading3"_s, heading(3)},
        {u"mdHeading4"_s, heading(4)},
        {u"mdBodyText"_s, heading(0)},
        {u"mdBulletList"_s, list(Kind::Bullet)},
        {u"mdNumberedList"_s, list(Kind::Ordered)},
        {u"mdTaskList"_s, list(Kind::Task)},
        {u"mdToggleTaskCheck"_s, LineTransforms::toggleTaskCheck},
        {u"mdMoveLineUp"_s, move(true)},
        {u"mdMoveLineDown"_s, move(false)},
        {u"mdQuote"_s, LineTransforms::toggleQuote},
        {u"mdCodeBlock"_s, CodeBlocks::toggle},
        {u"mdHorizontalRule"_s, HorizontalRule::insert},
        {u"mdInsertFootnote"_s, FootnoteEditing::insert},
        {u"mdCallout"_s, callout({})},
        {u"mdCalloutNote"_s, callout(u"NOTE"_s)},
        {u"mdCalloutTip"_s, callout(u"TIP"_s)},
        {u"mdCalloutImportant"_s, callout(u"IMPORTANT"_s)},
        {u"mdCalloutWarning"_s, callout(u"WARNING"_s)},
        {u"mdCalloutCaution"_s, callout(u"CAUTION"_s)},
        {u"mdLink"_s, [](TextRange selection, QStringView text, bool) { return LinkEditing::link(selection, text); }},
        {u"mdWikiLink"_s, [](TextRange selection, QStringView text, bool) { return LinkEditing::wikiLink(selection, text); }},
    };
    return commands;
}

} // namespace

bool EditingCommands::contains(const QString &command) { return commands().contains(command); }

std::optional<EditResult> EditingCommands::run(const QString &command, TextRange selection, QStringView text, bool hasTitle)
{
    // An unknown name yields an empty function, and calling that would throw, hence the test.
    // Callers get the same empty answer for an unknown name as for a command that doesn't apply;
    // `contains` tells the two apart.
    const Command run = commands().value(command);
    return run ? run(selection, text, hasTitle) : std::nullopt;
}

QString EditingCommands::inlineMarker(const QString &command)
{
    static const QHash<QString, QString> markers = {
        {u"mdBold"_s, u"**"_s}, {u"mdItalic"_s, u"*"_s}, {u"mdStrikethrough"_s, u"~~"_s},
        {u"mdHighlight"_s, u"=="_s}, {u"mdInlineCode"_s, u"`"_s},
    };
    // A name that isn't in the table gives a null string, which is also empty.
    return markers.value(command);
}
