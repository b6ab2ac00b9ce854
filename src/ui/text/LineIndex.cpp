/*
 * Keeps lines in blocks whose sums of length, height, stale lines and layouts let a search pass
 * whole blocks before it walks single lines. A Place carries the running start and top along, so
 * each step adds or takes away what it passes. Lines are exchanged through set and replace, which
 * bring the sums up to date with Block::count; places below such a change have to be looked up
 * anew.
 */
#include "ui/text/LineIndex.h"

#include <algorithm>
#include <iterator>

namespace {
constexpr std::size_t blockSize = 64;
}

// With sign 1 a line enters the sums, with -1 it leaves them; it must leave with the very values
// it came in with.
void LineIndex::Block::count(const Line &line, int sign)
{
    length += sign * line.length;
    height += sign * line.height;
    stale += sign * int(line.isStale);
    layouts += sign * int(line.layout != nullptr);
}

LineIndex::LineIndex()
{
    // Even an empty text has one line, stale and of length 0, so that searches have an answer.
    m_blocks.emplace_back();
    m_blocks.front().lines.emplace_back();
    m_blocks.front().count(m_blocks.front().lines.front(), 1);
}

qreal LineIndex::height() const
{
    qreal height = 0;
    for (const Block &block : m_blocks)
        height += block.height;
    return height;
}

/// From the first line of a block to that of the next.
void LineIndex::skipBlock(Place &place) const
{
    place.start += m_blocks[place.block].length;
    place.top += m_blocks[place.block].height;
    ++place.block;
}

// With lines of 5 and 3 characters, offset 5 finds the second line with start 5, and so does 8,
// the text's end, since moveDown fails there.
LineIndex::Place LineIndex::atOffset(qsizetype offset) const
{
    Place place;
    while (place.block + 1 < m_blocks.size() && offset >= place.start + m_blocks[place.block].length)
        skipBlock(place);
    while (offset >= place.start + at(place).length && moveDown(place)) { }
    return place;
}

LineIndex::Place LineIndex::atHeight(qreal y) const
{
    Place place;
    while (place.block + 1 < m_blocks.size() && y >= place.top + m_blocks[place.block].height)
        skipBlock(place);
    while (y >= place.top + at(place).height && moveDown(place)) { }
    return place;
}

bool LineIndex::isLast(const Place &place) const
{
    return place.block + 1 == m_blocks.size() && place.line + 1 == m_blocks[place.block].lines.size();
}

bool LineIndex::moveDown(Place &place) const
{
    if (isLast(place))
        return false;
    place.start += at(place).length;
    place.top += at(place).height;
    if (++place.line == m_blocks[place.block].lines.size()) {
        ++place.block;
        place.line = 0;
    }
    return true;
}

bool LineIndex::moveUp(Place &place) const
{
    if (place.line == 0) {
        if (place.block == 0)
            return false;
        place.line = m_blocks[--place.block].lines.size();
    }
    --place.line;
    // Subtracted after the step, as it is the upper line's own length and height that lie between
    // the two.
    place.start -= at(place).length;
    place.top -= at(place).height;
    return true;
}

bool LineIndex::moveToStale(Place &place) const
{
    while (!at(place).isStale) {
        // Only from a block's first line may the whole block be passed, as skipBlock adds its full
        // sums to the place.
        if (place.line == 0 && m_blocks[place.block].stale == 0) {
            if (place.block + 1 == m_blocks.size())
                return false;
            skipBlock(place);
        } else if (!moveDown(place)) {
            return false;
        }
    }
    return true;
}

void LineIndex::set(const Place &place, Line line)
{
    Block &block = m_blocks[place.block];
    block.count(block.lines[place.line], -1);
    block.count(line, 1);
    block.lines[place.line] = std::move(line);
}

void LineIndex::replace(const Place &first, const Place &last, std::vector<Line> lines)
{
    if (first.block == last.block && first.line == last.line && lines.size() == 1) {
        set(first, std::move(lines.front()));
        return;
    }
    // The blocks concerned become one, which is cut anew when it has grown long.
    std::vector<Line> &head = m_blocks[first.block].lines;
    std::vector<Line> &tail = m_blocks[last.block].lines;
    std::vector<Line> all;
    all.reserve(first.line + lines.size() + tail.size() - last.line - 1);
    // `head` and `tail` may be one vector; the parts moved out of it don't overlap.
    std::move(head.begin(), head.begin() + first.line, std::back_inserter(all));
    std::move(lines.begin(), lines.end(), std::back_inserter(all));
    std::move(tail.begin() + last.line + 1, tail.end(), std::back_inserter(all));

    std::vector<Block> blocks;
    // Up to 128 lines stay one block; 130 become blocks of 64, 64 and 2, which leaves room to grow
    // before the next cut.
    const std::size_t size = all.size() > 2 * blockSize ? blockSize : 2 * blockSize;
    for (std::size_t start = 0; start < all.size(); start += size) {
        Block &block = blocks.emplace_back();
        const auto end = all.begin() + std::min(start + size, all.size());
        std::move(all.begin() + start, end, std::back_inserter(block.lines));
        for (const Line &line : block.lines)
            block.count(line, 1);
    }
    const auto at = m_blocks.erase(m_blocks.begin() + first.block, m_blocks.begin() + last.block + 1);
    m_blocks.insert(at, std::move_iterator(blocks.begin()), std::move_iterator(blocks.end()));
    Q_ASSERT(!m_blocks.empty());
}
