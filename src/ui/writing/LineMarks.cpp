/*
 * Works out where the marks around a line stand, and paints them behind or over its text.
 * Rectangles are measured from the side where the text begins; where a mark must change sides,
 * inFrame() is applied before the shift by `origin`. The classes derived from TextMarks call its
 * version in their own paint methods, or the inline boxes and footnote marks would be missing.
 * Targets for clicks use the same unmirrored measure as the marks, so the two must be changed
 * together.
 */
#include "ui/writing/LineMarks.h"

#include "ui/writing/LineDrawing.h"
#include "ui/text/TextMeasure.h"
#include "ui/theme/SymbolIcon.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

QRectF around(QPointF centre, qreal size)
{
    return {centre.x() - size / 2, centre.y() - size / 2, size, size};
}

/// Symbols leave a little room in their square, so it may stand on whole pixels.
void paintSymbol(QPainter &painter, const QRectF &rect, const QString &name, const QColor &color)
{
    SymbolIcon::paint(painter, LineDrawing::placedOnPixels(painter, rect), name, color);
}

} // namespace

// The ground comes first, since painted later it would cover the inline boxes.
void TextMarks::paintBehind(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    if (ground)
        ground->paintBehind(painter, layout, origin);
    LineDrawing::paintInlineBoxes(painter, layout, origin);
}

void TextMarks::paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    LineDrawing::paintFootnoteMarks(painter, layout, origin);
}

// The margin lies before the text's edge, so x is negative. Only the first visual line counts,
// even if the heading wraps.
QRectF FoldMark::target(const LineLayout &layout) const
{
    const QRectF line = layout.lines().first().bounds;
    return {-24, line.top(), 24, line.height()};
}

void FoldMark::paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    TextMarks::paintOver(painter, layout, origin);
    // With the default offset of 12, the square of 20 reaches from -22 to -2, inside the 24 pixels
    // of target(). A folded mark points in the direction of the text.
    if (isShown)
        paintSymbol(painter, LineDrawing::inFrame(layout, around({-offset, LineDrawing::letterMiddle(layout)}, 20)).translated(origin),
                    !isFolded ? u"chevron.down"_s : layout.isRightToLeft() ? u"chevron.left"_s : u"chevron.right"_s, color);
}

void TitlePlaceholder::paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    TextMarks::paintOver(painter, layout, origin);
    // The layout itself says where the marker's characters end, so this place doesn't go through
    // inFrame().
    const QPointF start(layout.xOf({markerLength}) + gap, layout.lines().first().baseline);
    LineDrawing::paintText(painter, origin + start, text, font, color);
}

void Bullet::paint(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    // At scale 1 and x = 0, the square reaches from 5.5 to 11.5. Mirroring moves its centre but
    // leaves its width, and these two are what paintBullet() gets.
    const QRectF disc = around({x + 8.5 * scale, LineDrawing::letterMiddle(layout)}, 6 * scale);
    LineDrawing::paintBullet(painter, LineDrawing::inFrame(layout, disc).center() + origin, level, color, disc.width());
}

void BulletMark::paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    TextMarks::paintOver(painter, layout, origin);
    bullet.paint(painter, layout, origin);
}

QRectF TaskMark::box(const LineLayout &layout) const
{
    // The middle is 8.5 from x, as with a bullet, so both kinds of item line up. At scale 1 the
    // box reaches from x + 1 to x + 16.
    return around({x + 8.5 * scale, LineDrawing::letterMiddle(layout)}, 15 * scale);
}

QRectF TaskMark::target(const LineLayout &layout) const
{
    const QRectF line = layout.lines().first().bounds;
    // At scale 1 this reaches from x - 2 to x + 20, which leaves 3 pixels before the box and 4
    // behind it.
    return {x - 2 * scale, line.top(), 22 * scale, line.height()};
}

void TaskMark::paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    TextMarks::paintOver(painter, layout, origin);
    LineDrawing::paintCheckbox(painter, LineDrawing::inFrame(layout, box(layout)).translated(origin), isChecked, fill, outline);
}

std::optional<QRectF> FootnoteNumber::target(const LineLayout &layout) const
{
    const QRectF line = layout.lines().first().bounds;
    // Without a number nothing is painted, so there is nothing to hit either; otherwise the whole
    // indent counts.
    return text.isEmpty() ? std::nullopt : std::optional(QRectF(0, line.top(), indent, line.height()));
}

void FootnoteNumber::paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    TextMarks::paintOver(painter, layout, origin);
    if (text.isEmpty())
        return;
    const qreal width = TextMeasure::width(text, font);
    // The number ends 0.3 of the font size before the text: with an indent of 40, a font of 10
    // pixels and a width of 12, it starts at 40 - 3 - 12 = 25. The font must be sized in pixels,
    // as pixelSize() is -1 for one sized in points. The height is 0 because the corner is used as
    // a point on the baseline.
    const QRectF number(indent - font.pixelSize() * 0.3 - width, layout.lines().first().baseline, width, 0);
    // There, the dot stands to the left of the digits.
    const QString shown = layout.isRightToLeft() ? u'\u200f' + text + u'\u200f' : text;
    LineDrawing::paintText(painter, LineDrawing::inFrame(layout, number).topLeft() + origin, shown, font, color);
}

QRectF QuoteBars::bar(const LineLayout &layout, int level) const
{
    const TextMeasure::LetterBox letters = TextMeasure::letterBox(font);
    // A level that the neighbour has too runs to the edge of the frame, so the bars meet; any
    // other stops at the letters. With depthAbove = 1, level 0 starts at 0 and level 1 at the top
    // of the letters.
    const qreal top = level < depthAbove ? 0 : layout.lines().first().baseline - letters.above;
    const qreal bottom = level < depthBelow ? layout.height() : LineDrawing::lastFilledLine(layout).baseline + letters.below;
    return {level * step, top, 4, std::max(bottom - top, 4.0)};
}

void QuoteBars::paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    TextMarks::paintOver(painter, layout, origin);
    // An end is rounded under the condition by which bar() stops it at the letters, so the two
    // must stay in step.
    for (int level = 0; level < depth; ++level)
        LineDrawing::paintBar(painter, LineDrawing::inFrame(layout, bar(layout, level)).translated(origin), color, {level >= depthAbove, level >= depthBelow}, 2);
    if (bullet)
        bullet->paint(painter, layout, origin);
}

QRectF CalloutMarks::bar(const LineLayout &layout) const
{
    const TextMeasure::LetterBox letters = TextMeasure::letterBox(font);
    // Between the first and the last line the bar fills the whole height of the frame and joins
    // its neighbours. The minimum of 4 leaves room for two rounded ends of radius 2.
    const qreal top = isFirst ? layout.lines().first().baseline - letters.above : 0;
    const qreal bottom = isLast ? LineDrawing::lastFilledLine(layout).baseline + letters.below : layout.height();
    return {0, top, 4, std::max(bottom - top, 4.0)};
}

QRectF CalloutMarks::icon(const LineLayout &layout) const
{
    return around({indent + 7.5 * scale, LineDrawing::letterMiddle(layout)}, 19 * scale);
}

void CalloutMarks::paintBehind(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    // The bar comes before the ground and the inline boxes, which therefore lie on top of it where
    // they overlap.
    LineDrawing::paintBar(painter, LineDrawing::inFrame(layout, bar(layout)).translated(origin), barColor, {isFirst, isLast}, 2);
    TextMarks::paintBehind(painter, layout, origin);
}

void CalloutMarks::paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    TextMarks::paintOver(painter, layout, origin);
    if (bullet)
        bullet->paint(painter, layout, origin);
    if (!symbol.isEmpty())
        paintSymbol(painter, LineDrawing::inFrame(layout, icon(layout)).translated(origin), symbol, iconColor);
    if (title) {
        // The title is painted from its left end. In right-to-left text, its location is at the
        // right end, so the width is taken off.
        const qreal width = layout.isRightToLeft() ? TextMeasure::width(title->text, title->font) : 0;
        const QPointF start(layout.xOf({title->location}) - width, layout.lines().first().baseline);
        LineDrawing::paintText(painter, origin + start, title->text, title->font, title->color);
    }
}

QRectF CodeBox::box(const LineLayout &layout) const
{
    const qreal top = isFirst ? layout.lines().first().bounds.top() : 0;
    const qreal bottom = isLast ? LineDrawing::lastFilledLine(layout).bounds.bottom() + bottomPadding : layout.height();
    // With left = 20, an overhang of 8 and a container of 600, the box starts at 12 and is 596
    // wide, so it ends at 608, again 8 beyond the text.
    return {left - overhang, top, layout.containerWidth() - left + 2 * overhang, std::max(bottom - top, 0.0)};
}

void CodeBox::paintBehind(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    LineDrawing::paintBar(painter, box(layout).translated(origin), color, {isFirst, isLast}, 8);
}
