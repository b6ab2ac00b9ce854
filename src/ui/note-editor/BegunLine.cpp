#include "ui/note-editor/BegunLine.h"

#include "core/markdown/ListContinuation.h"

#include <QStringBuilder>

namespace {

EditResult replaced(TextRange line, const QString &text) { return {TextReplacement{line, text}, {line.location + text.size(), 0}}; }

} // namespace

void BegunLine::begin(bool hadMarker, qsizetype lineStart, TextRange selection)
{
    const StructureLine line = m_context.lines.lineAt(selection.location);
    m_isBehindMarks = std::ranges::any_of(m_context.reveal.inlineSpans(line), [selection](const InlineSpan &span) {
        return !span.open.isEmpty() && span.open.end() == selection.location;
    });
    m_hasEndedItem = hadMarker && selection == TextRange{lineStart, 0} && isBelowItem(lineStart);
}

/// The line above, where the caret's line begins with a marker that Return may have put there, and that may be meant otherwise.
std::optional<QStringView> BegunLine::lineAbove(qsizetype caret) const
{
    const qsizetype index = m_context.lines.lineIndex(caret);
    const StructureLine &line = m_context.lines.lines()[index];
    const auto above = m_context.lines.lineBeside(index, -1);
    if (line.codeBlock || caret != line.contentEnd() || !above || m_retypedLine == line.start)
        return {};
    return m_context.store.view(above->contentRange());
}

/// The same for the items of a list and the lines of a quote, which go on by themselves: what the line begins with when the marker
/// before the caret is meant as its only one.
std::optional<QString> BegunLine::retypedMarker(qsizetype caret) const
{
    const auto above = lineAbove(caret);
    return above ? ListContinuation::retyped(m_context.store.view(m_context.lines.lineAt(caret).contentRange()), *above) : std::nullopt;
}

std::optional<EditResult> BegunLine::withoutRepeatedMarker(qsizetype caret) const
{
    const auto marker = retypedMarker(caret);
    return marker ? std::optional(replaced(m_context.lines.lineAt(caret).contentRange(), *marker)) : std::nullopt;
}

std::optional<EditResult> BegunLine::withPartedQuote(qsizetype caret) const
{
    const StructureLine &line = m_context.lines.lineAt(caret);
    const auto marker = line.kind.type == StructureLineKind::Quote ? retypedMarker(caret) : std::nullopt;
    if (!marker || !marker->contains(u'>'))
        return {};
    return replaced(line.contentRange(), marker->first(marker->lastIndexOf(u'>') + 1) % u'\n' % *marker);
}

std::optional<EditResult> BegunLine::withoutMarker(qsizetype caret, const QString &typed) const
{
    const auto above = typed.isEmpty() ? std::nullopt : lineAbove(caret);
    const TextRange line = m_context.lines.lineAt(caret).contentRange();
    const auto begun = above ? ListContinuation::goingOn(m_context.store.view(line), typed.front(), *above) : std::nullopt;
    return begun ? std::optional(replaced(line, *begun)) : std::nullopt;
}

std::optional<EditResult> BegunLine::partedFromItem(qsizetype caret)
{
    return std::exchange(m_hasEndedItem, false) ? std::optional(replaced({caret, 0}, QStringLiteral("\n"))) : std::nullopt;
}

/// Whether a place is in an empty line right below a list or a quote.
bool BegunLine::isBelowItem(qsizetype caret) const
{
    const qsizetype index = m_context.lines.lineIndex(caret);
    const auto above = m_context.lines.lineBeside(index, -1);
    return m_context.lines.lines()[index].contentLength == 0 && above && (above->kind.isListItem() || above->kind.type == StructureLineKind::Quote);
}
