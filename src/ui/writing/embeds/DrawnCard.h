/*
 * Base of blocks with one item of a given size. A subclass draws it in paint(), while size,
 * spacing and selection are handled here.
 */
#pragma once

#include "ui/writing/DrawnBlock.h"

class EditorHost;

/// A line that is drawn as one card.
class DrawnCard : public DrawnBlock {
public:
    DrawnCard(EditorHost &host, QSizeF size)
        : m_host(host)
        , m_size(size)
    {
    }

    QSizeF itemSize(qsizetype item, qreal width) const override;
    bool keepsCaret() const override { return true; }
    void setSpacing(ParagraphStyle &paragraph) const override;
    bool select(TextRange part) override;
    bool showsSelection() const override { return true; }
    void paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const override;

protected:
    virtual void paint(QPainter &painter, const QRectF &rect) const = 0;

    // Held by reference, so the host has to outlive the card.
    EditorHost &m_host;

private:
    // Only the width gives way: 400 by 60 in a width of 300 becomes 300 by 60.
    const QSizeF m_size; ///< Where there is room for it.
    bool m_isSelected = false;
};
