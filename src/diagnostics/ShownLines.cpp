/*
 * Finds a place by the text that stands there and asks the layout for its line or style. Both
 * look-ups throw Missing when they fail, so callers should be inside a check.
 */
#include "diagnostics/ShownLines.h"

#include "diagnostics/SelfTest.h"

namespace {

qsizetype placeOf(const TextFlow &flow, const QString &part)
{
    const qsizetype place = flow.store().text().indexOf(part);
    return place < 0 ? throw SelfTest::Missing(part) : place;
}

} // namespace

TextFlow::PlacedLine ShownLines::with(TextFlow &flow, const QString &part, qsizetype behind)
{
    return SelfTest::found(flow.lineFor(placeOf(flow, part) + behind), part);
}

CharStyle ShownLines::style(TextFlow &flow, const QString &part, qsizetype behind)
{
    const TextFlow::PlacedLine line = with(flow, part, behind);
    // styleAt counts from the start of the line, so the line's own offset is taken off: place 5 in
    // a line that starts at 4 is its character 1.
    return line->paragraph().styleAt(placeOf(flow, part) + behind - line.range.location);
}
