#pragma once

#include "core/markdown/FormatState.h"

#include <QStringList>

/// Inline styles switched where nothing is written yet: what is typed there next has them, or is the first without them.
class WaitingStyles {
public:
    bool isAt(TextRange selection) const { return !m_markers.isEmpty() && selection == TextRange{m_place, 0}; }
    void toggle(const QString &marker, qsizetype place);
    /// What is written next goes on with the styles of `wanted`, in a text that has those of `written` there.
    void goOn(const FormatState &wanted, const FormatState &written, qsizetype place);
    void clear() { m_markers.clear(); }
    /// The markers of those to switch for a text typed at a place. Blanks alone don't use them up.
    QStringList taken(const QString &text, qsizetype place);
    /// The state of the text around, with these styles changed in it.
    FormatState appliedTo(FormatState state) const;

private:
    qsizetype m_place = 0;
    QStringList m_markers; ///< In the order in which they were chosen.
};
