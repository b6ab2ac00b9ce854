#include "ui/text/PutIn.h"

#include <QList>

#include <algorithm>

bool PutIn::areLines(QStringView before, QStringView behind) const
{
    return (text.startsWith(u'\n') && (behind.isEmpty() || behind.startsWith(u'\n'))) || (text.endsWith(u'\n') && (before.isEmpty() || before.endsWith(u'\n')));
}

std::optional<bool> PutIn::isBefore(qsizetype place, const QString &now, const QString &then, const std::function<QStringView()> &textWithBoth)
{
    const qsizetype end = place + now.size();
    if ((removed == 0 && text.isEmpty()) || location + removed < place || location > end)
        return location < place;
    if (removed > 0)
        return {};
    const QStringView all = mayBeLines() ? textWithBoth() : QStringView();
    if (!mayBeLines() || !areLines(all.first(location), all.sliced(location + text.size()))) {
        // What was deleted may have stood on either side; and "a" before "nd a" may be the one behind "and ".
        if (now.isEmpty() || (location == end && (now + text).endsWith(now)))
            return {};
        return location == place || location == end ? std::optional(location == place) : std::nullopt;
    }
    const QStringView above = all.first(place), below = all.sliced(end + text.size());
    QList<PutIn> same{*this};
    if (text.startsWith(u'\n') && location + text.size() < all.size())
        same.append({location + 1, 0, text.sliced(1) + u'\n'});
    else if (text.endsWith(u'\n') && location > 0)
        same.append({location - 1, 0, u'\n' + text.chopped(1)});
    for (const PutIn &lines : same) {
        const bool isBehind = lines.location == end && lines.areLines(then.isEmpty() ? above : then, below);
        if (isBehind || (lines.location == place && lines.areLines(above, then.isEmpty() ? below : then))) {
            *this = lines;
            return !isBehind;
        }
    }
    return {};
}

bool PutIn::takesIn(qsizetype place, const QString &now, const QString &then)
{
    const auto isRoom = [](const QString &text) { return std::ranges::all_of(text, [](QChar unit) { return unit == u' ' || unit == u'-'; }); };
    if (!isRoom(now) || !isRoom(then) || text.contains(u'\n'))
        return false;
    const qsizetype above = std::max<qsizetype>(location - place, 0), below = std::max<qsizetype>(place + now.size() - location - removed, 0);
    text = now.first(above) + text + now.last(below);
    removed += above + below + then.size() - now.size();
    location -= above;
    return true;
}
