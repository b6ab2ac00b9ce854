/*
 * Reads a line before its split and both halves after it, so keep has to run before divided, and
 * joined compares those halves by text, not by place, to offer the line again.
 */
#include "ui/note-editor/DividedLine.h"

void DividedLine::keep(qsizetype caret)
{
    const StructureLine &line = m_context.lines.lineAt(caret);
    m_line = m_context.store.view(line.contentRange()).toString();
    m_caret = caret - line.start;
}

void DividedLine::divided(qsizetype caret)
{
    const qsizetype index = m_context.lines.lineIndex(caret);
    const auto above = m_context.lines.lineBeside(index, -1);
    m_first = above ? m_context.store.view(above->contentRange()).toString() : QString();
    m_second = withoutMarker(m_context.lines.lines()[index]);
}

std::optional<EditResult> DividedLine::joined(TextRange deleted) const
{
    const qsizetype index = m_context.lines.lineIndex(deleted.location);
    const StructureLine first = m_context.lines.lines()[index];
    const auto second = m_context.lines.lineBeside(index, 1);
    // With the first line's content ending at 5, the second line starting at 6 and a marker of 2,
    // the deletion may end at 6, 7 or 8.
    const bool joins = second && deleted.location == first.contentEnd() && second->start <= deleted.end() && deleted.end() <= second->start + second->kind.marker;
    if (!joins || m_context.store.view(first.contentRange()) != m_first || withoutMarker(*second) != m_second)
        return {};
    return EditResult{TextReplacement{TextRange::between(first.start, second->contentEnd()), m_line}, {first.start + m_caret, 0}};
}

QString DividedLine::withoutMarker(const StructureLine &line) const
{
    // sliced must not start past the end, hence the smaller length.
    return m_context.store.view(line.contentRange()).sliced(std::min(line.kind.marker, line.contentLength)).toString();
}
