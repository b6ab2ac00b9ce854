#pragma once

#include "core/markdown/EditResult.h"

/// What was cut last, or deleted. Pasted right there again, it comes back as it was, with all that went or changed along with it: marks
/// that nobody sees, numbers, notes that it cites.
class CutText {
public:
    /// A selection was cut from a text, which is another one now. `copied`: what a copy of it says. `joinedMarker`: what made an item
    /// or the like of the line that it ended before, and that has joined another one.
    void remember(QStringView before, TextRange cut, QStringView now, qsizetype caret, const QString &copied, const QString &joinedMarker);
    /// The edit that brings it back; nothing where something else is pasted, or elsewhere.
    std::optional<EditResult> pasted(const QString &copied, TextRange selection, QStringView text) const;
    /// What is pasted before a text, which goes on as the line did that was joined.
    QString beforeText(const QString &pasted) const { return pasted == m_copied ? pasted + m_joinedMarker : pasted; }

private:
    TextReplacement m_back;
    QString m_left; ///< what `m_back` replaces
    qsizetype m_length = 0; ///< of the text that was left
    qsizetype m_caret = 0;
    qsizetype m_end = 0; ///< of what was cut
    QString m_copied;
    QString m_joinedMarker;
};
