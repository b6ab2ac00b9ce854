/*
 * Works out where a table's vertical lines stand, and widens a range of text to the pipe table
 * around it.
 */
#include "core/markdown/EditorAttributes.h"

#include "base/Lines.h"
#include "base/Trim.h"

namespace {

constexpr qreal cellPadding = 12;

bool isTableLine(QStringView text, TextRange line)
{
    return Trim::spacesAndTabs(text.sliced(line.location, line.length)).startsWith(u'|');
}

} // namespace

// The first edge is 0 whatever the first start is: starts of 12, 100 and 200 give edges at 0, 88
// and 188.
EditorAttributes::TableGrid EditorAttributes::TableGrid::fromStarts(const QList<qreal> &starts)
{
    TableGrid grid{{0}};
    for (qsizetype column = 1; column < starts.size(); ++column)
        grid.edges.append(starts[column] - cellPadding);
    return grid;
}

TextRange EditorAttributes::TableGrid::expand(TextRange range, QStringView text)
{
    if (range.location >= text.size())
        return range;
    const TextRange first = Lines::lineRange(text, {range.location, 0});
    if (!isTableLine(text, first))
        return range;

    qsizetype start = first.location;
    // `start - 1` lies on the line above.
    while (start > 0) {
        const TextRange above = Lines::lineRange(text, {start - 1, 0});
        if (!isTableLine(text, above))
            break;
        start = above.location;
    }
    // An end in the middle of a table line is carried to that line's end by the first round.
    qsizetype end = range.end();
    while (end < text.size()) {
        const TextRange below = Lines::lineRange(text, {end, 0});
        if (!isTableLine(text, below))
            break;
        end = below.end();
    }
    return TextRange::between(start, end);
}
