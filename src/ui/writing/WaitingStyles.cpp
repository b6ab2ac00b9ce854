#include "ui/writing/WaitingStyles.h"

#include "base/Trim.h"

using namespace Qt::StringLiterals;

namespace {

struct Style {
    QString marker;
    bool FormatState::*isOn;
};

const QList<Style> &allStyles()
{
    static const QList<Style> styles{{u"**"_s, &FormatState::bold}, {u"*"_s, &FormatState::italic}, {u"~~"_s, &FormatState::strikethrough},
                                     {u"=="_s, &FormatState::highlight}, {u"`"_s, &FormatState::inlineCode}};
    return styles;
}

} // namespace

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

void WaitingStyles::goOn(const FormatState &wanted, const FormatState &written, qsizetype place)
{
    clear();
    for (const auto &[marker, isOn] : allStyles()) {
        if (wanted.*isOn != written.*isOn)
            toggle(marker, place);
    }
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
    for (const auto &[marker, isOn] : allStyles()) {
        if (m_markers.contains(marker))
            state.*isOn = !(state.*isOn);
    }
    return state;
}
