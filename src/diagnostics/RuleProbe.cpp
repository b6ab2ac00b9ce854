/*
 * Passes commands by name to a bare markdown surface.
 */
#include "diagnostics/RuleProbe.h"

#include "diagnostics/SelfTest.h"

using namespace Qt::StringLiterals;

RuleProbe::Surface::Surface(Text &text)
    : MarkdownSurface(text.store, text.flow)
    , m_text(text)
{
    // Nothing else renews the structure here; without this, rules would judge an edited text by
    // its old headings and blocks.
    connect(&text.store, &TextStore::edited, this, [&text] { text.structure = DocumentStructure(text.store.text()); });
}

RuleProbe::RuleProbe(const QString &text, TextRange selection)
{
    m_text.store.setText(text);
    m_surface.setSelectedRange(selection);
}

void RuleProbe::perform(const QString &command)
{
    const std::optional<Command> known = CommandTable::named(command);
    // An unknown name and a command the surface doesn't take both end the check, instead of
    // passing as an edit without effect.
    if (!known || !Commands::send(*known, &m_surface))
        throw SelfTest::Missing(u"No rule for the command "_s + command);
}
