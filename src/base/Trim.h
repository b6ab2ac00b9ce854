#pragma once

#include <QStringView>

/// The three meanings of "white space at the ends" that notes need. `QString::trimmed` is a fourth and is not used for notes.
namespace Trim {

/// U+0020 and U+0009 only.
constexpr bool isSpaceOrTab(char16_t unit) { return unit == u' ' || unit == u'\t'; }
/// Tab and every Unicode space separator (U+3000 and U+00A0 among them), without line breaks.
bool isBlank(char16_t unit);
/// Everything that ends a line: LF, VT, FF, CR, U+0085, U+2028, U+2029.
constexpr bool isNewline(char16_t unit)
{
    return (unit >= u'\n' && unit <= u'\r') || unit == u'\u0085' || unit == u'\u2028' || unit == u'\u2029';
}

QStringView spacesAndTabs(QStringView text);
/// The run of spaces and tabs that the text begins with.
QStringView leadingSpacesAndTabs(QStringView text);
QStringView blanks(QStringView text);
QStringView blanksAndNewlines(QStringView text);

} // namespace Trim
