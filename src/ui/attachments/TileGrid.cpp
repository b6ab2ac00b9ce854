/*
 * Computes where equal tiles stand from the width and their count, without keeping a rectangle for
 * each. The constructor fixes the columns and the tile size; positions, the total height and the
 * tiles in a vertical stretch follow by division.
 */
#include "ui/attachments/TileGrid.h"

#include <algorithm>

namespace {

constexpr int margin = 24;
constexpr int columnGap = 16;
constexpr int rowGap = 20;
/// For name and date.
constexpr int textHeight = 42;

struct Measures {
    int leastWidth, boxHeight;
};

Measures measures(TileSize size)
{
    switch (size) {
    case TileSize::Small: return {112, 96};
    case TileSize::Medium: return {160, 136};
    case TileSize::Large: return {224, 192};
    }
    return {};
}

} // namespace

TileGrid::TileGrid(TileSize size, int width, int count) : m_count(count)
{
    const auto [leastWidth, boxHeight] = measures(size);
    const int room = std::max(leastWidth, width - 2 * margin);
    // n columns have n - 1 gaps, so one gap is added to both sides of the division. Small at width
    // 600: room is 552, (552 + 16) / 128 gives 4 columns, each (552 - 3 * 16) / 4 = 126 wide.
    m_columns = (room + columnGap) / (leastWidth + columnGap);
    m_boxHeight = boxHeight;
    m_tile = {(room - (m_columns - 1) * columnGap) / m_columns, boxHeight + textHeight};
}

int TileGrid::height() const
{
    const int rows = (m_count + m_columns - 1) / m_columns;
    return rows == 0 ? 0 : 2 * margin + rows * (m_tile.height() + rowGap) - rowGap;
}

QRect TileGrid::tile(int index) const
{
    const QPoint place(index % m_columns * (m_tile.width() + columnGap), index / m_columns * (m_tile.height() + rowGap));
    return {QPoint(margin, margin) + place, m_tile};
}

int TileGrid::tileAt(QPoint point) const
{
    // One pixel high, so at most one row is looked through, and none when the point lies between
    // rows.
    const Tiles tiles = between(point.y(), point.y() + 1);
    for (int index = tiles.first; index < tiles.end; ++index) {
        if (tile(index).contains(point))
            return index;
    }
    return -1;
}

TileGrid::Tiles TileGrid::between(int top, int bottom) const
{
    const int step = m_tile.height() + rowGap;
    if (m_count == 0 || bottom <= margin)
        return {};
    // The added gap skips a row as soon as only the gap below it is reached. Small has a step of
    // 158: its first row ends before 162, and (162 - 24 + 20) / 158 = 1.
    const int firstRow = std::max(0, top - margin + rowGap) / step;
    const int lastRow = (bottom - margin - 1) / step;
    return {std::min(m_count, firstRow * m_columns), std::min(m_count, (lastRow + 1) * m_columns)};
}

std::optional<int> TileGrid::step(std::optional<int> from, int by, int count)
{
    if (count <= 0)
        return {};
    if (!from)
        return 0;
    const int next = *from + by;
    if (next < 0)
        return {};
    if (next < count)
        return next;
    // With 4 columns and 10 tiles, down from 7 would be 11. Row 1 is above the last row, 2, so it
    // leads to 9; from 8 it leads nowhere.
    const bool isAboveLastRow = by > 1 && *from / by < (count - 1) / by;
    return isAboveLastRow ? std::optional(count - 1) : std::nullopt;
}
