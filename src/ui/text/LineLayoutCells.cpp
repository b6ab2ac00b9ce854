// A line in cells: each is a layout of its own, and their visual lines are those of the whole line.
#include "ui/text/LineLayout.h"

#include <algorithm>

void LineLayout::layOutCells()
{
    const QList<StyledParagraph::Cell> &cells = m_paragraph.cells;
    m_cells.reserve(cells.size());
    for (qsizetype i = 0; i < cells.size(); ++i) {
        const qsizetype start = i == 0 ? 0 : cells[i].start;
        const qsizetype end = i + 1 < cells.size() ? cells[i + 1].start : m_paragraph.text().size();
        StyledParagraph part = m_paragraph.sliced(TextRange::between(start, end));
        part.style.firstLineIndent = part.style.headIndent = cells[i].padding;
        part.style.tailIndent = -cells[i].padding;
        part.style.alignment = cells[i].alignment;
        const Cell &cell = m_cells.emplace_back(start, m_lines.size(), cells[i].left,
                                                std::make_unique<LineLayout>(std::move(part), cells[i].width));
        for (VisualLine line : cell.layout->lines()) {
            line.range = line.range.shifted(start);
            line.bounds.translate(cell.left, 0);
            m_lines.append(line);
        }
        m_height = std::max(m_height, cell.layout->height());
    }
    // What is selected to the end of a cell reaches down to the next line.
    for (const Cell &cell : m_cells)
        cell.layout->m_height = m_height;
}

const LineLayout::Cell &LineLayout::cellOf(qsizetype line) const
{
    const auto after = std::upper_bound(m_cells.begin(), m_cells.end(), line,
                                        [](qsizetype at, const Cell &cell) { return at < cell.firstLine; });
    return *std::prev(after);
}

const LineLayout::Cell &LineLayout::cellAt(qreal x) const
{
    const auto after = std::upper_bound(m_cells.begin(), m_cells.end(), x, [](qreal x, const Cell &cell) { return x < cell.left; });
    return after == m_cells.begin() ? *after : *std::prev(after);
}

/// Where no line end parts two cells, the end of one and the start of the next are the same offset, as at a soft wrap.
TextCaret LineLayout::fromCell(const Cell &cell, TextCaret caret) const
{
    const bool isNextStart = &cell != &m_cells.back() && caret.offset == cell.layout->paragraph().text().size();
    return {cell.start + caret.offset, caret.upstream || isNextStart};
}
