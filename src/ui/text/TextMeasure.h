#pragma once

#include <QFont>
#include <QString>

/// Measures text as this layer lays it out: the font metrics classes answer otherwise.
namespace TextMeasure {

qreal width(const QString &text, const QFont &font);

struct FontHeights {
    qreal ascent = 0;
    qreal descent = 0; ///< Positive.
    qreal leading = 0;
    qreal capHeight = 0;

    qreal lineHeight() const { return ascent + descent + leading; }
};
/// Of the font itself, whatever fonts stand in for missing characters.
FontHeights heights(const QFont &font);

/// How far boxes and bars reach above and below the baseline. Fonts with kanji call themselves far taller than their
/// letters: a box that high would touch the next line's.
struct LetterBox {
    qreal above = 0;
    qreal below = 0;
};
LetterBox letterBox(const QFont &font);

} // namespace TextMeasure
