#pragma once

#include "base/TextRange.h"

#include <QFont>
#include <QStringView>

/// Letters that stand side by side whatever their neighbours are. Shaping takes three quarters of the time of a layout, and they
/// need none.
namespace LoneLetters {

/// Ideographs, kana and full-width signs stand in squares of one size, each as its own glyph. (What fonts kern in kana is meant for
/// proportional type.) Not so the halves of a tall repeat mark, accents, and what the font can't know.
bool standsAlone(QChar unit);
/// The stretch of characters from `start` on that all stand alone, or all don't. `alone`: what stands before it, then what it is.
TextRange nextStretch(QStringView text, qsizetype start, bool &alone);
/// The font without shaping.
QFont unshaped(const QFont &font);

} // namespace LoneLetters
