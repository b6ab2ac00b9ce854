#pragma once

#include "ui/writing/DrawnBlock.h"
#include "ui/writing/table/TableGrid.h"

class EditorHost;
class TableEditor;

/// The lines of a table, drawn as its grid. Only the `TableEditor` writes in it.
class DrawnTable : public DrawnBlock, public std::enable_shared_from_this<DrawnTable>, private SelectableText {
public:
    DrawnTable(EditorHost &host, TableEditor &editor);

    TableGrid &grid() { return m_grid; }
    const TableGrid &grid() const { return m_grid; }
    const MarkdownTable &table() const { return m_grid.table(); }
    /// Rows or columns that a menu is about, and what would be deleted. No rectangle: nothing.
    struct Marks {
        QRectF target;
        QRectF deleted;
    };
    const Marks &marks() const { return m_marks; }
    void setMarks(const Marks &marks) { m_marks = marks; }

    /// How far a table that is wider than the text was scrolled.
    qreal scrolled() const { return std::min(m_scrolled, farthest()); }
    /// Whether it moved.
    bool scrollTo(qreal left);

    QSizeF itemSize(qsizetype item, qreal width) const override;
    bool standsApart() const override { return true; }
    void setSpacing(ParagraphStyle &paragraph) const override;
    bool select(TextRange part) override;
    const SelectableText *selectableText() const override;
    std::optional<QRectF> rectOf(TextRange part) const override;
    bool allowsEdit(TextRange range, const QString &text) const override;
    bool enter(bool fromEnd) override;
    void paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const override;

private:
    qreal farthest() const { return std::max(0.0, m_grid.size().width() - m_room); }
    void paintMarks(QPainter &painter, const QRectF &area) const;
    void paintParts(QPainter &painter, const QColor &color) const;

    qsizetype selectionEnd(qsizetype offset, bool forward) const override;
    qsizetype placeAt(QPointF point) const override;
    QString copied(TextRange part) const override;

    TextRange range() const;

    EditorHost &m_host;
    const EditorStyle &m_style;
    TableEditor &m_editor;
    mutable TableGrid m_grid; ///< Fitted to the text's width when that is known.
    mutable qreal m_room = 0; ///< The width that can be seen of it.
    qreal m_scrolled = 0; ///< As far as somebody wanted it, in a window that may be wider now.
    Marks m_marks;
    TextRange m_selected; ///< Of its text.
};

/// The tables of a note, but for the one that is just being written as text.
class TableSource : public DrawnBlockSource {
public:
    TableSource(EditorHost &host, TableEditor &editor);

    LineSpan lines(const DocumentStructure &structure, qsizetype line) const override;
    std::shared_ptr<DrawnBlock> block(const DocumentStructure &structure, LineSpan lines, QStringView text,
                                      const std::shared_ptr<DrawnBlock> &before) override;

private:
    EditorHost &m_host;
    TableEditor &m_editor;
};
