#include "diagnostics/RuleProbe.h"

#include "core/markdown/EditingCommands.h"
#include "core/markdown/InlineFormatting.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/TextEditing.h"

using namespace Qt::StringLiterals;

void RuleProbe::perform(const QString &command)
{
    if (command == u"insertNewline")
        return insertNewline();
    if (command == u"insertTab")
        return insertTab();
    if (const QString marker = EditingCommands::inlineMarker(command); !marker.isEmpty())
        return wrap(marker);
    if (command == u"insertBacktab")
        return apply(TextEditing::shiftItems(-1, m_selection, m_text, true));
    if (!EditingCommands::contains(command))
        qFatal("No rule for the command %s", qPrintable(command));
    apply(EditingCommands::run(command, m_selection, m_text, true));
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
