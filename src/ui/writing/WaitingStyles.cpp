/*
 * Keeps a list of style markers tied to one place in the text. Toggling at another place drops
 * what was chosen before, and taken() hands the list over once.
 */
#include "ui/writing/WaitingStyles.h"

#include "base/Trim.h"

void WaitingStyles::toggle(const QString &marker, qsizetype place)
{
    if (std::exchange(m_place, place) != place)
        m_markers.clear();
    // Choosing the same marker twice at one place cancels it.
    if (m_markers.removeAll(marker) > 0)
        return;
    static const QString code = InlineStyles::of(InlineSpan::Kind::Code)->sign.toString(); // takes no other style
    if (marker == code)
        m_markers.clear();
    else
        m_markers.removeAll(code);
    m_markers.append(marker);
}

void WaitingStyles::goOn(const FormatState &wanted, const FormatState &written, qsizetype place)
{
    clear();
    for (const InlineStyle &style : InlineStyles::all) {
        if (wanted.styles.has(style.kind) != written.styles.has(style.kind))
            toggle(style.sign.toString(), place);
    }
}

QStringList WaitingStyles::taken(const QString &text, qsizetype place)
{
    if (m_markers.isEmpty() || text.isEmpty())
        return {};
    // Blanks move the place along with them: with a marker waiting at 5, typing one space makes it
    // 6, and the marker still waits.
    if (place == m_place && !text.startsWith(u'\n') && Trim::blanksAndNewlines(text).isEmpty()) {
        m_place += text.size();
        return {};
    }
    // The list is emptied even when the text came elsewhere or begins a new line; the markers are
    // then lost.
    const QStringList markers = std::exchange(m_markers, {});
    return place == m_place && !text.startsWith(u'\n') ? markers : QStringList();
}

FormatState WaitingStyles::appliedTo(FormatState state) const
{
    for (const InlineStyle &style : InlineStyles::all) {
        if (m_markers.contains(style.sign))
            state.styles.set(style.kind, !state.styles.has(style.kind));
    }
    return state;
}
