#include "diagnostics/RuleProbe.h"

#include "core/markdown/InlineFormatting.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/TextEditing.h"

#include <QHash>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

using Command = std::function<std::optional<EditResult>(TextRange selection, const QString &text)>;

Command heading(int level)
{
    return [level](TextRange selection, const QString &text) { return TextEditing::setHeading(level, selection, text, true); };
}

Command list(ListContinuation::Kind kind)
{
    return [kind](TextRange selection, const QString &text) { return TextEditing::toggleList(kind, selection, text, true); };
}

Command callout(const std::optional<QString> &keyword)
{
    return [keyword](TextRange selection, const QString &text) { return TextEditing::callout(keyword, selection, text, true); };
}

template<typename Function>
Command simple(Function function)
{
    return [function](TextRange selection, const QString &text) { return function(selection, text, true); };
}

const QHash<QString, Command> &commands()
{
    using Kind = ListContinuation::Kind;
    static const QHash<QString, Command> commands = {
        {u"mdHeading1"_s, heading(1)},
        {u"mdHeading2"_s, heading(2)},
        {u"mdHeading3"_s, heading(3)},
        {u"mdHeading4"_s, heading(4)},
        {u"mdBodyText"_s, heading(0)},
        {u"mdBulletList"_s, list(Kind::Bullet)},
        {u"mdNumberedList"_s, list(Kind::Ordered)},
        {u"mdTaskList"_s, list(Kind::Task)},
        {u"mdToggleTaskCheck"_s, simple(TextEditing::toggleTaskCheck)},
        {u"mdQuote"_s, simple(TextEditing::toggleQuote)},
        {u"mdCodeBlock"_s, simple(TextEditing::codeBlock)},
        {u"mdHorizontalRule"_s, simple(TextEditing::horizontalRule)},
        {u"mdInsertFootnote"_s, simple(TextEditing::insertFootnote)},
        {u"mdCallout"_s, callout({})},
        {u"mdCalloutNote"_s, callout(u"NOTE"_s)},
        {u"mdCalloutTip"_s, callout(u"TIP"_s)},
        {u"mdCalloutImportant"_s, callout(u"IMPORTANT"_s)},
        {u"mdCalloutWarning"_s, callout(u"WARNING"_s)},
        {u"mdCalloutCaution"_s, callout(u"CAUTION"_s)},
        {u"mdLink"_s, [](TextRange selection, const QString &text) { return TextEditing::link(selection, text); }},
        {u"mdWikiLink"_s, [](TextRange selection, const QString &text) { return TextEditing::wikiLink(selection, text); }},
        {u"mdMoveLineUp"_s, [](TextRange selection, const QString &text) { return TextEditing::moveLines(true, selection, text, true); }},
        {u"mdMoveLineDown"_s, [](TextRange selection, const QString &text) { return TextEditing::moveLines(false, selection, text, true); }},
        {u"insertBacktab"_s, [](TextRange selection, const QString &text) { return TextEditing::shiftItems(-1, selection, text, true); }},
    };
    return commands;
}

QString inlineMarker(const QString &command)
{
    static const QHash<QString, QString> markers = {
        {u"mdBold"_s, u"**"_s}, {u"mdItalic"_s, u"*"_s}, {u"mdStrikethrough"_s, u"~~"_s},
        {u"mdHighlight"_s, u"=="_s}, {u"mdInlineCode"_s, u"`"_s},
    };
    return markers.value(command);
}

} // namespace

void RuleProbe::perform(const QString &command)
{
    if (command == u"insertNewline")
        return insertNewline();
    if (command == u"insertTab")
        return insertTab();
    if (const QString marker = inlineMarker(command); !marker.isEmpty())
        return wrap(marker);
    if (!commands().contains(command))
        qFatal("No rule for the command %s", qPrintable(command));
    apply(commands()[command](m_selection, m_text));
}

void RuleProbe::type(const QString &text)
{
    apply(EditResult{TextReplacement{m_selection, text}, {m_selection.location + text.size(), 0}});
}

void RuleProbe::apply(const std::optional<EditResult> &result)
{
    if (!result)
        return;
    if (result->edit)
        m_text = result->edit->appliedTo(m_text);
    m_selection = result->selection;
}

void RuleProbe::insertNewline()
{
    const qsizetype start = TextEditing::line(m_selection.location, m_text).range.location;
    bool isCode = false;
    for (const MarkdownLine &line : MarkdownParser::lines(m_text))
        isCode = isCode || (line.range.location == start && line.kind.type == LineKind::Code);
    if (const auto result = TextEditing::newline(m_selection, m_text, isCode, true))
        apply(result);
    else
        type(u"\n"_s);
}

void RuleProbe::insertTab()
{
    const auto item = ListContinuation::match(TextEditing::line(m_selection.location, m_text).text);
    if (item && !item->isQuote)
        apply(TextEditing::shiftItems(1, m_selection, m_text, true));
    else
        type(u"\t"_s);
}

void RuleProbe::wrap(const QString &marker)
{
    // At a caret editors remember the style for the text typed next, which rules alone can't.
    if (!m_selection.isEmpty())
        apply(TextEditing::wrap(marker, m_selection, m_text, true));
    else if (!InlineFormatting::codePositions(m_text).contains(m_selection.location))
        apply(InlineFormatting::toggleAtCaret(marker, m_selection.location, m_text));
}
