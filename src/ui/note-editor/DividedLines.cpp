/*
 * Records splits, newest first, and joined looks for one whose start and halves fit the lines at a
 * deletion; a line given back may itself be a half in an older record, so splits can be undone in
 * turn.
 */
#include "ui/note-editor/DividedLines.h"

#include <algorithm>

void DividedLines::add(const QString &line, qsizetype caretInLine, qsizetype linesBefore, qsizetype caret)
{
    static constexpr qsizetype most = 16; // nobody takes back more of them one by one
    const StructureLines &lines = m_context.lines.lines();
    const qsizetype index = m_context.lines.lineIndex(caret);
    // From 5 lines there must now be 6, and the first line has none above it to be the first half.
    if (lines.size() != linesBefore + 1 || index == 0)
        return;
    m_lines.prepend({lines[index - 1].start, line, caretInLine, m_context.store.view(lines[index - 1].contentRange()).toString(), withoutMarker(lines[index])});
    // New records go in front, so this drops the oldest.
    m_lines.resize(std::min(m_lines.size(), most));
}

std::optional<EditResult> DividedLines::joined(TextRange deleted) const
{
    const qsizetype index = m_context.lines.lineIndex(deleted.location);
    const StructureLine above = m_context.lines.lines()[index];
    const auto below = m_context.lines.lineBeside(index, 1);
    if (!below || deleted.location != above.contentEnd() || deleted.end() < below->start || deleted.end() > below->start + below->kind.marker)
        return {};
    const QString first = m_context.store.view(above.contentRange()).toString(), second = withoutMarker(*below);
    const auto line = std::ranges::find_if(m_lines, [&](const Line &line) { return line.start == above.start && line.first == first && line.second == second; });
    if (line == m_lines.end())
        return {};
    // With the upper line starting at 20 and a kept caret of 4, the caret lands at 24.
    return EditResult{TextReplacement{TextRange::between(above.start, below->contentEnd()), line->text}, {above.start + line->caret, 0}};
}

QString DividedLines::withoutMarker(const StructureLine &line) const
{
    return m_context.store.view(line.contentRange()).sliced(std::min(line.kind.marker, line.contentLength)).toString();
}
