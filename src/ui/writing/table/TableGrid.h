#pragma once

#include "core/markdown/MarkdownTable.h"
#include "ui/writing/table/CellLook.h"
#include "ui/text/LineLayout.h"

#include <QHash>

#include <functional>

/// Where the cells of a table stand, and what they look like at rest. Points count from its upper left corner.
///
/// A cell is measured once for its text and its width; what is painted is laid out when it is first seen.
class TableGrid {
public:
    using Cell = MarkdownTable::Cell;

    /// The style must outlive the grid, and is read as it is now.
    explicit TableGrid(const EditorStyle &style);

    void setTable(const MarkdownTable &table);
    const MarkdownTable &table() const { return m_table; }
    /// The numbers that marks in its cells show.
    void setFootnotes(const QHash<QString, int> &numbers);
    bool contains(Cell cell) const { return cell.row < m_table.rows.size() && cell.column < m_table.aligns.size(); }
    CellLook look(Cell cell) const;

    /// Fits it into a text column of that width. A table with many columns stays wider.
    QSizeF arrange(qreal width);
    QSizeF size() const { return {m_columnEdges.last(), m_rowEdges.last()}; }

    /// Somebody else shows the text of this cell, and needs that much height. Until `release`, no column changes its width.
    /// Answers whether rows have another height now.
    bool open(Cell cell, qreal height);
    /// Its text is painted here again; all stays where it is.
    void close();
    void release();

    QRectF row(qsizetype row) const;
    QRectF column(qsizetype column) const;
    QRectF rect(Cell cell) const { return row(cell.row) & column(cell.column); }
    /// The nearest one.
    Cell cellAt(QPointF point) const;

    void paintLines(QPainter &painter, const QRectF &area) const;
    using Highlights = std::function<QList<TextHighlight>(Cell)>;
    void paintText(QPainter &painter, const QRectF &area, const Highlights &highlights) const;
    /// What leads somewhere at a point.
    std::optional<InlineSpan> linkAt(QPointF point) const;
    /// The place in a cell's text that is nearest to a point.
    qsizetype placeAt(Cell cell, QPointF point) const;
    /// What a part of a cell's text fills, line by line.
    QList<QRectF> textRects(Cell cell, TextRange text) const;
    /// Where it is seen.
    QRectF textRect(Cell cell, TextRange text) const;

private:
    struct Measure {
        qreal width = 0;       ///< Of the text on one line.
        qreal least = 0;       ///< Of a column where it can still be read.
        qreal wrappedAt = -1;  ///< The width that `height` belongs to.
        qreal height = 0;
    };
    /// The cell that is written in, or was just now.
    struct Open {
        Cell cell;
        qreal height = 0;
        bool isShownByOthers = true;
    };

    Measure &measure(Cell cell);
    qreal textWidth(qsizetype column) const;
    qreal textHeight(Cell cell);
    qreal rowHeight(qsizetype row);
    QList<qreal> columnEdges(qreal available);
    void findRowEdges();
    const LineLayout &layout(Cell cell) const;
    QPointF textOrigin(Cell cell) const;
    void paintCell(QPainter &painter, Cell cell, const QRectF &area, const Highlights &highlights) const;
    /// The first row that the area touches, and the one behind the last.
    std::pair<qsizetype, qsizetype> rowsIn(const QRectF &area) const;

    const EditorStyle &m_style;
    MarkdownTable m_table;
    QHash<QString, int> m_footnotes;
    int m_edition = 0; ///< Of the style that all below was measured with.
    qreal m_width = 0;
    bool m_isStale = true;
    QList<qreal> m_columnEdges{0};
    QList<qreal> m_rowHeights;
    QList<qreal> m_rowEdges{0};
    std::optional<Open> m_open;
    QHash<QString, Measure> m_measures; ///< By text; that of a header has a line end behind it.
    mutable QHash<std::pair<qsizetype, qsizetype>, std::shared_ptr<const LineLayout>> m_layouts;
};
