#pragma once

#include "base/Choices.h"

#include <QPoint>
#include <QRect>

#include <optional>

/// Where the tiles of the gallery stand. They grow a little to fill the width.
class TileGrid {
public:
    TileGrid() = default;
    TileGrid(TileSize size, int width, int count);

    int count() const { return m_count; }
    int columns() const { return m_columns; }
    int height() const;
    /// Of the picture's box at the top of each tile; name and date stand below it.
    int boxHeight() const { return m_boxHeight; }

    QRect tile(int index) const;
    /// -1 between and beside them.
    int tileAt(QPoint point) const;
    /// The tiles that reach into a stretch: those from `first` to before `end`.
    struct Tiles {
        int first = 0;
        int end = 0;
    };
    Tiles between(int top, int bottom) const;

    /// Where an arrow key leads: `by` is 1 or a whole row, below zero for backwards. Nothing when it leads nowhere; from below a
    /// short last row's end to its last tile.
    static std::optional<int> step(std::optional<int> from, int by, int count);

private:
    QSize m_tile;
    int m_boxHeight = 0;
    int m_columns = 1;
    int m_count = 0;
};
