/*
 * Works out new list numbers before a deletion and writes them after it, with places that stay
 * right in between.
 */
#include "ui/note-editor/FollowingNumbers.h"

#include "core/markdown/ListNumbers.h"
#include "ui/note-editor/DeletedRanges.h"
#include "ui/text/TextSurface.h"

QList<TextReplacement> FollowingNumbers::without(const EditorContext &context, TextRange range)
{
    if (range.isEmpty() || context.store.hasMarkedText() || context.lines.lineAt(range.location).codeBlock)
        return {};
    const TextRange lines = DeletedRanges::wholeLines(context, range).value_or(range);
    QList<TextReplacement> numbers = ListNumbers::without(lines, context.store.text());
    const qsizetype lastEnd = context.lines.lineAt(range.end()).end();
    // In a text of 100 with 10 to 20 deleted and the last line ending at 25, a number at 21 moves
    // to 11, and one at 40 becomes -60.
    for (TextReplacement &number : numbers)
        number.range.location -= number.range.location < lastEnd ? lines.length : context.store.length();
    return numbers;
}

void FollowingNumbers::write(TextSurface &surface, const QList<TextReplacement> &numbers)
{
    for (const TextReplacement &number : numbers) {
        // A negative place counts from the end: -60 in the remaining 90 is 30.
        const TextRange place = number.range.shifted(number.range.location < 0 ? surface.text().size() : 0), selection = surface.selectedRange();
        // With its selection the change is the editor's own: another one would end what is being composed.
        surface.changeText(place, number.text, selection.shifted(place.end() <= selection.location ? number.text.size() - place.length : 0));
    }
}
