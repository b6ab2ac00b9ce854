/*
 * Translates the tile sizes to the text that is kept in the settings and to the label that is
 * shown, and reads the kept one back.
 */
#include "ui/navigation/TileSize.h"

#include "base/AppSettings.h"
#include "base/InterfaceText.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// `choose` writes these and `chosen` looks for them: with another spelling, a choice kept earlier
// would be read as Medium.
QString name(TileSize size)
{
    switch (size) {
    case TileSize::Small: return u"small"_s;
    case TileSize::Medium: return u"medium"_s;
    case TileSize::Large: return u"large"_s;
    }
    return {};
}

} // namespace

QString TileSizes::label(TileSize size)
{
    switch (size) {
    case TileSize::Small: return interfaceText(u"小");
    case TileSize::Medium: return interfaceText(u"中");
    case TileSize::Large: return interfaceText(u"大");
    }
    return {};
}

TileSize TileSizes::chosen()
{
    const auto size = std::ranges::find(all, AppSettings::thumbnailSize.value(), &name);
    return size == all.end() ? TileSize::Medium : *size;
}

void TileSizes::choose(TileSize size) { AppSettings::thumbnailSize.set(name(size)); }
