#pragma once

#include "core/colour/ThemeColors.h"

#include <QStringList>

/// A report of the colours that follow from a few seeds, for the browser.
namespace PaletteSheet {

/// The whole document.
QString html(const ThemeColors::Seeds &seeds);

/// "--palette-sheet FILE [SEEDS]". Answers the exit status.
int run(const QStringList &operands);

} // namespace PaletteSheet
