/*
 * Draws a block that is a single item: the layout places its rectangle, the subclass fills it, and
 * the tint comes last so that it lies over the card.
 */
#include "ui/writing/embeds/DrawnCard.h"

#include "ui/writing/EditorHost.h"
#include "ui/writing/EditorStyle.h"
#include "ui/writing/LineDrawing.h"
#include "ui/writing/embeds/EmbedPainting.h"

#include <QPainter>

QSizeF DrawnCard::itemSize(qsizetype, qreal width) const { return {std::min(m_size.width(), width), m_size.height()}; }

void DrawnCard::setSpacing(ParagraphStyle &paragraph) const { EditorStyle::spaceBox(paragraph, m_host.editorStyle().boxSpace); }

bool DrawnCard::select(TextRange part)
{
    const bool isSelected = !part.isEmpty();
    // True only when the state flips; a selection that grows further over the card reports no
    // change.
    return std::exchange(m_isSelected, isSelected) != isSelected;
}

void DrawnCard::paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    const QRectF rect = LineDrawing::placedOnPixels(painter, itemRects(layout).first().translated(origin));
    paint(painter, rect);
    if (m_isSelected)
        EmbedPainting::paintTint(painter, rect, m_host);
}
