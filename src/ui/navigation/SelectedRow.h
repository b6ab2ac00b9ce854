#pragma once

#include "ui/theme/ControlPainting.h"
#include "ui/theme/Palette.h"

/// What the selected rows of all columns have in common.
namespace SelectedRow {

/// Between the edges of the column and the background.
inline constexpr int margin = 8;
inline constexpr qreal radius = ControlPainting::radius;

/// `emphasised`: the keyboard is there.
inline QColor background(bool emphasised) { return emphasised ? Palette::selectedContent() : Palette::selectedRowOf(1.6f)(); }

} // namespace SelectedRow
