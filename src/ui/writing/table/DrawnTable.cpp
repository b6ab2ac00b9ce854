/*
 * Draws the tables of a note as grids and translates between the note's text, the cells and the
 * screen. `TableSource` finds the lines of a table, parses them and makes or updates its
 * `DrawnTable`, whose grid is arranged once `itemSize` learns the width. Offsets that the block is
 * given count from the start of the table, while `TableText` counts in the note, so `range` is
 * added on the way in and taken off on the way out. Likewise, painting subtracts `scrolled` and
 * finding a place under a point adds it.
 */
#include "ui/writing/table/DrawnTable.h"

#include "core/markdown/TableCellText.h"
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
    // Looked up each time rather than stored, as writing above the table moves it.
    const PlacedBlock *placed = m_host.blocks().find(*this);
    return placed ? placed->range : TextRange{-1, 0};
}

QSizeF DrawnTable::itemSize(qsizetype, qreal width) const
{
    const QSizeF size = m_grid.arrange(width);
    // `farthest` depends on this, so how far the table can scroll follows from the last width
    // asked for here.
    m_room = std::min(size.width(), width);
    return {m_room, size.height()};
}

void DrawnTable::setSpacing(ParagraphStyle &paragraph) const { EditorStyle::spaceBox(paragraph, m_style.boxSpace); }

bool DrawnTable::select(TextRange part)
{
    // Unless the selection began in a cell, a table is selected as a whole or not at all, so a
    // part counts as nothing.
    if (!selectableText() && part.length < length())
        part = {};
    return std::exchange(m_selected, part) != part;
}

std::optional<QRectF> DrawnTable::rectOf(TextRange part) const
{
    const auto place = TableText::placeOf(m_host, range(), part.shifted(range().location));
    // The grid is asked for a rectangle only if it has the cell.
    return place && m_grid.contains(place->cell) ? std::optional(m_grid.textRect(place->cell, place->text).translated(-scrolled(), 0)) : std::nullopt;
}

bool DrawnTable::allowsEdit(TextRange range, const QString &text) const
{
    return m_editor.writer().allowsInside(this->range(), range, text);
}

bool DrawnTable::enter(bool fromEnd)
{
    // Cells count from 0: in a table of three rows and two columns, the last is {2, 1}.
    const MarkdownTable::Cell last{table().rows.size() - 1, table().aligns.size() - 1};
    return m_editor.open(*this, fromEnd ? last : MarkdownTable::Cell{}, fromEnd ? TableEditor::Caret::Right : TableEditor::Caret::Left);
}

bool DrawnTable::scrollTo(qreal left)
{
    // Compared with what was in effect, not with `m_scrolled`, which may lie beyond the end since
    // the window got wider. With 200 stored and 120 possible, scrolling to 120 moves nothing.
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
    // Taken after the translation, so that the area is in the grid's coordinates. The marks are
    // painted before the text, which therefore stays on top of their color.
    const QRectF area = painter.clipBoundingRect();
    m_grid.paintLines(painter, area);
    paintMarks(painter, area);
    m_grid.paintText(painter, area, TableText::highlights(m_host, range()));
    painter.restore();
    if (isWider) {
        // A grid of 1000 in a room of 400 gets a bar of 160. Scrolled to the end, by 600, it
        // starts at 240 and reaches the right edge. The painter is restored by now, so the bar
        // doesn't move along with the grid.
        const qreal part = room.width() / m_grid.size().width();
        LineDrawing::paintBar(painter, {room.left() + scrolled() * part, room.bottom() - 4, room.width() * part, 3}, m_style.marker, {true, true}, 1.5);
    }
}

// Selected in parts

const SelectableText *DrawnTable::selectableText() const { return m_editor.selection().isFromCell() ? this : nullptr; }

qsizetype DrawnTable::selectionEnd(qsizetype offset, bool forward) const
{
    const TextRange table = range();
    // An end on or beyond the table's edge stays, as the selection may go on outside. One in
    // between moves to a place in a cell, in the direction given.
    const bool isAtEdge = offset <= 0 || offset >= table.length;
    return isAtEdge ? offset : TableText::nearestPlace(m_host, table, table.location + offset, forward) - table.location;
}

qsizetype DrawnTable::placeAt(QPointF point) const
{
    const QPointF inGrid = point + QPointF(scrolled(), 0);
    const MarkdownTable::Cell cell = m_grid.cellAt(inGrid);
    return TableText::placeIn(m_host, range(), cell, m_grid.placeAt(cell, inGrid)) - range().location;
}

QString DrawnTable::copied(TextRange part) const
{
    // A selection from offset 0 on is copied as a Markdown table, with cells that it doesn't reach
    // left empty. Any other gives the written text of its cells, one to a line.
    const QList<TableText::Part> parts = TableText::parts(m_host, range(), part.shifted(range().location));
    // Who comes from the text above takes the table along, as far as he went.
    MarkdownTable table{{}, this->table().aligns};
    QStringList texts;
    for (const TableText::Part &part : parts) {
        const QString text = TableCellText::part(this->table().rows[part.cell.row][part.cell.column], part.selected.shifted(-part.source.location));
        texts.append(CellLook::written(text));
        // Relies on parts that come in the order of their rows: `last` is the row of the part only
        // then, and an earlier row would cut off later ones.
        table.rows.resize(part.cell.row + 1, QStringList(table.aligns.size()));
        table.rows.last()[part.cell.column] = text;
    }
    return part.location == 0 && !parts.isEmpty() ? table.markdown() : texts.join(u'\n');
}

/// A whole cell that is selected is filled, and of others what is selected of their text.
void DrawnTable::paintParts(QPainter &painter, const QColor &color) const
{
    for (const TableText::Part &part : TableText::parts(m_host, range(), m_selected.shifted(range().location))) {
        const QString &source = table().rows[part.cell.row][part.cell.column];
        // Selections count in the source, but the grid in the text as written, which can differ in
        // length. The written form of all that stands before an offset gives its place there.
        const auto place = [&](qsizetype offset) { return CellLook::written(source.first(offset - part.source.location)).size(); };
        const TextRange text = TextRange::between(place(part.selected.location), place(part.selected.end()));
        for (const QRectF &rect : part.selected == part.source ? QList{m_grid.rect(part.cell)} : m_grid.textRects(part.cell, text))
            painter.fillRect(rect, color);
    }
}

void DrawnTable::paintMarks(QPainter &painter, const QRectF &area) const
{
    if (m_selected.isEmpty() && m_marks.target.isNull() && m_marks.deleted.isNull())
        return;
    const auto faded = [](QColor color, float alpha) {
        color.setAlphaF(color.alphaF() * alpha);
        return color;
    };
    const QRectF all({}, m_grid.size());
    QPainterPath outline;
    // The 50 pixels above and below put the round corners outside the painted area where that cuts
    // through the table, so only the table's own top and bottom look rounded.
    outline.addRoundedRect(all & area.adjusted(0, -50, 0, 50), 8, 8);
    painter.save();
    painter.setClipPath(outline, Qt::IntersectClip);
    painter.fillRect(m_marks.target, faded(m_style.selection, 0.5f));
    // Shrinking an empty rectangle would give it a width of -2, and it would no longer be null.
    if (!m_marks.deleted.isNull())
        painter.fillRect(m_marks.deleted.adjusted(1, 1, -1, -1), faded(m_style.accent, 0.15f));
    // The whole table is filled at half strength, parts in the full selection color.
    if (!m_selected.isEmpty() && m_selected.length == length())
        painter.fillRect(all, faded(m_style.selection, 0.5f));
    else if (!m_selected.isEmpty())
        paintParts(painter, m_style.selection);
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
    // Whether the table is just being typed matters only while it has no block. Once drawn, it
    // stays drawn as long as its text can be parsed.
    if (!first.table || !m_host.drawsTables() || (!before && m_editor.isTyped({first.start, text.size()})))
        return {};
    const auto table = MarkdownTable::parse(text);
    if (!table)
        return {};
    // Going on with the same block keeps its scrolling, marks and selection. The cast relies on
    // `before` having come from this source.
    const auto block = before ? std::static_pointer_cast<DrawnTable>(before) : std::make_shared<DrawnTable>(m_host, m_editor);
    if (block->table() != *table)
        block->grid().setTable(*table);
    // The numbers depend on the whole note, so they are set even where the table itself is
    // unchanged.
    if (text.contains(u"[^"))
        block->grid().setFootnotes(structure.footnoteNumbers);
    return block;
}
