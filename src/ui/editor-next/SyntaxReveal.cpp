/*
 * Answers what Markdown syntax shows on a line: here all of it does, wherever the caret is.
 */
#include "ui/editor-next/SyntaxReveal.h"

SyntaxReveal::SyntaxReveal(const TextStore &store, const LiveStructure &lines)
    : m_store(store)
    , m_lines(lines)
{
}

LineSyntax SyntaxReveal::syntax(const StructureLine &, const QList<TextRange> &) const { return {}; }
// Looked up by the offset at which the line starts.
const QList<InlineSpan> &SyntaxReveal::inlineSpans(const StructureLine &line) const { return m_spans[line.start]; }
bool SyntaxReveal::isRevealed(const InlineSpan &, const QList<TextRange> &) const { return true; }
bool SyntaxReveal::showsLineMarker(const StructureLine &) const { return true; }
bool SyntaxReveal::showsFence(qsizetype) const { return true; }
std::optional<TextRange> SyntaxReveal::calloutMarker(const StructureLine &) const { return {}; }
std::optional<qsizetype> SyntaxReveal::footnoteDefinitionEnd(const QString &) const { return {}; }
std::optional<qsizetype> SyntaxReveal::footnoteReferenceEnd(const QString &) const { return {}; }
// True only when the mode differs from the last one, so the caller can skip restyling otherwise.
bool SyntaxReveal::setMode(Mode mode) { return std::exchange(m_mode, mode) != mode; }
QList<TextRange> SyntaxReveal::caretMoved(const CaretState &caret)
{
    m_caret = caret;
    // An empty list tells the caller that no range needs restyling.
    return {};
}
