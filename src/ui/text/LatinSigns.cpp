/*
 * Finds runs of § ¶ † ‡ and gives each a format with the font's families minus those with " CJK "
 * in their names; without such signs, or without a family left, there are no formats.
 */
#include "ui/text/LatinSigns.h"

#include "ui/text/LoneLetters.h"

#include <algorithm>

namespace {

bool isSquare(QChar unit) { return unit == u'§' || unit == u'¶' || unit == u'†' || unit == u'‡'; }

} // namespace

bool LatinSigns::isLatin(QStringView text) { return std::none_of(text.begin(), text.end(), LoneLetters::standsAlone); }

QList<QTextLayout::FormatRange> LatinSigns::fonts(QStringView text, const QFont &font, qsizetype start)
{
    QList<QTextLayout::FormatRange> fonts;
    auto sign = std::ranges::find_if(text, isSquare);
    if (sign == text.end())
        return fonts;
    QStringList families = font.styleHint() == QFont::Monospace ? QStringList() : font.families(); // there, kanji are as wide as two letters
    families.removeIf([](const QString &family) { return family.contains(QLatin1StringView(" CJK ")); });
    if (families.isEmpty())
        return fonts;
    QTextCharFormat format;
    format.setFontFamilies(families);
    while (sign != text.end()) {
        // Neighbouring signs share a format: in "a§§b" with `start` 10, one range begins at 11 and
        // is 2 long.
        const auto end = std::find_if_not(sign, text.end(), isSquare);
        fonts.append({int(start + (sign - text.begin())), int(end - sign), format});
        sign = std::find_if(end, text.end(), isSquare);
    }
    return fonts;
}
