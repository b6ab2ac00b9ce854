#pragma once

#include <QFont>
#include <QList>
#include <QStringView>
#include <QTextLayout>

/// In faces for Japanese, § and † stand in squares, as kanji do: between Latin letters they would have gaps on both sides.
namespace LatinSigns {

/// Whether nothing in the text stands in a square.
bool isLatin(QStringView text);
/// For these signs in such a text: the faces of `font` that are made for Latin letters. They count from `start`.
QList<QTextLayout::FormatRange> fonts(QStringView text, const QFont &font, qsizetype start = 0);

} // namespace LatinSigns
