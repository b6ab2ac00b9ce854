#include "ui/writing/table/DrawnTable.h"

#include "ui/writing/EditorStyle.h"
#include "ui/writing/LineDrawing.h"
#include "ui/writing/table/TableEditor.h"
#include "ui/writing/table/TableText.h"

#include <QPainter>
#include <QPainterPath>

#include <cmath>

DrawnTable::DrawnTable(EditorHost &host, TableEditor &editor)
    : m_host(host)
    , m_style(host.editorStyle())
    , m_editor(editor)
    , m_grid(m_style)
{
}

/// In the note; nowhere once it is gone.
TextRange DrawnTable::range() const
{
    const PlacedBlock *placed = m_host.blocks().find(*this);
    return placed ? placed->range : TextRange{-1, 0};
}

QSizeF DrawnTable::itemSize(qsizetype, qreal width) const
{
    const QSizeF size = m_grid.arrange(width);
    m_room = std::min(size.width(), width);
    return {m_room, size.height()};
}

void DrawnTable::setSpacing(ParagraphStyle &paragraph) const { EditorStyle::spaceBox(paragraph, m_style.boxSpace); }

bool DrawnTable::select(TextRange part)
{
    const bool isSelected = part.length == length() && length() > 0;
    return std::exchange(m_isSelected, isSelected) != isSelected;
}

std::optional<QRectF> DrawnTable::rectOf(TextRange part) const
{
    const auto place = TableText::placeOf(m_host, range(), part.shifted(range().location));
    return place && m_grid.contains(place->cell) ? std::optional(m_grid.textRect(place->cell, place->text).translated(-scrolled(), 0)) : std::nullopt;
}

bool DrawnTable::allowsEdit(TextRange range, const QString &text) const
{
    return m_editor.writer().allowsInside(this->range(), range, text);
}

bool DrawnTable::enter(bool fromEnd)
{
    const MarkdownTable::Cell last{table().rows.size() - 1, table().aligns.size() - 1};
    return m_editor.open(*this, fromEnd ? last : MarkdownTable::Cell{}, fromEnd ? TableEditor::Caret::Right : TableEditor::Caret::Left);
}

bool DrawnTable::scrollTo(qreal left)
{
    const qreal before = scrolled();
    m_scrolled = std::round(std::clamp(left, 0.0, farthest()));
    return m_scrolled != before;
}

void DrawnTable::paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    const QRectF room = itemRects(layout).first().translated(origin);
    const bool isWider = m_grid.size().width() > room.width();
    painter.save();
    if (isWider)
        painter.setClipRect(room, Qt::IntersectClip);
    const QPointF corner = room.topLeft() - QPointF(scrolled(), 0);
    painter.translate(corner);
    const QRectF area = painter.clipBoundingRect();
    m_grid.paintLines(painter, area);
    paintMarks(painter, area);
    m_grid.paintText(painter, area, TableText::highlights(m_host, range()));
    painter.restore();
    if (isWider) {
        const qreal part = room.width() / m_grid.size().width();
        LineDrawing::paintBar(painter, {room.left() + scrolled() * part, room.bottom() - 4, room.width() * part, 3}, m_style.marker, {true, true}, 1.5);
    }
}

void DrawnTable::paintMarks(QPainter &painter, const QRectF &area) const
{
    if (!m_isSelected && m_marks.target.isNull() && m_marks.deleted.isNull())
        return;
    const auto faded = [](QColor color, float alpha) {
        color.setAlphaF(color.alphaF() * alpha);
        return color;
    };
    const QRectF all({}, m_grid.size());
    QPainterPath outline;
    outline.addRoundedRect(all & area.adjusted(0, -50, 0, 50), 8, 8);
    painter.save();
    painter.setClipPath(outline, Qt::IntersectClip);
    painter.fillRect(m_marks.target, faded(m_style.selection, 0.5f));
    if (!m_marks.deleted.isNull())
        painter.fillRect(m_marks.deleted.adjusted(1, 1, -1, -1), faded(m_style.accent, 0.15f));
    if (m_isSelected)
        painter.fillRect(all, faded(m_style.selection, 0.5f));
    painter.restore();
}

TableSource::TableSource(EditorHost &host, TableEditor &editor)
    : m_host(host)
    , m_editor(editor)
{
}

LineSpan TableSource::lines(const DocumentStructure &structure, qsizetype line) const
{
    const auto table = structure.lines[line].table;
    return table ? LineSpan{structure.table(*table).firstLine, structure.table(*table).lastLine} : LineSpan{line, line};
}

std::shared_ptr<DrawnBlock> TableSource::block(const DocumentStructure &structure, LineSpan lines, QStringView text,
                                               const std::shared_ptr<DrawnBlock> &before)
{
    const StructureLine &first = structure.lines[lines.first];
    if (!first.table || !m_host.drawsTables() || (!before && m_editor.isTyped({first.start, text.size()})))
        return {};
    const auto table = MarkdownTable::parse(text);
    if (!table)
        return {};
    const auto block = before ? std::static_pointer_cast<DrawnTable>(before) : std::make_shared<DrawnTable>(m_host, m_editor);
    if (block->table() != *table)
        block->grid().setTable(*table);
    if (text.contains(u"[^"))
        block->grid().setFootnotes(structure.footnoteNumbers);
    return block;
}
