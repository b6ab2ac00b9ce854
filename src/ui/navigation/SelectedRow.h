#pragma once

#include "ui/theme/ControlPainting.h"
#include "ui/theme/Palette.h"

/// What the selected rows of all columns have in common.
namespace SelectedRow {

/// Between the edges of the column and the background.
inline constexpr int margin = 8;
inline constexpr qreal radius = ControlPainting::radius;

/// `emphasised`: the keyboard is there. Elsewhere the same colour steps back.
inline QColor background(bool emphasised)
{
    QColor colour = Palette::selectedContent();
    colour.setAlphaF(emphasised ? 1 : 0.22f);
    return colour;
}

/// Another row that something is about to happen to.
inline void mark(QPainter &painter, const QRectF &rect, float strength)
{
    ControlPainting::box(painter, rect, 8, Palette::accent.faded(strength)(), Palette::accent.faded(0.45f)());
}

} // namespace SelectedRow
