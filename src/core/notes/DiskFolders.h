#pragma once

#include <QStringView>

#include <algorithm>
#include <array>

/// Folders that systems keep on each disk for themselves. Where somebody has opened a whole stick, they hold no notes.
inline bool isOfDisk(QStringView name)
{
    static constexpr std::array names{"$recycle.bin", "system volume information", "$winreagent", "lost+found", "lost.dir", "found.000"};
    return std::ranges::any_of(names, [name](const char *known) { return name.compare(QLatin1StringView(known), Qt::CaseInsensitive) == 0; });
}
