/*
 * Tells from the name alone, without looking at the disk, whether a folder counts as one document.
 */
#include "core/notes/Packages.h"

#include <algorithm>
#include <array>

using namespace Qt::StringLiterals;

bool Packages::isPackageName(QStringView name)
{
    static constexpr std::array endings{".app"_L1, ".bundle"_L1, ".framework"_L1, ".rtfd"_L1, ".textbundle"_L1, ".pages"_L1,
                                        ".numbers"_L1, ".key"_L1, ".photoslibrary"_L1};
    // Case doesn't matter: "Draft.RTFD" counts like "Draft.rtfd".
    return std::any_of(endings.begin(), endings.end(), [name](QLatin1StringView ending) {
        return name.endsWith(ending, Qt::CaseInsensitive);
    });
}
