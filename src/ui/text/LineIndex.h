#pragma once

#include "ui/text/LineLayout.h"

#include <memory>
#include <vector>

/// Finds lines by offset and by height. Lines stand in blocks that know the sums of theirs, so that a change costs its block,
/// and everything below shifts by itself.
class LineIndex {
public:
    struct Line {
        qsizetype length = 0;
        qreal height = 0;
        bool isStale = true; ///< Has to be laid out before its height is right.
        bool isLeftOut = false;
        std::shared_ptr<const LineLayout> layout;
    };
    /// A line, and what stands before it. Good until lines or heights above it change.
    struct Place {
        std::size_t block = 0;
        std::size_t line = 0;
        qsizetype start = 0;
        qreal top = 0;
    };

    LineIndex();

    const Line &at(const Place &place) const { return m_blocks[place.block].lines[place.line]; }
    TextRange range(const Place &place) const { return {place.start, at(place).length}; }
    qreal height() const;

    /// The line that holds the offset; the last one for the text's end.
    Place atOffset(qsizetype offset) const;
    /// The first line that reaches below y; the last one when none does.
    Place atHeight(qreal y) const;
    bool isLast(const Place &place) const;
    /// Both answer false, and leave the place alone, at the end.
    bool moveDown(Place &place) const;
    bool moveUp(Place &place) const;
    /// From the place on to the next line that is stale, the place's own included.
    bool moveToStale(Place &place) const;

    void set(const Place &place, Line line);
    /// Replaces the lines from `first` to `last`, both included.
    void replace(const Place &first, const Place &last, std::vector<Line> lines);
    /// Forgets the layouts of lines for which `isFar(top, height)`.
    template <typename IsFar>
    void dropLayouts(IsFar isFar)
    {
        qreal top = 0;
        for (Block &block : m_blocks) {
            qreal lineTop = top;
            for (std::size_t i = 0; block.layouts > 0 && i < block.lines.size(); ++i) {
                Line &line = block.lines[i];
                if (line.layout && isFar(lineTop, line.height)) {
                    line.layout.reset();
                    --block.layouts;
                }
                lineTop += line.height;
            }
            top += block.height;
        }
    }

private:
    struct Block {
        std::vector<Line> lines;
        qsizetype length = 0;
        qreal height = 0;
        int stale = 0;
        int layouts = 0;

        void count(const Line &line, int sign);
    };

    void skipBlock(Place &place) const;

    std::vector<Block> m_blocks; ///< At least one, none empty.
};
