/*
 * Fits the range of a deletion to code fences and line markers before anything is deleted. One
 * function splits a range into parts around fences that have to stay, one finds lines that go with
 * their markers, and one adds the marker of a line that is joined. They only compute ranges and
 * leave the text alone.
 */
#include "ui/note-editor/DeletedRanges.h"

#include "ui/note-editor/LineBlocks.h"
#include "ui/note-editor/SelectionRules.h"

using LineBlocks::closedCodeBlock;

namespace DeletedRanges {

QList<TextRange> partsBesideCode(const EditorContext &context, TextRange range)
{
    const StructureLines &lines = context.lines.lines();
    const qsizetype first = context.lines.lineIndex(range.location), last = context.lines.lineIndex(range.end());
    const auto begun = closedCodeBlock(context.lines.structure(), first), ended = closedCodeBlock(context.lines.structure(), last);
    // No block is cut into on one side only, so the range stays in one piece.
    if (begun == ended)
        return {LineBlocks::withoutHalfFences(context.lines.structure(), range)};
    QList<TextRange> parts;
    qsizetype start = range.location, end = range.end();
    // If the range begins before any of the code, the opening fence goes with it.
    if (begun && start <= lines[begun->first + 1].start) {
        start = lines[begun->first].start;
    } else if (begun) {
        // Otherwise the code from here to the last line is a part of its own, and the rest resumes
        // behind the closing fence. The maximum keeps the part from running backwards when the
        // range begins on that fence.
        parts += TextRange::between(start, std::max(start, lines[begun->last - 1].contentEnd()));
        start = lines[begun->last].end();
    }
    std::optional<TextRange> tail;
    // All the code is covered, so the closing fence goes as well.
    if (ended && last > ended->first && end >= lines[ended->last - 1].contentEnd()) {
        end = lines[ended->last].contentEnd();
    } else if (ended && (last > ended->first || begun || start > SelectionRules::textStart(context, lines[first]))) {
        // Some code stays: what goes of it becomes the last part, and the part before it stops
        // ahead of the line break above the opening fence, which therefore keeps its own line.
        const qsizetype code = lines[ended->first + 1].start;
        tail = TextRange::between(code, std::max(code, end));
        end = std::max(start, lines[ended->first - 1].contentEnd());
    }
    if (!parts.isEmpty() && !tail && end <= SelectionRules::textStart(context, lines[last]))
        end = std::min(end, lines[last].start); // whose marker stays with its text
    // An empty part is left out unless it is the first, so callers get at least one.
    if (parts.isEmpty() || end > start)
        parts += TextRange::between(start, end);
    if (tail && !tail->isEmpty())
        parts += *tail;
    return parts;
}

std::optional<TextRange> wholeLines(const EditorContext &context, TextRange range)
{
    if (range.end() > context.store.length())
        return {};
    const StructureLine &first = context.lines.lineAt(range.location), &last = context.lines.lineAt(range.end());
    const qsizetype text = SelectionRules::textStart(context, first);
    // Concerns only a range over several lines that begins where the first one's text does; the
    // title is exempt.
    if (first.start == last.start || !SelectionRules::isAtTextStart(context, first, range.location) || context.lines.isTitle(first))
        return {};
    // If neither line has a marker, there is none to care for.
    const qsizetype lastText = SelectionRules::textStart(context, last);
    if (text == first.start && lastText == last.start)
        return {};
    // A text that joins an empty item becomes its text.
    if (range == TextRange::between(first.contentEnd(), last.start) && text > first.start && lastText == last.start)
        return {};
    // List items count as one kind, whatever their sort.
    const bool isAlike = first.kind.type == last.kind.type || (first.kind.isListItem() && last.kind.isListItem());
    // From the text of "# A" to the end of "- b", the item's marker goes, too, as all its text
    // does and the kinds differ. If some of "b" is left, the range ends before the marker.
    const bool goesToo = !isAlike && lastText < range.end() && range.end() == last.contentEnd();
    return TextRange::between(first.start, goesToo ? lastText : last.start);
}

TextRange withJoinedMarker(const EditorContext &context, TextRange range)
{
    const StructureLine first = context.lines.lineAt(range.location), last = context.lines.lineAt(range.end());
    // A range from the very start of a line leaves nothing there to be joined, so the marker of
    // the last line can stay.
    if (first.start == last.start || range.location <= first.start || context.lines.isTitle(last) || context.reveal.drawnBlock(last))
        return range;
    // Only ever extends the range: an end within the marker moves behind it, one in the text
    // stays.
    return TextRange::between(range.location, std::max(range.end(), SelectionRules::textStart(context, last)));
}

} // namespace DeletedRanges
