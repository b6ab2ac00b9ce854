#pragma once

#include "base/TextRange.h"
#include "ui/theme/Palette.h"

#include <QFont>
#include <QPainter>

/// A text that may hold marked hits of a search, drawn line by line.
class HitWriting {
public:
    /// `ground` is the colour that the marks lie on, whatever the row has.
    HitWriting(QPainter &painter, const QFont &font, const QColor &ink, QList<TextRange> hits = {}, ThemedColor ground = Palette::listBackground)
        : m_painter(painter), m_font(font), m_ink(ink), m_hits(std::move(hits)), m_ground(ground)
    {
    }

    /// One line in the middle of the rectangle's height. `start` is where it begins in the text that was searched for hits.
    void draw(const QRectF &rect, const QString &text, qsizetype start = 0, Qt::LayoutDirection direction = Qt::LayoutDirectionAuto) const;
    void drawElided(const QRectF &rect, const QString &text, Qt::TextElideMode mode = Qt::ElideRight, qsizetype start = 0,
                    Qt::LayoutDirection direction = Qt::LayoutDirectionAuto) const;
    /// Up to two lines; the second one ends with "…" when there is more.
    void drawTwoLines(const QRectF &first, const QString &text) const;

private:
    QPainter &m_painter;
    const QFont &m_font;
    QColor m_ink;
    QList<TextRange> m_hits;
    ThemedColor m_ground;
};
