#include "ui/writing/WaitingStyles.h"

#include "base/Trim.h"

#include <QStringBuilder>

using namespace Qt::StringLiterals;

void WaitingStyles::toggle(const QString &marker, qsizetype place)
{
    if (std::exchange(m_place, place) != place)
        m_markers.clear();
    if (m_markers.removeAll(marker) > 0)
        return;
    // Code takes no other style.
    if (marker == u"`")
        m_markers.clear();
    else
        m_markers.removeAll(u"`"_s);
    m_markers.append(marker);
}

WaitingStyles::Styled WaitingStyles::taken(const QString &text, qsizetype place)
{
    if (m_markers.isEmpty() || text.isEmpty())
        return {text};
    if (place == m_place && !text.startsWith(u'\n') && Trim::blanksAndNewlines(text).isEmpty()) {
        m_place += text.size();
        return {text};
    }
    const QStringList markers = std::exchange(m_markers, {});
    if (place != m_place || text.startsWith(u'\n'))
        return {text};
    QString opening, closing;
    for (const QString &marker : markers) {
        opening += marker;
        closing.prepend(marker);
    }
    const QStringView core = Trim::spacesAndTabs(text);
    const qsizetype lead = Trim::leadingSpacesAndTabs(text).size();
    const QStringView trail = QStringView(text).sliced(lead + core.size());
    return {text.first(lead) % opening % core % closing % trail, trail.isEmpty() ? closing.size() : 0};
}

FormatState WaitingStyles::appliedTo(FormatState state) const
{
    const std::pair<QString, bool FormatState::*> styles[] = {
        {u"**"_s, &FormatState::bold}, {u"*"_s, &FormatState::italic}, {u"~~"_s, &FormatState::strikethrough},
        {u"=="_s, &FormatState::highlight}, {u"`"_s, &FormatState::inlineCode},
    };
    for (const auto &[marker, isOn] : styles) {
        if (m_markers.contains(marker))
            state.*isOn = !(state.*isOn);
    }
    return state;
}
