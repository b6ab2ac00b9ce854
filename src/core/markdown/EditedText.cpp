/*
 * Brings selections and edits into the form that the editing commands work with. Selections are
 * cut to the text and rounded to whole characters, lines and blocks are split from their
 * terminators, and block markers are measured. Edits near lists take a second step: the edit is
 * applied to a copy of the text, the numbers are worked out there, and both changes are folded
 * into one replacement with the selection carried along. Nothing is kept between calls, and the
 * views in the results point into the caller's text.
 */
#include "core/markdown/EditedText.h"

#include "base/Lines.h"
#include "base/Pattern.h"
#include "core/markdown/TitleLine.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace EditedText {
namespace {

// CR LF counts as one character, like a surrogate pair. In "a\r\n" offset 2 splits one; the text's
// two ends never do.
bool splitsCharacter(qsizetype offset, QStringView text)
{
    if (offset <= 0 || offset >= text.size())
        return false;
    return (text[offset].isLowSurrogate() && text[offset - 1].isHighSurrogate()) || (text[offset] == u'\n' && text[offset - 1] == u'\r');
}

/// Where a position in a list comes to lie when some lines get longer or shorter numbers: as far from its line's end.
qsizetype mapped(qsizetype position, QStringView before, QStringView after)
{
    // Both texts are walked in step, so they need the same number of lines. From "9. a\n" to "10.
    // a\n", position 3 lies 2 before the end at 5 and becomes 6 - 2 = 4, again in front of the
    // "a".
    qsizetype start = 0;
    qsizetype newStart = 0;
    while (start < before.size()) {
        const qsizetype end = Lines::paragraphBounds(before, {start, 0}).end;
        const qsizetype newEnd = Lines::paragraphBounds(after, {newStart, 0}).end;
        // A shorter number can push a position in front of its line: from "10. a" to "9. a",
        // position 0 gives 4 - 5 = -1, so the new line's start wins.
        if (position < end || end == before.size())
            return std::max(newStart, newEnd - (end - position));
        start = end;
        newStart = newEnd;
    }
    return newStart;
}

/// An edit, and the numbers of the list around it, as one replacement. `numbers`: how they have to be in the edited text.
template <typename Numbers>
EditResult withNumbers(const TextReplacement &edit, TextRange selection, QStringView text, const Numbers &numbers)
{
    // The numbers refer to the text after the edit, so `changed` and `block` are both ranges of
    // `edited`, not of `text`.
    const QString edited = edit.appliedTo(text);
    const TextRange changed{edit.range.location, edit.text.size()};
    const std::optional<TextReplacement> block = numbers(changed, edited);
    if (!block)
        return {edit, selection};

    const auto moved = [&](qsizetype position) {
        if (position < block->range.location)
            return position;
        if (position > block->range.end())
            return position + block->growth();
        const QStringView before = QStringView(edited).sliced(block->range.location, block->range.length);
        return block->range.location + mapped(position - block->range.location, before, block->text);
    };
    // The list may end before the edit does, so the replacement covers both.
    const TextRange both = changed.united(block->range);
    const QString result = block->appliedTo(edited);
    // An insertion of 4 characters at 10 and a block at 6 with length 20 that grows by 1 replace
    // 20 - 4 = 16 old characters with 21 new ones.
    return {TextReplacement{{both.location, both.length - edit.growth()},
                     result.sliced(both.location, both.length + block->growth())},
            TextRange::between(moved(selection.location), moved(selection.end()))};
}

} // namespace

Line line(qsizetype location, QStringView text)
{
    // A location outside the text is clamped and so answers the nearest line.
    const Lines::Bounds bounds = Lines::paragraphBounds(text, {std::clamp<qsizetype>(location, 0, text.size()), 0});
    return {bounds.range(), bounds.contentEnd, text.sliced(bounds.start, bounds.contentEnd - bounds.start)};
}

qsizetype leadLength(QStringView line)
{
    static const QString item = uR"([ \t]*(?:[-*+]|\d{1,9}[.)])[ \t]+(?:\[[ xX]\][ \t]+)?)"_s;
    // A quote may hold a callout's kind or a list item, and an item may hold a task box: "> - [ ]
    // x" gives 2 + 2 + 4 = 8. Marks without a blank behind them, as in "#x" or "-x", give 0.
    static const Pattern lead(
        uR"(^(?:[ \t]*#{1,6}[ \t]+|(?:[ \t]*>[ \t]?)+(?:\[![A-Za-z][A-Za-z0-9_-]*\][+-]?[ \t]*|%1)?|%1|\[\^[^\]\[\s]+\]:[ \t]?))"_s.arg(item));
    const auto match = lead.firstMatch(line);
    return match ? match->range().length : 0;
}

TextRange within(TextRange selection, QStringView text)
{
    qsizetype start = std::clamp<qsizetype>(selection.location, 0, text.size());
    qsizetype end = std::clamp<qsizetype>(selection.end(), start, text.size());
    // The end goes first, while `start` still tells a caret from a selection. A selection grows
    // around the split character; a caret steps back together with `start` and stays a caret.
    if (splitsCharacter(end, text))
        end += end > start ? 1 : -1;
    if (splitsCharacter(start, text))
        --start;
    return TextRange::between(start, end);
}

TextRange withoutTrailingLineFeeds(TextRange selection, QStringView text)
{
    while (selection.length > 0 && text[selection.end() - 1] == u'\n') {
        --selection.length;
        if (selection.length > 0 && text[selection.end() - 1] == u'\r')
            --selection.length;
    }
    return selection;
}

TextRange withoutFrontMatter(TextRange selection, QStringView text)
{
    const qsizetype end = TitleLine::frontMatterEnd(text);
    // Only a selection that truly crosses the boundary is cut; one that starts or ends exactly
    // there is returned unchanged.
    return selection.location < end && selection.end() > end ? TextRange::between(end, selection.end()) : selection;
}

bool isInFrontMatter(qsizetype position, QStringView text)
{
    return Lines::paragraphRange(text, {position, 0}).location < TitleLine::frontMatterEnd(text);
}

Block block(TextRange selection, QStringView text)
{
    const TextRange range = Lines::paragraphRange(text, selection);
    // Only the last terminator is split off: "a\nb\n" gives "a\nb" and "\n".
    const qsizetype end = Lines::paragraphBounds(text, range).contentEnd;
    return {range, text.sliced(range.location, end - range.location), text.sliced(end, range.end() - end)};
}

std::optional<TextRange> titleLine(QStringView text, bool hasTitle)
{
    if (!hasTitle)
        return {};
    const auto title = TitleLine::locate(text, TitleLine::frontMatterEnd(text));
    return title ? std::optional(title->line) : std::nullopt;
}

EditResult withNumbersInOrder(const TextReplacement &edit, TextRange selection, QStringView text, ListNumbers::Swap swap)
{
    return withNumbers(edit, selection, text, [&](TextRange, QStringView edited) { return ListNumbers::inOrder(edit, swap, text, edited); });
}
// Ends that the new text shares with the old are dropped first, so the numbering is told only the
// range that really differs.
EditResult withNumbersGoingOn(const TextReplacement &edit, TextRange selection, QStringView text) { return withNumbers(edit.withoutCommonEnds(text), selection, text, ListNumbers::with); }

} // namespace EditedText
