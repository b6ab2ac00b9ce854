#include "core/markdown/ListNumbers.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/ListContinuation.h"
#include "core/markdown/MarkdownParser.h"

#include <algorithm>
#include <map>
#include <vector>

namespace {

struct BlockLine {
    TextRange range;
    std::optional<ListContinuation::Match> item; ///< of a list line, quotes left out
    int number = 0;                              ///< that it should carry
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
        return BlockLine{bounds.range(), match};
    if (Trim::isSpaceOrTab(line.front().unicode()))
        return BlockLine{bounds.range()};
    return {};
}

std::vector<BlockLine> listAround(BlockLine anchor, QStringView text)
{
    std::vector<BlockLine> lines;
    for (qsizetype start = anchor.range.location; start > 0;) {
        auto above = listPart(start - 1, text);
        if (!above)
            break;
        start = above->range.location;
        lines.push_back(std::move(*above));
    }
    std::reverse(lines.begin(), lines.end());
    lines.push_back(std::move(anchor));
    while (lines.back().range.end() < text.size()) {
        auto below = listPart(lines.back().range.end(), text);
        if (!below)
            break;
        lines.push_back(std::move(*below));
    }
    return lines;
}

/// The numbered items that count together: neighbours at one depth, with nothing but deeper lines between them.
std::vector<std::vector<BlockLine *>> numberedGroups(std::vector<BlockLine> &lines, QStringView text)
{
    std::vector<std::vector<BlockLine *>> groups;
    std::map<int, size_t> open; ///< by depth
    for (BlockLine &line : lines) {
        if (!line.item)
            continue;
        const int level = MarkdownParser::level(Trim::leadingSpacesAndTabs(text.sliced(line.range.location, line.range.length)));
        open.erase(open.upper_bound(level), open.end());
        if (!line.item->ordered) {
            open.erase(level);
            continue;
        }
        const auto [group, isNew] = open.try_emplace(level, groups.size());
        if (isNew)
            groups.emplace_back();
        groups[group->second].push_back(&line);
    }
    return groups;
}

void assignNumbers(const std::vector<BlockLine *> &group, TextRange around)
{
    const auto isTouched = [around](const BlockLine *line) {
        return line->range.intersects(around) || line->range.location == around.location;
    };
    // A list written as "1." throughout stays so, until one of its items is edited.
    const int first = group.front()->item->ordered->number;
    const bool isUniform = group.size() > 1 && std::ranges::all_of(group, [first](const BlockLine *line) {
        return line->item->ordered->number == first;
    });
    if (isUniform && std::ranges::none_of(group, isTouched))
        return;
    int number = isTouched(group.front()) ? 1 : first;
    for (BlockLine *line : group) {
        line->number = number;
        number = std::min(number + 1, ListContinuation::largestNumber);
    }
}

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
        if (!number || *number > ListContinuation::largestNumber)
            return false;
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
    return renumbered(start, expected.indent, text, [&number](const Ordered &item, const Lines::Bounds &) {
        return item.number == number ? std::optional(++number) : std::nullopt;
    });
}

QList<TextReplacement> ListNumbers::without(TextRange deleted, QStringView text)
{
    const Lines::Bounds line = Lines::paragraphBounds(text, {deleted.location, 0});
    if (deleted.end() < line.end)
        return {};
    std::optional<Ordered> first;
    int next = 0;
    qsizetype start = deleted.location == line.start ? line.start : line.end;
    while (start < deleted.end()) {
        const Lines::Bounds bounds = Lines::paragraphBounds(text, {start, 0});
        const auto match = ListContinuation::match(text.sliced(start, bounds.contentEnd - start));
        const auto item = match ? match->ordered : std::nullopt;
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
        first = Ordered{above->ordered->indent, above->ordered->number + 1};
        next = first->number + 1;
    }
    const bool endsLine = deleted.location == line.start && start == deleted.end();
    const qsizetype below = endsLine || start > deleted.end() ? start : Lines::paragraphBounds(text, {start, 0}).end;
    QList<TextReplacement> numbers;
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
        result.text += text.sliced(result.range.end(), number.range.location - result.range.end()) % number.text;
        result.range = TextRange::between(result.range.location, number.range.end());
    }
    return result;
}

std::optional<TextReplacement> ListNumbers::with(TextRange inserted, QStringView text)
{
    const Lines::Bounds line = Lines::paragraphBounds(text, {inserted.location, 0});
    const qsizetype start = inserted.location == line.start ? line.start : line.end;
    const auto first = start < inserted.end() ? listPart(start, text) : std::nullopt;
    if (!first || !first->item || !first->item->ordered)
        return {};
    const QString indent = first->item->ordered->indent;
    std::optional<int> below;
    visitItems(start, indent, text, [&](const Ordered &item, const Lines::Bounds &line) {
        if (line.start >= inserted.end())
            below = item.number;
        return !below;
    });
    qsizetype place = start;
    const int above = numberAbove(place, indent, text).value_or(0);
    const bool counts = below ? *below == above + 1 : above > 0 && numberAbove(place, indent, text).value_or(0) == above - 1;
    if (!counts)
        return {};
    int next = above + 1, old = next;
    return renumbered(start, indent, text, [&](const Ordered &item, const Lines::Bounds &line) {
        return line.start < inserted.end() || item.number == old++ ? std::optional(next++) : std::nullopt;
    });
}

std::optional<TextReplacement> ListNumbers::inOrder(TextRange around, QStringView text)
{
    if (text.isEmpty())
        return {};
    auto anchor = listPart(std::clamp<qsizetype>(around.location, 0, text.size() - 1), text);
    if (!anchor)
        return {};
    std::vector<BlockLine> lines = listAround(std::move(*anchor), text);
    for (BlockLine &line : lines)
        line.number = line.item && line.item->ordered ? line.item->ordered->number : 0;
    for (const auto &group : numberedGroups(lines, text))
        assignNumbers(group, around);

    TextReplacement result{TextRange::between(lines.front().range.location, lines.back().range.end()), {}};
    result.text.reserve(result.range.length);
    bool isChanged = false;
    for (const BlockLine &line : lines) {
        const QStringView old = text.sliced(line.range.location, line.range.length);
        if (line.item && line.item->ordered && line.number != line.item->ordered->number) {
            isChanged = true;
            result.text += ListContinuation::withNumber(old, line.number);
        } else {
            result.text += old;
        }
    }
    return isChanged ? std::optional(result) : std::nullopt;
}
