/*
 * Tells white space apart and cuts it off the ends of text. The trimming functions share one loop
 * and differ in the predicate they hand it. They copy nothing: each result is a view that is valid
 * only as long as the caller's text.
 */
#include "base/Trim.h"

#include <QChar>

namespace {

template <typename Predicate>
QStringView trimmed(QStringView text, Predicate isWhite)
{
    qsizetype start = 0;
    qsizetype end = text.size();
    while (start < end && isWhite(text[start].unicode()))
        ++start;
    // Text of nothing but white space has `start` at `end` already, so it gives an empty view.
    while (end > start && isWhite(text[end - 1].unicode()))
        --end;
    return text.sliced(start, end - start);
}

} // namespace

bool Trim::isBlank(char16_t unit)
{
    if (unit < 0x80)
        return isSpaceOrTab(unit);
    return QChar::category(unit) == QChar::Separator_Space;
}

QStringView Trim::spacesAndTabs(QStringView text)
{
    return trimmed(text, isSpaceOrTab);
}

QStringView Trim::leadingSpacesAndTabs(QStringView text)
{
    qsizetype length = 0;
    while (length < text.size() && isSpaceOrTab(text[length].unicode()))
        ++length;
    return text.first(length);
}

QStringView Trim::blanks(QStringView text)
{
    return trimmed(text, isBlank);
}

QStringView Trim::blanksAndNewlines(QStringView text)
{
    return trimmed(text, [](char16_t unit) { return isBlank(unit) || isNewline(unit); });
}
