/*
 * Splits text into stretches by whether their letters need shaping, and keeps unshaped copies of
 * fonts. Stretches are found front to back, as `alone` carries over from one to the next. Letters
 * are judged by single UTF-16 units, so surrogate pairs always count as shaped.
 */
#include "ui/text/LoneLetters.h"

#include <QHash>

namespace {

/// Accents, variation selectors and joiners change the character before them.
bool joinsPrevious(char16_t unit)
{
    // A high surrogate counts too: it may begin a variation selector beyond the 16-bit range.
    return unit == 0x200d || unit == 0x3099 || unit == 0x309a || QChar::isHighSurrogate(unit) || QChar::isMark(unit);
}

/// Digits, blanks and signs go with what stands before them.
bool isNeutral(char16_t unit)
{
    return unit < 0x80 && !(unit >= 'a' && unit <= 'z') && !(unit >= 'A' && unit <= 'Z');
}

} // namespace

bool LoneLetters::standsAlone(QChar letter)
{
    const char16_t unit = letter.unicode();
    const bool isSquare = (unit >= 0x3000 && unit <= 0x9fff && !(unit >= 0x302a && unit <= 0x302f)
                           && !(unit >= 0x3033 && unit <= 0x3035) && unit != 0x3099 && unit != 0x309a)
        || (unit >= 0xf900 && unit <= 0xfaff) || (unit >= 0xff01 && unit <= 0xff60);
    return isSquare && QChar::isPrint(unit);
}

TextRange LoneLetters::nextStretch(QStringView text, qsizetype start, bool &alone)
{
    const auto belongs = [&](qsizetype i) {
        const char16_t unit = text[i].unicode();
        return isNeutral(unit) || standsAlone(text[i]) == alone;
    };
    // `start` must lie within the text. A neutral first character leaves `alone` as passed in.
    if (!isNeutral(text[start].unicode()))
        alone = standsAlone(text[start]);
    qsizetype end = start + 1;
    if (alone && end < text.size() && joinsPrevious(text[end].unicode()))
        alone = false;
    while (end < text.size() && belongs(end))
        ++end;
    // The last letter goes with its accent: of か, き, U+3099 only か is returned, and the next call
    // starts at き and turns `alone` off.
    if (alone && end < text.size() && end > start + 1 && joinsPrevious(text[end].unicode()))
        --end;
    return TextRange::between(start, end);
}

QFont LoneLetters::unshaped(const QFont &font)
{
    static QHash<QFont, QFont> known;
    if (const auto found = known.constFind(font); found != known.constEnd())
        return *found;
    // Keeps the cache bounded; fonts are returned by value, so clearing it harms no earlier
    // result.
    if (known.size() > 200)
        known.clear();
    QFont plain = font;
    plain.setStyleStrategy(QFont::StyleStrategy(font.styleStrategy() | QFont::PreferNoShaping));
    return *known.insert(font, plain);
}
