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

} // namespace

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
