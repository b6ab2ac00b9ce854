/*
 * Reads the quote markers at a line's start, then looks for a list marker behind them. Offsets in
 * the result count from the start of the range, and a line without a list item still gives its
 * nesting.
 */
#include "core/markdown/QuoteNesting.h"

#include "base/Trim.h"

using Trim::isSpaceOrTab;

std::optional<QuoteNesting::Parsed> QuoteNesting::parse(QStringView text, TextRange range)
{
    const QStringView line = text.sliced(range.location, range.length);
    // Gives 0 behind the line's end, so the checks below may look ahead freely.
    const auto unit = [line](qsizetype offset) { return offset < line.size() ? line[offset].unicode() : u'\0'; };
    if (unit(0) != u'>')
        return {};
    // The head of a callout may do without the space.
    if (unit(1) == u'[' && unit(2) == u'!')
        return Parsed{{.markersLength = 1}, 1};
    if (unit(1) != u' ')
        return {};

    QuoteNesting nesting{.markersLength = 2};
    while (unit(nesting.markersLength) == u'>') {
        // Only the last marker may lack its space: "> >" has depth 2 and length 3.
        const bool endsLine = nesting.markersLength + 1 == line.size();
        if (!endsLine && unit(nesting.markersLength + 1) != u' ')
            break;
        ++nesting.depth;
        nesting.markersLength += endsLine ? 1 : 2;
    }

    qsizetype mark = nesting.markersLength;
    int tabs = 0;
    int spaces = 0;
    for (; isSpaceOrTab(unit(mark)); ++mark)
        ++(unit(mark) == u'\t' ? tabs : spaces);
    qsizetype delimiter = mark;
    while (unit(delimiter) >= u'0' && unit(delimiter) <= u'9')
        ++delimiter;
    const bool isBullet = unit(mark) == u'-' || unit(mark) == u'+' || unit(mark) == u'*';
    const bool isOrdered = delimiter > mark && (unit(delimiter) == u'.' || unit(delimiter) == u')');
    // For a bullet, `delimiter` still equals `mark`, so both kinds test the unit behind their
    // marker. "> 12. a" gives 6 as `marker`.
    if (!(isBullet || isOrdered) || !isSpaceOrTab(unit(delimiter + 1)))
        return Parsed{nesting, nesting.markersLength};
    nesting.list = isBullet ? List::Bullet : List::Ordered;
    nesting.listMarkStart = mark;
    nesting.listLevel = tabs + spaces / 2;
    return Parsed{nesting, delimiter + 2};
}
