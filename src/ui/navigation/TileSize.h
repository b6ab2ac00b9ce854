#pragma once

#include <QString>

#include <array>

/// How large the files in the gallery are shown: the user's choice.
enum class TileSize { Small, Medium, Large };

namespace TileSizes {

/// In the order of menus.
inline constexpr std::array all{TileSize::Small, TileSize::Medium, TileSize::Large};
/// As shown.
QString label(TileSize size);

TileSize chosen();
void choose(TileSize size);

} // namespace TileSizes
