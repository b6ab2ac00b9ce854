#include "diagnostics/RuleProbe.h"

#include "core/markdown/EditedText.h"
#include "core/markdown/EditingCommands.h"
#include "core/markdown/InlineWrapping.h"
#include "core/markdown/LineTransforms.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/ReturnKey.h"
#include "diagnostics/SelfTest.h"

using namespace Qt::StringLiterals;

void RuleProbe::perform(const QString &command)
{
    if (command == u"insertNewline")
        return insertNewline();
    if (command == u"insertTab")
        return apply(LineTransforms::tab(m_selection, m_text, true).value_or(typed(u"\t"_s)));
    if (command == u"insertBacktab")
        return apply(LineTransforms::shiftItems(-1, m_selection, m_text, true));
    // Where a style can only wait for the text typed next, rules alone have nothing to answer.
    if (const QString marker = EditingCommands::inlineMarker(command); !marker.isEmpty())
        return apply(InlineWrapping::toggleStyle(marker, m_selection, m_text, true));
    if (!EditingCommands::contains(command))
        throw SelfTest::Missing(u"No rule for the command "_s + command);
    apply(EditingCommands::run(command, m_selection, m_text, true));
}

void RuleProbe::type(const QString &text) { apply(typed(text)); }

EditResult RuleProbe::typed(const QString &text) const
{
    return {TextReplacement{m_selection, text}, {m_selection.location + text.size(), 0}};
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
    const qsizetype start = EditedText::line(m_selection.location, m_text).range.location;
    bool isCode = false;
    for (const MarkdownLine &line : MarkdownParser::lines(m_text))
        isCode = isCode || (line.range.location == start && line.kind.type == LineKind::Code);
    apply(ReturnKey::newline(m_selection, m_text, isCode, true).value_or(typed(u"\n"_s)));
}
