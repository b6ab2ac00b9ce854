#pragma once

#include "core/markdown/FormatState.h"

#include <QStringList>

#include <optional>

/// Inline styles switched on where nothing is written yet: they enclose what is typed there next.
class WaitingStyles {
public:
    /// Text with its markers. The caret stays inside to go on, unless a space ended it.
    struct Styled {
        QString text;
        qsizetype behindCaret = 0;
    };

    bool isAt(TextRange selection) const { return !m_markers.isEmpty() && selection == TextRange{m_place, 0}; }
    void toggle(const QString &marker, qsizetype place);
    void clear() { m_markers.clear(); }
    /// What is to be written for a text typed at a place. Blanks alone don't use the styles up.
    Styled taken(const QString &text, qsizetype place);
    /// The state of the text around, with these styles changed in it.
    FormatState appliedTo(FormatState state) const;

private:
    qsizetype m_place = 0;
    QStringList m_markers; ///< In the order in which they were chosen.
};
