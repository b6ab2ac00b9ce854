/*
 * Keeps the reverse edits of recent commands, so that the opposite command can take them back one
 * by one. A step is used up when it is asked for, and one that doesn't fit drops the whole
 * history.
 */
#include "ui/writing/OppositeStep.h"

void OppositeStep::remember(Command opposite, QStringView before, TextRange selection, QStringView now, TextRange selectionNow)
{
    static constexpr qsizetype most = 16; // nobody goes back further
    // The replacement of the whole text shrinks to what differs: from "ab" to "\tab", it only
    // removes the tab.
    const TextReplacement edit = TextReplacement{{0, now.size()}, before.toString()}.withoutCommonEnds(now);
    const QString changed = now.sliced(edit.range.location, edit.range.length).toString();
    // Steps form a chain: each begins with the selection that the one before left.
    if (!m_steps.isEmpty() && m_steps.last().selection != selection)
        m_steps.clear();
    m_steps.append({opposite, edit, changed, now.size(), selectionNow, selection});
    if (m_steps.size() > most)
        m_steps.removeFirst();
}

std::optional<EditResult> OppositeStep::back(Command command, TextRange selection, QStringView text)
{
    if (m_steps.isEmpty())
        return {};
    const Step step = m_steps.takeLast();
    // The equal length keeps the slice below within the text.
    const bool isThere = step.opposite == command && step.selection == selection && step.length == text.size()
        && text.sliced(step.edit.range.location, step.edit.range.length) == step.changed;
    if (!isThere)
        m_steps.clear();
    // Selected lines stay selected.
    const TextRange lines{selection.location, selection.length + step.edit.growth()};
    return isThere ? std::optional(EditResult{step.edit, selection.isEmpty() ? step.selectionBefore : lines}) : std::nullopt;
}
