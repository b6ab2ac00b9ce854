// The surface's picture: selection, composed text and the caret, between what the flow paints.
#include "ui/text/TextMeasure.h"
#include "ui/text/TextSurface.h"

#include <QPaintEvent>
#include <QPainter>
#include <QPainterPath>

#include <algorithm>
#include <cmath>

namespace {

/// A colour that looks the same on this ground, and lets other grounds show through as far as possible: bars, boxes and
/// highlights stay to be seen where text is selected.
QColor seenThrough(const QColor &color, const QColor &ground)
{
    const float strength = color.alphaF();
    const auto least = [](float wanted, float behind) { return wanted > behind ? (wanted - behind) / (1 - behind) : behind > 0 ? (behind - wanted) / behind : 0; };
    const float alpha = std::clamp(std::max({least(color.redF(), ground.redF()), least(color.greenF(), ground.greenF()),
                                             least(color.blueF(), ground.blueF())}), 0.3f, 1.0f);
    const auto part = [alpha](float wanted, float behind) { return std::clamp((wanted - (1 - alpha) * behind) / alpha, 0.0f, 1.0f); };
    return QColor::fromRgbF(part(color.redF(), ground.redF()), part(color.greenF(), ground.greenF()), part(color.blueF(), ground.blueF()), alpha * strength);
}

} // namespace

void TextSurface::setColors(const Colors &colors)
{
    m_colors = colors;
    setAttribute(Qt::WA_OpaquePaintEvent, colors.background.isValid() && colors.background.alpha() == 255);
    update();
}

void TextSurface::paintEvent(QPaintEvent *event)
{
    QPainter painter(this);
    if (m_colors.background.isValid())
        painter.fillRect(event->rect(), m_colors.background);
    painter.setClipRect(event->rect()); // whoever draws something large can ask for it
    painter.translate(textOrigin());
    const QRectF area = QRectF(event->rect()).translated(-textOrigin());

    paintBehind(painter, area);
    paintSelection(painter, area);
    m_flow.paintText(painter, area);
    paintOver(painter, area);
    paintMarked(painter);

    m_drewCaret = shouldDrawInsertionPoint();
    const auto caretLine = m_drewCaret ? m_flow.frameFor(caret().offset) : std::nullopt;
    const bool isOutOfSight = caretLine && !caretLine->translated(textOrigin()).intersects(visiblePart());
    if (m_drewCaret && !isOutOfSight) { // its line would be laid out anew for each step of a wheel
        const QRectF shape = caretShape(caret());
        m_caretArea = shape.translated(textOrigin()).toAlignedRect(); // where it blinks, after whatever was laid out anew
        if (m_blink.isShown())
            painter.fillRect(shape, m_colors.caret.isValid() ? m_colors.caret : m_colors.text);
    }
    if (const auto &dropped = m_mouse->dropCaret())
        painter.fillRect(caretShape(*dropped), m_colors.text);
}

QList<QRectF> TextSurface::selectionRects(const QRectF &area) const
{
    return m_flow.selectionRects(m_selection, area.top(), area.bottom());
}

void TextSurface::paintSelection(QPainter &painter, const QRectF &area)
{
    if (m_selection.isEmpty())
        return;
    QColor color = m_colors.selection;
    if (!isFocused()) {
        if (m_colors.inactiveSelection.isValid())
            color = m_colors.inactiveSelection;
        else
            color.setAlphaF(color.alphaF() / 2);
    }
    QPainterPath selected; // as one shape: no place is painted twice
    selected.setFillRule(Qt::WindingFill);
    for (const QRectF &rect : selectionRects(area))
        selected.addRect(rect);
    painter.fillPath(selected, m_colors.background.isValid() ? seenThrough(color, m_colors.background) : color);
}

/// Underlined as the input method says; the part that is being converted has a thicker line.
void TextSurface::paintMarked(QPainter &painter)
{
    const std::optional<TextRange> marked = markedRange();
    if (!marked)
        return;
    const QList<Clause> clauses = m_clauses.isEmpty() ? QList<Clause>{{{0, marked->length}, {}}} : m_clauses;
    for (const Clause &clause : clauses) {
        const bool current = clause.format.background().style() != Qt::NoBrush;
        // Many say nothing, and still nobody should take composed text for written text.
        if (!current && clause.format.hasProperty(QTextFormat::TextUnderlineStyle)
            && clause.format.underlineStyle() == QTextCharFormat::NoUnderline)
            continue;
        QPen pen(m_colors.text, current ? 2 : 1, Qt::SolidLine, Qt::FlatCap);
        if (clause.format.underlineStyle() == QTextCharFormat::DashUnderline)
            pen.setStyle(Qt::DashLine);
        else if (clause.format.underlineStyle() == QTextCharFormat::DotLine)
            pen.setStyle(Qt::DotLine);
        painter.setPen(pen);
        paintUnderline(painter, clause.range.shifted(marked->location).intersection(*marked));
    }
}

/// Below the ink of kanji, and clear of it.
void TextSurface::paintUnderline(QPainter &painter, TextRange range)
{
    while (!range.isEmpty()) {
        const std::optional<TextFlow::PlacedLine> line = m_flow.lineFor(range.location);
        if (!line)
            return;
        const TextRange part = range.intersection(line->range);
        const int size = line->layout->paragraph().style.font.pixelSize();
        const qreal gap = std::ceil(0.09 * size) + std::round(0.07 * size) + painter.pen().widthF() / 2;
        for (qsizetype i = 0; i < line->layout->lines().size(); ++i) {
            const qreal y = std::round(line->top + line->layout->lines()[i].baseline) + gap;
            for (const QRectF &rect : line->layout->rects(part.shifted(-line->range.location), i))
                painter.drawLine(QPointF(rect.left(), y), QPointF(rect.right() - 1, y)); // a gap between two clauses
        }
        if (part.isEmpty())
            return;
        range = TextRange::between(part.end(), range.end());
    }
}

// Caret

bool TextSurface::shouldDrawInsertionPoint() const
{
    return isFocused() && m_selection.isEmpty() && !m_composingHidesCaret;
}

/// As high as the letters, not as the room between the lines; beside a picture, as high as that.
QRectF TextSurface::caretShape(TextCaret caret) const
{
    const QRectF line = m_flow.caretRect(caret);
    qreal top = line.top(), bottom = line.bottom();
    if (const std::optional<TextFlow::PlacedLine> placed = m_flow.lineFor(caret.offset)) {
        const LineLayout &layout = *placed->layout;
        const LineLayout::VisualLine &visual = layout.lines()[layout.lineIndex({caret.offset - placed->range.location, caret.upstream})];
        const TextMeasure::FontHeights font = TextMeasure::heights(layout.paragraph().style.font);
        const bool isBehindPicture = layout.caretGap({caret.offset - placed->range.location, caret.upstream}) > 0;
        if (line.height() < 2 * font.lineHeight() && !isBehindPicture) {
            top = std::max(top, std::round(placed->top + visual.baseline - font.ascent));
            bottom = std::min(bottom, std::round(placed->top + visual.baseline + font.descent));
        }
    }
    return {std::max(0.0, std::round(line.x()) - 1), top, 2, bottom - top};
}

/// Shows it at its new place; from there it blinks on as the desktop says.
void TextSurface::restartCaret()
{
    m_blink.restart(shouldDrawInsertionPoint());
    updateCaret();
}

void TextSurface::updateCaret()
{
    if (!m_caretArea.isNull())
        update(m_caretArea);
    m_caretArea = {};
    if (!isVisible())
        return;
    updateMicroFocus(); // also while text is selected: what is written next counts from there
    if (!shouldDrawInsertionPoint())
        return;
    m_caretArea = caretShape(caret()).translated(textOrigin()).toAlignedRect();
    update(m_caretArea);
}

// What has to be painted again

void TextSurface::updateBand(qreal top, qreal bottom)
{
    const qreal above = std::floor(top + textOrigin().y()), below = std::ceil(bottom + textOrigin().y());
    update(QRectF(0, above, width(), below - above).toAlignedRect() & visiblePart().toAlignedRect());
}

void TextSurface::updateRange(TextRange range)
{
    if (!isVisible())
        return;
    range = clamped(range);
    const auto frame = [this](qsizetype offset) {
        const std::optional<QRectF> line = m_flow.frameFor(offset);
        return line ? *line : m_flow.caretRect({offset});
    };
    // A selection that begins or ends between two lines also decides over the space above.
    updateBand(frame(std::max<qsizetype>(0, range.location - 1)).top(), frame(range.end()).bottom());
}
