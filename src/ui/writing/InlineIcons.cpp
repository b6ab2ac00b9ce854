/*
 * Makes attachments that stand in a line of text like a letter: a plain symbol, or a badge with a
 * tinted plate, a label and an optional suffix. Both are measured from the font when they are
 * built and don't change afterwards, so that size() and descent() tell the layout the same room
 * that paint() later fills. Fonts need a size in pixels, because QFont reports -1 for one set in
 * points.
 */
#include "ui/writing/InlineIcons.h"

#include "ui/text/TextMeasure.h"
#include "ui/theme/SymbolIcon.h"

#include <QPainter>

#include <cmath>

namespace {

class Symbol : public TextAttachment {
public:
    Symbol(const QString &name, const QFont &font, const QColor &color)
        : m_name(name)
        , m_side(std::round(0.9 * font.pixelSize()))
        , m_descent(0.4 * TextMeasure::heights(font).descent)
        , m_color(color)
    {
    }
    QSizeF size() const override { return {m_side, m_side}; }
    qreal descent() const override { return m_descent; }
    void paint(QPainter &painter, const QRectF &rect) const override { SymbolIcon::paint(painter, rect, m_name, m_color); }

private:
    const QString m_name;
    const qreal m_side, m_descent;
    const QColor m_color;
};

class Badge : public TextAttachment {
public:
    Badge(const QString &symbol, const QString &label, const QFont &font, const QColor &color, const InlineIcons::Suffix &suffix)
        : m_symbol(symbol)
        , m_label(label)
        , m_font(smaller(font))
        , m_suffixFont(font)
        , m_suffix(suffix)
        , m_descent(TextMeasure::heights(font).descent)
        , m_color(color)
    {
        const TextMeasure::FontHeights heights = TextMeasure::heights(m_font);
        // From left to right: inset, a symbol as wide as the label font's pixel size, gap, label,
        // inset. This needs m_font, which is why it follows the initialisers. The height leaves 4
        // units beyond the letters.
        m_plate = {std::ceil(inset + m_font.pixelSize() + gap + TextMeasure::width(label, m_font) + inset),
                   std::ceil(heights.ascent + heights.descent) + 4};
    }
    QSizeF size() const override
    {
        // The suffix stands outside the plate but counts as part of the attachment, or the text
        // that follows would run into it.
        return {m_plate.width() + (m_suffix.text.isEmpty() ? 0 : std::ceil(gap + TextMeasure::width(m_suffix.text, m_suffixFont))), m_plate.height()};
    }
    qreal descent() const override { return m_descent; }
    void paint(QPainter &painter, const QRectF &room) const override
    {
        // The room may include the suffix, so the plate takes only its own width from the left.
        const QRectF rect(room.topLeft(), m_plate);
        const qreal side = m_font.pixelSize();
        QColor plate = m_color;
        plate.setAlphaF(0.12f);
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(plate);
        painter.drawRoundedRect(rect, 4, 4);
        SymbolIcon::paint(painter, QRectF(rect.left() + inset, rect.center().y() - side / 2, side, side), m_symbol, m_color);
        painter.setFont(m_font);
        painter.setPen(m_color);
        painter.drawText(rect.adjusted(inset + side + gap, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine, m_label);
        painter.setFont(m_suffixFont);
        painter.setPen(m_suffix.color);
        // m_descent comes from the full-sized font and is also what descent() reports, so the
        // suffix shares the baseline of the text around the badge.
        painter.drawText(QPointF(rect.right() + gap, rect.bottom() - m_descent), m_suffix.text);
        painter.restore();
    }

private:
    static constexpr qreal inset = 6, gap = 4;
    static QFont smaller(QFont font)
    {
        // A font of 16 pixels becomes 14, from 13.6; the lower bound is there because QFont
        // refuses a pixel size of 0.
        font.setPixelSize(std::max(1, int(std::lround(0.85 * font.pixelSize()))));
        return font;
    }

    const QString m_symbol, m_label;
    const QFont m_font, m_suffixFont;
    const InlineIcons::Suffix m_suffix;
    const qreal m_descent;
    const QColor m_color;
    QSizeF m_plate;
};

} // namespace

std::shared_ptr<const TextAttachment> InlineIcons::symbol(const QString &name, const QFont &font, const QColor &color)
{
    return std::make_shared<Symbol>(name, font, color);
}

std::shared_ptr<const TextAttachment> InlineIcons::badge(const QString &symbol, const QString &label, const QFont &font, const QColor &color,
                                                         const Suffix &suffix)
{
    return std::make_shared<Badge>(symbol, label, font, color, suffix);
}
