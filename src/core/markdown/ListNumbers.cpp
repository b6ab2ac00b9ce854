/*
 * Keeps ordered lists counting when items are inserted, deleted, indented or moved. Insertion and
 * deletion walk down from the edit, item by item at one indentation, and stop at the first number
 * that doesn't fit. Changes of depth or order instead compare the lists around the edit before and
 * after it: lines are grouped by depth, and each new group gets its first number from the list
 * that its items came from. In both ways, numbers that didn't count on by one are mostly left as
 * they are. The results are replacements for the caller to apply.
 */
#include "core/markdown/ListNumbers.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/ListContinuation.h"
#include "core/markdown/MarkdownParser.h"

#include <algorithm>
#include <map>
#include <vector>

namespace {

// A line without an `item` is either indented text, which leaves the lists around it open, or,
// with `endsLists`, one that closes them at all depths.
struct BlockLine {
    TextRange range;
    std::optional<ListContinuation::Match> item = {}; ///< of a list line, quotes left out
    int level = 0;                                    ///< of the item
    bool endsLists = false;
};

/// The line at an offset if it belongs to a list: an item, or an indented line.
std::optional<BlockLine> listPart(qsizetype offset, QStringView text)
{
    const Lines::Bounds bounds = Lines::paragraphBounds(text, {offset, 0});
    const QStringView line = text.sliced(bounds.start, bounds.contentEnd - bounds.start);
    if (Trim::blanksAndNewlines(line).isEmpty())
        return {};
    const auto match = ListContinuation::match(line);
    if (match && !match->isQuote)
        return BlockLine{bounds.range(), match, MarkdownParser::level(Trim::leadingSpacesAndTabs(line))};
    // An indented quote comes here too, and counts as text inside the list.
    if (Trim::isSpaceOrTab(line.front().unicode()))
        return BlockLine{bounds.range()};
    return {};
}

using BlockLines = std::vector<BlockLine>;

BlockLines linesIn(TextRange range, QStringView text)
{
    BlockLines lines;
    for (qsizetype start = range.location; start < range.end(); start = lines.back().range.end())
        lines.push_back(listPart(start, text).value_or(BlockLine{.range = Lines::paragraphRange(text, {start, 0}), .endsLists = true}));
    return lines;
}

/// Those of the lists that go on above a line, in their order.
BlockLines listsAbove(qsizetype start, QStringView text)
{
    BlockLines lines;
    while (start > 0) {
        // The character before a line's start is the last one of the line above, so listPart()
        // reads that line.
        const auto line = listPart(start - 1, text);
        if (!line)
            break;
        start = line->range.location;
        lines.push_back(*line);
    }
    std::ranges::reverse(lines);
    return lines;
}

BlockLines listsBelow(qsizetype end, QStringView text)
{
    BlockLines lines;
    while (end < text.size()) {
        const auto line = listPart(end, text);
        if (!line)
            break;
        end = line->range.end();
        lines.push_back(*line);
    }
    return lines;
}

/// The numbered items that count together, by their lines: neighbours at one depth, with nothing but deeper lines between them.
using Group = std::vector<size_t>;

std::vector<Group> numberedGroups(const BlockLines &lines)
{
    std::vector<Group> groups;
    std::map<int, size_t> open; ///< by depth
    for (size_t i = 0; i < lines.size(); ++i) {
        if (lines[i].endsLists)
            open.clear();
        if (!lines[i].item)
            continue;
        open.erase(open.upper_bound(lines[i].level), open.end());
        if (!lines[i].item->ordered) {
            // A bullet or a task at the same depth ends the numbered list there.
            open.erase(lines[i].level);
            continue;
        }
        // The index is that of the group about to be added, and is used only if none is open at
        // this depth.
        const auto [group, isNew] = open.try_emplace(lines[i].level, groups.size());
        if (isNew)
            groups.emplace_back();
        groups[group->second].push_back(i);
    }
    return groups;
}

/// What lists were like before an edit that changed the depth of some lines, or let them change places with a neighbour.
class FormerLists {
public:
    FormerLists(const BlockLines &lines, size_t firstEdited, size_t edited, ListNumbers::Swap swap)
        : m_lines(lines), m_groups(numberedGroups(lines)), m_groupOf(lines.size()), m_start(firstEdited), m_count(edited), m_swap(swap)
    {
        for (const Group &group : m_groups) {
            // Lines that weren't ordered items keep a null pointer, which groupOf() passes on.
            for (const size_t line : group)
                m_groupOf[line] = &group;
        }
    }

    /// From which number on a group counts now; nothing where each item keeps its own, since it may be a year or a date.
    std::optional<int> firstNumber(const Group &group, const BlockLines &now) const
    {
        // `group` has places after the edit, while the former groups have places before it;
        // groupOf() translates. The neighbour in a swap counts as having stayed.
        Group stayed, came;
        for (const size_t line : group)
            (isChosen(line) ? came : stayed).push_back(line);
        // Items that stayed decide which list this is; only where there are none do the moved
        // ones.
        const Group *const list = groupOf(stayed.empty() ? came.front() : stayed.front());
        if (!list)
            return {};
        const int first = number(list->front());
        const auto isOfList = [&](size_t line) { return groupOf(line) == list; };
        // The same items, at most in another order: 1 and 2 that changed places read 2, 1 and
        // count from 1 again. A list that didn't count keeps its numbers.
        if (group.size() == list->size() && std::ranges::all_of(group, isOfList))
            return counts(*list) ? std::optional(first) : std::nullopt;
        const bool hasMoved = m_swap != ListNumbers::Swap::None;
        // Only chosen lines are here, so they have left their list for a depth of their own: the 2
        // of 1, 2, 3 becomes a 1 when it is indented.
        if (stayed.empty())
            return counts(*list) && !hasMoved ? std::optional(1) : std::nullopt;
        if (came.empty()) {
            // Nothing has come in, so there is a gap to close only if a chosen line was in this
            // list before. After the 2 of 1, 2, 3 is indented, 1 and 3 become 1 and 2. A single
            // item left over by a swap isn't enough of a list to be renumbered.
            const bool hasLeft = std::ranges::any_of(*list, [this](size_t line) { return isChosen(placeNow(line)); });
            const bool isList = stayed.size() > 1 || !hasMoved;
            return hasLeft && isList && counts(*list) && std::ranges::all_of(stayed, isOfList) ? std::optional(first) : std::nullopt;
        }
        // One item doesn't tell whether it counts, unless both begin as items do.
        const bool beginsAnew = now[came.front()].item->ordered->number == 1 || (groupOf(came.front()) && counts(*groupOf(came.front())));
        // Each list that takes items must have counted. A lone item numbered 1 is accepted as well
        // if lines were indented or outdented to it and the first of them had a 1 or came from a
        // list that counted.
        const auto takesMore = [&](size_t line) {
            const Group &host = *groupOf(line);
            return counts(host) || (!hasMoved && beginsAnew && host.size() == 1 && number(host.front()) == 1);
        };
        return std::ranges::all_of(stayed, takesMore) ? std::optional(first) : std::nullopt;
    }

private:
    bool isEdited(size_t line) const { return line >= m_start && line < m_start + m_count; }
    /// Whether somebody meant this line, by its place now, and not the neighbour that made room for it.
    bool isChosen(size_t line) const
    {
        // Lines that move up leave their neighbour in the last place of the edited ones, and lines
        // that move down leave it in the first.
        const bool isNeighbour = (m_swap == ListNumbers::Swap::Up && line == m_start + m_count - 1) || (m_swap == ListNumbers::Swap::Down && line == m_start);
        return isEdited(line) && !isNeighbour;
    }
    // A swap turns the edited lines by one place, the neighbour being a single line. With 3 lines
    // from 4 on and Swap::Up, the neighbour went from 4 to 6 and the others from 5 and 6 to 4 and
    // 5: placeBefore(4) is 4 + (0 + 1) % 3 = 5, and placeNow(4) is 4 + (0 + 2) % 3 = 6.
    size_t turned(size_t line, size_t by) const { return isEdited(line) ? m_start + (line - m_start + by) % m_count : line; }
    size_t placeBefore(size_t line) const { return m_swap == ListNumbers::Swap::None ? line : turned(line, m_swap == ListNumbers::Swap::Up ? 1 : m_count - 1); }
    size_t placeNow(size_t line) const { return m_swap == ListNumbers::Swap::None ? line : turned(line, m_swap == ListNumbers::Swap::Up ? m_count - 1 : 1); }
    const Group *groupOf(size_t line) const { return m_groupOf[placeBefore(line)]; }
    int number(size_t before) const { return m_lines[before].item->ordered->number; }
    /// Whether the list counted on by one.
    bool counts(const Group &group) const
    {
        for (size_t i = 1; i < group.size(); ++i) {
            if (number(group[i]) != number(group[i - 1]) + 1)
                return false;
        }
        // A single item proves nothing, so it doesn't count.
        return group.size() > 1;
    }

    // Only a reference: the lines must outlive this object.
    const BlockLines &m_lines;
    const std::vector<Group> m_groups;
    // These point into `m_groups`, which is const and declared before, so that it is filled first.
    std::vector<const Group *> m_groupOf; ///< by line
    const size_t m_start;
    const size_t m_count;
    const ListNumbers::Swap m_swap;
};

using Ordered = ListContinuation::Match::Ordered;

/// The items of one depth from a line on, up to the end of their list. `visit` is told each with its line, and whether to go on.
template<typename Visit>
void visitItems(qsizetype start, QStringView indent, QStringView text, const Visit &visit)
{
    while (start < text.size()) {
        const Lines::Bounds bounds = Lines::paragraphBounds(text, {start, 0});
        const QStringView line = text.sliced(start, bounds.contentEnd - start);
        const auto match = ListContinuation::match(line);
        const bool isItem = match && match->ordered && match->ordered->indent == indent;
        // The checks before the index guarantee a character there: a line that isn't blank and
        // starts with the indentation goes on behind it. Blank lines, and other markers at this
        // depth, end the walk.
        const bool isDeeper = !Trim::blanksAndNewlines(line).isEmpty() && line.startsWith(indent) && Trim::isSpaceOrTab(line[indent.size()].unicode());
        if (isItem ? !visit(*match->ordered, bounds) : !isDeeper)
            return;
        start = bounds.end;
    }
}

/// The same items with the numbers that `numberFor` answers, as long as it does.
template<typename NumberFor>
std::optional<TextReplacement> renumbered(qsizetype start, QStringView indent, QStringView text, const NumberFor &numberFor)
{
    TextReplacement result{{start, 0}, {}};
    visitItems(start, indent, text, [&](const Ordered &item, const Lines::Bounds &line) {
        const std::optional<int> number = numberFor(item, line);
        // A number beyond the largest would no longer be read as a marker. The items renumbered
        // before it stay in the result.
        if (!number || *number > ListContinuation::largestNumber)
            return false;
        // Deeper lines between two items are skipped by the walk, so they are copied here
        // unchanged.
        result.text += text.sliced(result.range.end(), line.start - result.range.end());
        result.text += ListContinuation::withNumber(text.sliced(line.start, line.end - line.start), *number);
        result.range = TextRange::between(start, line.end);
        return true;
    });
    return result.text == text.sliced(start, result.range.length) ? std::nullopt : std::optional(result);
}

/// The number of the next item above a line, which goes to that item's start.
std::optional<int> numberAbove(qsizetype &start, QStringView indent, QStringView text)
{
    while (start > 0) {
        const auto line = listPart(start - 1, text);
        if (!line)
            return {};
        start = line->range.location;
        const QStringView depth = Trim::leadingSpacesAndTabs(text.sliced(start, line->range.length));
        if (depth.size() <= indent.size())
            return line->item && line->item->ordered && depth == indent ? std::optional(line->item->ordered->number) : std::nullopt;
    }
    return {};
}

} // namespace

std::optional<TextReplacement> ListNumbers::movedUp(qsizetype start, const Ordered &expected, QStringView text)
{
    int number = expected.number;
    // With 2 expected, the items 2, 3, 7 become 3, 4 and the 7 stays, since 4 was due there.
    return renumbered(start, expected.indent, text, [&number](const Ordered &item, const Lines::Bounds &) {
        return item.number == number ? std::optional(++number) : std::nullopt;
    });
}

QList<TextReplacement> ListNumbers::without(TextRange deleted, QStringView text)
{
    const Lines::Bounds line = Lines::paragraphBounds(text, {deleted.location, 0});
    // A deletion that leaves the line's terminator takes no line away, so nothing below changes.
    if (deleted.end() < line.end)
        return {};
    std::optional<Ordered> first;
    int next = 0;
    // A line of which the beginning stays is not among the deleted ones; those start with the
    // next.
    qsizetype start = deleted.location == line.start ? line.start : line.end;
    while (start < deleted.end()) {
        const Lines::Bounds bounds = Lines::paragraphBounds(text, {start, 0});
        const auto match = ListContinuation::match(text.sliced(start, bounds.contentEnd - start));
        const auto item = match ? match->ordered : std::nullopt;
        // The outermost item sets the depth at which the numbers below are corrected. `next`
        // follows the last deleted item of that depth: when 2 and 3 go, `first` has 2 and `next`
        // is 4.
        if (item && (!first || item->indent.size() < first->indent.size()))
            first = item;
        if (item && item->indent == first->indent)
            next = item->number + 1;
        start = bounds.end;
    }
    if (!first) { // the marker of the item between has gone before
        const auto above = ListContinuation::match(text.sliced(line.start, line.contentEnd - line.start));
        if (!above || !above->ordered || deleted.location == line.start)
            return {};
        // The item is taken to have followed the one above: behind a 2 it was the 3, and the 4
        // below becomes 3.
        first = Ordered{above->ordered->indent, above->ordered->number + 1};
        next = first->number + 1;
    }
    // After whole lines, or a last line that is deleted in part, `start` is where the remaining
    // items begin. Otherwise the deletion ends right at a line's start and joins that line to the
    // one where it began, so its own marker is passed over.
    const bool endsLine = deleted.location == line.start && start == deleted.end();
    const qsizetype below = endsLine || start > deleted.end() ? start : Lines::paragraphBounds(text, {start, 0}).end;
    QList<TextReplacement> numbers;
    // `gone` is how many numbers fall away. With 2 and 3 deleted it is 4 - 2 = 2, so 4 and 5
    // become 2 and 3. The ranges refer to the text before the deletion.
    visitItems(below, first->indent, text, [&, gone = next - first->number](const Ordered &item, const Lines::Bounds &line) {
        if (item.number != next)
            return false;
        const QStringView old = text.sliced(line.start, line.end - line.start);
        numbers.append(TextReplacement{line.range(), ListContinuation::withNumber(old, next++ - gone)}.withoutCommonEnds(text));
        return true;
    });
    return numbers;
}

TextReplacement ListNumbers::withoutItem(const TextReplacement &edit, TextRange line, QStringView text)
{
    TextReplacement result = edit;
    for (const TextReplacement &number : without(line, text)) {
        // Joins the edits into one by taking in the unchanged text between them. This needs the
        // numbers in ascending order and behind the range of `edit`.
        result.text += text.sliced(result.range.end(), number.range.location - result.range.end()) % number.text;
        result.range = TextRange::between(result.range.location, number.range.end());
    }
    return result;
}

std::optional<TextReplacement> ListNumbers::with(TextRange inserted, QStringView text)
{
    const Lines::Bounds line = Lines::paragraphBounds(text, {inserted.location, 0});
    // Text put in behind a line's beginning continues that line, so the first new item can only be
    // on the next one.
    const qsizetype start = inserted.location == line.start ? line.start : line.end;
    const auto first = start < inserted.end() ? listPart(start, text) : std::nullopt;
    if (!first || !first->item || !first->item->ordered)
        return {};
    const QString indent = first->item->ordered->indent;
    std::optional<int> below;
    visitItems(start, indent, text, [&](const Ordered &item, const Lines::Bounds &line) {
        // Remembers the first item of this depth behind the insertion and stops there.
        if (line.start >= inserted.end())
            below = item.number;
        return !below;
    });
    qsizetype place = start;
    const int above = numberAbove(place, indent, text).value_or(0);
    // The list counted if the item below followed the one above. Without one below, the two above
    // must follow each other; the second call goes on from `place`, where the first one stopped. A
    // lone 1 above is enough, as the missing number before it is taken as 0.
    const bool counts = below ? *below == above + 1 : above > 0 && numberAbove(place, indent, text).value_or(0) == above - 1;
    if (!counts)
        return {};
    // New items are numbered whatever they say, those below only while they count on. With 1
    // above, 5 put in, and 2 and 3 below, the result is 2, 3, 4. `old` advances only below the
    // insertion, since the comparison isn't reached before.
    int next = above + 1, old = next;
    return renumbered(start, indent, text, [&](const Ordered &item, const Lines::Bounds &line) {
        return line.start < inserted.end() || item.number == old++ ? std::optional(next++) : std::nullopt;
    });
}

std::optional<TextReplacement> ListNumbers::inOrder(const TextReplacement &edit, Swap swap, QStringView before, QStringView after)
{
    const TextRange old = Lines::paragraphRange(before, edit.range);
    const TextRange edited = Lines::paragraphRange(after, {edit.range.location, edit.text.size()});
    // What is above the edit has the same offsets in both texts, so it can be read from `before`;
    // what is below is read from `after`, where the result applies.
    const BlockLines above = listsAbove(old.location, before), oldLines = linesIn(old, before), newLines = linesIn(edited, after);
    const BlockLines below = listsBelow(edited.end(), after);
    // Lines are matched by their index, which needs the same number of them before and after.
    if (oldLines.size() != newLines.size() || newLines.empty())
        return {};
    const auto whole = [&](const BlockLines &inside) {
        BlockLines lines = above;
        lines.insert(lines.end(), inside.begin(), inside.end());
        lines.insert(lines.end(), below.begin(), below.end());
        return lines;
    };
    // In `former` the ranges below the edit belong to `after`, but FormerLists reads only items
    // and levels.
    const BlockLines former = whole(oldLines), lines = whole(newLines);
    const FormerLists lists(former, above.size(), newLines.size(), swap);
    std::map<size_t, int> numbers; ///< by line
    for (const Group &group : numberedGroups(lines)) {
        const auto first = lists.firstNumber(group, lines);
        for (size_t i = 0; first && i < group.size(); ++i) {
            // Added in 64 bits and capped, so that a list near the largest number neither
            // overflows nor loses its markers.
            const int number = int(std::min<qint64>(*first + qint64(i), ListContinuation::largestNumber));
            if (number != lines[group[i]].item->ordered->number)
                numbers.emplace(group[i], number);
        }
    }
    if (numbers.empty())
        return {};
    // The map is sorted by line, so its ends are the first and the last line to change. The
    // replacement covers all between them, and lines with a right number are copied.
    const size_t first = numbers.begin()->first, last = numbers.rbegin()->first;
    TextReplacement result{TextRange::between(lines[first].range.location, lines[last].range.end()), {}};
    for (size_t i = first; i <= last; ++i) {
        const QStringView line = after.sliced(lines[i].range.location, lines[i].range.length);
        const auto number = numbers.find(i);
        result.text += number == numbers.end() ? line.toString() : ListContinuation::withNumber(line, number->second);
    }
    return result;
}
