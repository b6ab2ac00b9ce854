/*
 * Lays a string out as one `QTextLayout` line to learn its width, takes heights from
 * `QFontMetricsF`, and caps them by the font's pixel size for letter boxes.
 */
#include "ui/text/TextMeasure.h"

#include <QFontMetricsF>
#include <QTextLayout>

qreal TextMeasure::width(const QString &text, const QFont &font)
{
    if (text.isEmpty())
        return 0;
    QTextLayout layout(text, font);
    layout.beginLayout();
    const QTextLine line = layout.createLine();
    layout.endLayout();
    // The natural width leaves out blanks at the end.
    return line.cursorToX(int(text.size()));
}

TextMeasure::FontHeights TextMeasure::heights(const QFont &font)
{
    const QFontMetricsF metrics(font);
    return {metrics.ascent(), metrics.descent(), std::max(0.0, metrics.leading()), metrics.capHeight()};
}

TextMeasure::LetterBox TextMeasure::letterBox(const QFont &font)
{
    const FontHeights own = heights(font);
    // The font must be sized in pixels. At 20 pixels, a box reaches at most 19 above and 5 below.
    return {std::min(own.ascent, font.pixelSize() * 0.95), std::min(own.descent, font.pixelSize() * 0.25)};
}
