#include "ui/writing/WaitingStyles.h"

#include "base/Trim.h"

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

QStringList WaitingStyles::taken(const QString &text, qsizetype place)
{
    if (m_markers.isEmpty() || text.isEmpty())
        return {};
    if (place == m_place && !text.startsWith(u'\n') && Trim::blanksAndNewlines(text).isEmpty()) {
        m_place += text.size();
        return {};
    }
    const QStringList markers = std::exchange(m_markers, {});
    return place == m_place && !text.startsWith(u'\n') ? markers : QStringList();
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
