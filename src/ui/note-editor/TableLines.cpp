/*
 * Lays out the lines of a table that shows as text, so that its cells stand in columns and each
 * row paints its own piece of the grid. style() asks mode() how the line shows, gets the widest
 * text of each column from TableColumns and turns these widths into edges. It then hides what lies
 * between the cells and puts tabs or line separators there, which lead to the tab stops or columns
 * it has set. Since the rows share the widths, an edit in one can move the others, and around()
 * finds the tables that this concerns.
 */
#include "ui/note-editor/TableLines.h"

#include "core/markdown/MarkdownTable.h"
#include "ui/text/TextMeasure.h"
#include "ui/writing/LineDrawing.h"
#include "ui/writing/table/ColumnEdges.h"

#include <QPainter>

#include <cmath>

namespace {

constexpr qreal beside = 12, above = 5, aroundTable = 13;

/// The part of the grid that belongs to a row.
class RowLines : public LinePainter {
public:
    RowLines(const QList<qreal> &edges, bool isHeader, const EditorStyle &style)
        : m_edges(edges)
        , m_isHeader(isHeader)
        , m_ground(style.codeBackground)
        , m_rule(style.rule)
    {
    }

    void paintBehind(QPainter &painter, const LineLayout &layout, QPointF origin) const override
    {
        const ParagraphStyle &style = layout.paragraph().style;
        // The row reaches 5 beyond its text on both sides, whatever room the paragraph keeps. With
        // a spaceBefore of 5 the top is 0, so neighbouring rows touch; with 13, at the edge of a
        // tabbed table, it is 8, and those 8 stay unpainted.
        const qreal top = style.spaceBefore - above, bottom = layout.height() - style.spaceAfter + above;
        const QRectF row = QRectF(0, top, m_edges.last(), bottom - top).translated(origin);
        const auto line = [&](const QRectF &rect) { painter.fillRect(LineDrawing::placedOnPixels(painter, rect), m_rule); };
        // Only the header draws a line on top. Every other row relies on the bottom line of the
        // one before it, so that no line is drawn twice.
        if (m_isHeader) {
            painter.fillRect(row, m_ground);
            line({row.left(), row.top() - 0.5, row.width(), 1});
        }
        for (const qreal edge : m_edges)
            line({row.left() + edge - 0.5, row.top(), 1, row.height()});
        line({row.left(), row.bottom() - 0.5, row.width(), 1});
    }

private:
    QList<qreal> m_edges;
    bool m_isHeader;
    QColor m_ground, m_rule;
};

/// Each bar stands for the way to the next column.
void replaceBars(StyledParagraph &paragraph, const QList<TextRange> &gaps, TableMode mode)
{
    // The whole gaps are hidden first, and then single bars are shown again. The other way round,
    // the bars would vanish too.
    for (const TextRange gap : gaps)
        paragraph.hide(gap);
    // A line with n cells has n + 1 gaps. With two cells, tabs go into gaps 0 and 1, because the
    // first cell needs one to reach its tab stop. Columns need a separator only between cells, so
    // just gap 1 gets one. The last gap stays hidden in both cases.
    for (qsizetype i = mode == TableMode::Tabs ? 0 : 1; i + 1 < gaps.size(); ++i) {
        const TextRange bar{paragraph.text().indexOf(u'|', gaps[i].location), 1};
        paragraph.fill(bar, mode == TableMode::Tabs ? QChar(u'\t') : QChar(QChar::LineSeparator));
        paragraph.restyle(bar, [](CharStyle &style) { style.hidden = false; });
    }
}

} // namespace

const QList<qreal> &TableColumns::of(int table, const EditorContext &context)
{
    // The widths hold for one table, one state of the text and one edition of the style. m_table
    // is empty at first, so the first call always measures. The answer refers to the member itself
    // and changes with the next measuring.
    const bool isKnown = m_table == table && m_generation == context.lines.generation() && m_edition == context.style.edition;
    if (isKnown)
        return m_widths;
    m_table = table;
    m_generation = context.lines.generation();
    m_edition = context.style.edition;
    m_widths.clear();
    const qreal narrowest = context.manner.alignsTypedTables ? 2 * context.style.bodySize : 24;
    const TableBlock block = context.lines.structure().table(table);
    for (qsizetype row = block.firstLine; row <= block.lastLine; ++row) {
        const StructureLine line = context.lines.lines()[row];
        if (line.kind.type != StructureLineKind::TableRow)
            continue;
        const QStringList cells = MarkdownTable::cells(context.store.view(line.contentRange()));
        // The list only grows: a short row takes no column away, and a column that first turns up
        // in a later row starts at the narrowest width.
        m_widths.resize(std::max(m_widths.size(), cells.size()), narrowest);
        // The first row is measured in the header's font, the one that style() gives it. Widths
        // are rounded up, so that a text is never wider than its column's measure.
        for (qsizetype column = 0; column < cells.size(); ++column)
            m_widths[column] = std::max(m_widths[column], std::ceil(TextMeasure::width(cells[column], row == block.firstLine ? context.style.tableHeader : context.style.body)));
    }
    return m_widths;
}

TableMode TableLines::mode(const EditorContext &context, const StructureLine &line)
{
    // A line outside of tables, or one whose block is drawn as an object, is not laid out here.
    if (!line.table || context.blocks.at(line.start))
        return TableMode::Grid;
    return context.manner.alignsTypedTables && !context.caret.isFocused ? TableMode::Tabs : context.manner.tables;
}

QList<TextRange> TableLines::gaps(QStringView line)
{
    // The list has one gap more than there are cells, and a gap may be empty. With cells at 1 and
    // 3, one character each, in a line of five, the gaps are 0 to 1, 2 to 3 and 4 to 5.
    QList<TextRange> gaps;
    qsizetype end = 0;
    for (const TextRange cell : MarkdownTable::cellRanges(line)) {
        gaps.append(TextRange::between(end, cell.location));
        end = cell.end();
    }
    gaps.append(TextRange::between(end, line.size()));
    return gaps;
}

// The line must belong to a table, as its number is read without asking. The paragraph must still
// hold the written text, because the gaps found in it are used as offsets.
void TableLines::style(const EditorContext &context, qsizetype index, qreal width, StyledParagraph &paragraph)
{
    const StructureLine line = context.lines.lines()[index];
    const TableBlock table = context.lines.structure().table(*line.table);
    const TextRange content{0, line.contentLength};
    const TableMode mode = TableLines::mode(context, line);
    const bool isTabbed = mode == TableMode::Tabs;
    const QList<qreal> edges = ColumnEdges::fitted(context.tableColumns.of(*line.table, context), isTabbed ? 0 : width);
    // This has to come before the first change to the paragraph, so that a table that is too wide
    // keeps its look entirely.
    if (context.manner.alignsTypedTables && edges.last() > context.style.maxTextWidth)
        return; // it can be read as it is written
    ParagraphStyle &style = paragraph.style;
    style.direction = ParagraphStyle::Direction::LeftToRight;
    // The rule under the header shrinks to a height of 1 with its text hidden, and gets no
    // painter, so the header's bottom line is the only one there.
    if (line.kind.type == StructureLineKind::TableRule) {
        style.lineHeight = 1;
        style.spaceAfter = 0;
        return paragraph.hide(content);
    }
    style.spaceBefore = isTabbed && index == table.firstLine ? aroundTable : above;
    style.spaceAfter = isTabbed && index == table.lastLine ? aroundTable : above;
    // With edges at 0, 100 and 180, the tab stops are 12 and 112, and the columns go from 12 to 88
    // and from 112 to 168.
    for (qsizetype column = 0; column + 1 < edges.size(); ++column) {
        if (isTabbed)
            style.tabStops.append(edges[column] + beside);
        else
            style.columns.append({edges[column] + beside, edges[column + 1] - beside});
    }
    style.wraps = !isTabbed;
    paragraph.painter = std::make_shared<RowLines>(edges, index == table.firstLine, context.style);
    if (index == table.firstLine)
        paragraph.restyle(content, [&](CharStyle &text) { text.font = context.style.tableHeader; });
    replaceBars(paragraph, gaps(QStringView(paragraph.text()).first(line.contentLength)), mode);
}

QList<TextRange> TableLines::around(const EditorContext &context, TextRange range)
{
    QList<TextRange> tables;
    // In this manner mode() answers Grid for every line, so there is no table to look for.
    if (context.manner.tables == TableMode::Grid && !context.manner.alignsTypedTables)
        return tables;
    // The place before the range counts too: if the range begins at the start of a line, that is
    // the line above. When both ends lie in one table, it is listed twice.
    for (const qsizetype place : {range.location - 1, range.end()}) {
        const StructureLine line = context.lines.lineAt(std::max<qsizetype>(0, place));
        if (!line.table || context.blocks.at(line.start))
            continue;
        const TableBlock table = context.lines.structure().table(*line.table);
        tables.append(TextRange::between(context.lines.lines()[table.firstLine].start, context.lines.lines()[table.lastLine].end()));
    }
    return tables;
}
