/*
 * Remembers the smallest edit that undoes a cut, and offers it when the same text is pasted at the
 * same caret.
 */
#include "ui/note-editor/CutText.h"

void CutText::remember(QStringView before, TextRange cut, QStringView now, qsizetype caret, const QString &copied, const QString &joinedMarker)
{
    // Going from "ad" back to "abcd" becomes: insert "bc" at 1.
    m_back = TextReplacement{{0, now.size()}, before.toString()}.withoutCommonEnds(now);
    m_left = now.sliced(m_back.range.location, m_back.range.length).toString();
    m_length = now.size();
    m_caret = caret;
    m_end = cut.end();
    m_copied = copied;
    m_joinedMarker = joinedMarker;
}

std::optional<EditResult> CutText::pasted(const QString &copied, TextRange selection, QStringView text) const
{
    // Compares the length and the piece to be replaced, not the whole text.
    const bool isThere = !m_copied.isEmpty() && copied == m_copied && selection == TextRange{m_caret, 0} && text.size() == m_length
        && text.sliced(m_back.range.location, m_back.range.length) == m_left;
    return isThere ? std::optional(EditResult{m_back, {m_end, 0}}) : std::nullopt;
}
