/*
 * Draws what a line has besides its letters, such as bars, bullets, checkboxes, boxes behind
 * inline text and raised footnote numbers, and works out where these go. Shapes are fitted to
 * device pixels through the painter's transform, so that edges stay sharp at any scale. The boxes
 * are derived from the paragraph's runs and the layout's rectangles, and their width depends on
 * the kerning that spaceBoxes has set. Positions are in the layout's coordinates until the paint
 * functions add the origin.
 */
#include "ui/writing/LineDrawing.h"

#include "ui/text/TextMeasure.h"
#include "ui/theme/ControlPainting.h"

#include <QPainter>
#include <QPainterPath>

#include <algorithm>
#include <cmath>

namespace {

/// Device pixels in one of ours.
qreal pixelsPerUnit(const QPainter &painter)
{
    // The lower bound keeps callers from dividing by zero when the painter is scaled to almost
    // nothing.
    return std::max(0.01, painter.deviceTransform().m22());
}

QPainterPath barPath(const QRectF &rect, LineDrawing::Corners rounded, qreal radius)
{
    // Opposite corners mustn't overlap: a radius of 4 on a bar 6 high becomes 3.
    radius = std::min({radius, rect.width() / 2, rect.height() / 2});
    const qreal top = rounded.top ? 2 * radius : 0;
    const qreal bottom = rounded.bottom ? 2 * radius : 0;
    QPainterPath path;
    // Adds one corner, clockwise. "at" is the outer corner, and dx and dy tell whether it is on
    // the right or at the bottom, where the arc's square has to be moved back inside. With size 0
    // the corner is square.
    const auto corner = [&path](QPointF at, qreal size, qreal dx, qreal dy, qreal angle) {
        if (size > 0)
            path.arcTo(QRectF(at.x() - (dx > 0 ? size : 0), at.y() - (dy > 0 ? size : 0), size, size), angle, -90);
        else
            path.lineTo(at);
    };
    // The path starts on the left edge, just below the top left arc; the corners have to follow
    // clockwise, as arcTo joins each arc to the point before it.
    path.moveTo(rect.left(), rect.top() + top / 2);
    corner(rect.topLeft(), top, 0, 0, 180);
    corner(rect.topRight(), top, 1, 0, 90);
    corner(rect.bottomRight(), bottom, 1, 1, 0);
    corner(rect.bottomLeft(), bottom, 0, 1, 270);
    path.closeSubpath();
    return path;
}

/// The part of a range on a visual line, less the blank that the wrap has taken the place of.
TextRange withoutBlankAtWrap(const LineLayout &layout, TextRange range, qsizetype line)
{
    range = range.intersection(layout.lines()[line].range);
    // Only a range that reaches the end of a wrapped line loses its trailing blanks; on the last
    // line they stay, being really there.
    if (line + 1 < layout.lines().size() && range.end() == layout.lines()[line].range.end()) {
        while (range.length > 0 && layout.paragraph().text()[range.end() - 1].isSpace())
            --range.length;
    }
    return range;
}

/// Brackets and points fill one half of their square.
bool isHalfEmpty(QChar sign, bool atItsEnd)
{
    // Closing signs and points have their empty half on the right, opening brackets on the left,
    // so the side that faces the box decides which list counts.
    return QStringView(atItsEnd ? u"、。，．）」』】〕》〉" : u"（「『【〔《〈").contains(sign);
}

/// How far a box may reach beyond its text on the left and on the right: into half of the room up to the next word, so that it stands
/// clear of it, or into the empty room beside the line, never under a letter.
std::pair<qreal, qreal> roomBeside(const LineLayout &layout, TextRange range, qsizetype line, const QRectF &box, qreal pad)
{
    const StyledParagraph &paragraph = layout.paragraph();
    const TextRange visual = layout.lines()[line].range;
    // The exact kerning that spaceBoxes sets also serves as the sign that it has made room here.
    const auto hasRoom = [&](qsizetype unit) { return visual.contains(unit) && paragraph.styleAt(unit).kern == LineDrawing::roomForBox; };
    std::pair room(pad, pad);
    for (const int step : {-1, 1}) {
        qsizetype beside = step < 0 ? range.location - 1 : range.end();
        // Hidden units take no part in what is seen, so the neighbour is the next visible one on
        // the same visual line.
        while (visual.contains(beside) && paragraph.styleAt(beside).hidden)
            beside += step;
        const QList<QRectF> neighbour = visual.contains(beside) ? layout.rects({beside, 1}, line) : QList<QRectF>();
        // With no neighbour on this line, the box may take its whole pad.
        if (neighbour.isEmpty())
            continue;
        // The side is read from the positions, not from the step: in right-to-left text the unit
        // before stands on the right.
        qreal &side = neighbour.first().center().x() < box.center().x() ? room.first : room.second;
        const QChar sign = paragraph.text()[beside];
        const qreal width = neighbour.first().width();
        // With a pad of 4, a blank 5 wide gives 2.5, and a bracket 12 wide gives 3, which is half
        // of its empty half. Before the box, a sign with added room allows the whole pad; any
        // other letter allows none.
        side = sign.isSpace() ? std::min(side, width / 2) : isHalfEmpty(sign, step < 0) ? std::min(side, width / 4) : step < 0 && hasRoom(beside) ? pad : 0;
    }
    qsizetype last = range.end() - 1;
    while (last > range.location && paragraph.styleAt(last).hidden)
        --last;
    // The rectangle then ends behind the added room, so that room is taken off again and the box
    // ends one pad after the letter.
    if (hasRoom(last)) // which the text's own width holds
        room.second = pad - LineDrawing::roomForBox;
    return room;
}

/// A run of text with the same value under one of its styles.
template <typename Get>
void visitRuns(const StyledParagraph &paragraph, Get get, const std::function<void(TextRange, const QList<StyledParagraph::Run> &)> &visit)
{
    const QList<StyledParagraph::Run> &runs = paragraph.runs();
    for (qsizetype i = 0; i < runs.size();) {
        const auto &value = get(runs[i].style);
        if (!value) {
            ++i;
            continue;
        }
        TextRange range = runs[i].range;
        QList<StyledParagraph::Run> parts;
        // Neighbouring runs with an equal value count as one even if they differ otherwise, so a
        // bold word within a highlight doesn't cut its box in pieces.
        for (; i < runs.size() && get(runs[i].style) == value; ++i) {
            range = range.united(runs[i].range);
            parts.append(runs[i]);
        }
        visit(range, parts);
    }
}

} // namespace

QRectF LineDrawing::placedOnPixels(const QPainter &painter, const QRectF &rect)
{
    const QTransform toDevice = painter.deviceTransform();
    const QRectF device = toDevice.mapRect(rect);
    const QSizeF size(std::round(device.width()), std::round(device.height()));
    // Size and place are rounded apart, around the same centre, so equal shapes stay equal
    // wherever they stand. At scale 1, a width of 14.75 from 10.25 becomes 15 from 10.
    const QPointF topLeft = device.center() - QPointF(size.width(), size.height()) / 2;
    return toDevice.inverted().mapRect(QRectF(QPointF(std::round(topLeft.x()), std::round(topLeft.y())), size));
}

QRectF LineDrawing::inFrame(const LineLayout &layout, const QRectF &mark)
{
    // Marks are given as for left-to-right text. In a container 600 wide, one from 10 to 30 lands
    // at 570 to 590 on a right-to-left line.
    const qreal left = layout.isRightToLeft() ? layout.containerWidth() - mark.right() : mark.left();
    return {left, mark.top(), mark.width(), mark.height()};
}

qreal LineDrawing::letterMiddle(const LineLayout &layout)
{
    // Half the height of a capital above the first baseline: with a baseline at 20 and capitals of
    // 10, the middle is at 15.
    return layout.lines().first().baseline - TextMeasure::heights(layout.paragraph().style.font).capHeight / 2;
}

const LineLayout::VisualLine &LineDrawing::lastFilledLine(const LineLayout &layout)
{
    // Searched from the end, as empty lines may follow the text. If all are empty the first one
    // serves, so the layout needs at least one line.
    const auto filled = std::find_if(layout.lines().crbegin(), layout.lines().crend(),
                                     [](const LineLayout::VisualLine &line) { return !line.range.isEmpty(); });
    return filled == layout.lines().crend() ? layout.lines().first() : *filled;
}

void LineDrawing::paintBar(QPainter &painter, const QRectF &rect, const QColor &color, Corners rounded, qreal radius)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(barPath(ControlPainting::onPixels(painter, rect), rounded, radius), color);
    painter.restore();
}

void LineDrawing::paintBullet(QPainter &painter, QPointF centre, int level, const QColor &color, qreal size)
{
    const QRectF rect = placedOnPixels(painter, {centre.x() - size / 2, centre.y() - size / 2, size, size});
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    // The shapes repeat every three levels: a disc for 0, a ring for 1, a square for 2, and a disc
    // again for 3.
    if (level % 3 == 1) {
        const qreal width = size * 0.2;
        painter.setPen(QPen(color, width));
        painter.setBrush(Qt::NoBrush);
        // A pen draws half its width outside the outline, so the ring is drawn that much smaller:
        // at size 10 the pen is 2 and the inset 1.
        painter.drawEllipse(rect.adjusted(width / 2, width / 2, -width / 2, -width / 2));
    } else if (level % 3 == 2) {
        painter.fillRect(placedOnPixels(painter, rect.adjusted(size / 12, size / 12, -size / 12, -size / 12)), color);
    } else {
        painter.setPen(Qt::NoPen);
        painter.setBrush(color);
        painter.drawEllipse(rect);
    }
    painter.restore();
}

void LineDrawing::paintCheckbox(QPainter &painter, const QRectF &rect, bool isChecked, const QColor &fill, const QColor &outline)
{
    const QRectF box = placedOnPixels(painter, rect);
    // The shape is designed on a grid of 15 by 15, so the radius and the tick grow with the box:
    // at 30 wide, the tick starts at 7.5 from the left.
    const qreal unit = box.width() / 15;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    if (isChecked) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(fill);
        painter.drawRoundedRect(box, 4 * unit, 4 * unit);
        QPainterPath tick(box.topLeft() + QPointF(3.75, 7.75) * unit);
        tick.lineTo(box.topLeft() + QPointF(6.5, 10.5) * unit);
        tick.lineTo(box.topLeft() + QPointF(11.25, 4.75) * unit);
        painter.strokePath(tick, QPen(Qt::white, 2 * unit, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    } else {
        const qreal scale = pixelsPerUnit(painter);
        // The outline is a whole number of device pixels, at least one. At scale 2 and a unit of
        // 1, 2.4 pixels round to 2, which is a width of 1.
        const qreal width = std::max(1.0, std::round(1.2 * unit * scale)) / scale;
        painter.setPen(QPen(outline, width));
        painter.setBrush(Qt::NoBrush);
        painter.drawRoundedRect(box.adjusted(width / 2, width / 2, -width / 2, -width / 2), 4 * unit - width / 2, 4 * unit - width / 2);
    }
    painter.restore();
}

void LineDrawing::paintText(QPainter &painter, QPointF start, const QString &text, const QFont &font, const QColor &color)
{
    painter.setFont(font);
    painter.setPen(color);
    painter.drawText(start, text);
}

bool LineDrawing::needsRoom(QChar beside, bool isBefore)
{
    // From U+2E80 on come the East Asian scripts, which put no blanks between words. Single units
    // are compared, so surrogate halves, as in emoji, count too. Blanks and half-empty signs bring
    // room of their own.
    return beside >= u'\u2E80' && !beside.isSpace() && !isHalfEmpty(beside, isBefore);
}

bool LineDrawing::hasInlineBackgrounds(const StyledParagraph &paragraph)
{
    return std::any_of(paragraph.runs().begin(), paragraph.runs().end(),
                       [](const StyledParagraph::Run &run) { return run.style.background.has_value(); });
}

bool LineDrawing::hasFootnoteMarks(const StyledParagraph &paragraph)
{
    return std::any_of(paragraph.runs().begin(), paragraph.runs().end(),
                       [](const StyledParagraph::Run &run) { return run.style.footnoteMark.has_value(); });
}

QList<std::pair<QRectF, QColor>> LineDrawing::inlineBoxes(const LineLayout &layout, std::optional<TextRange> within)
{
    QList<std::pair<QRectF, QColor>> boxes;
    visitRuns(layout.paragraph(), [](const CharStyle &style) -> const auto & { return style.background; },
              [&](TextRange range, const QList<StyledParagraph::Run> &parts) {
        if (within && !range.intersects(*within))
            return;
        // The tallest visible font in the range sets the height for the whole box, so it doesn't
        // jump where the font changes.
        TextMeasure::LetterBox letters;
        for (const StyledParagraph::Run &part : parts) {
            const TextMeasure::LetterBox own = TextMeasure::letterBox(part.style.font);
            if (!part.style.hidden && own.above + own.below > letters.above + letters.below)
                letters = own;
        }
        const InlineBackground &background = *parts.first().style.background;
        // A range may wrap, so it gets a box for every visual line that it touches, and several on
        // one line where mixed directions tear it apart.
        for (qsizetype i = layout.lineIndex({range.location}); i < layout.lines().size() && layout.lines()[i].range.location < range.end(); ++i) {
            const LineLayout::VisualLine &line = layout.lines()[i];
            for (const QRectF &rect : layout.rects(withoutBlankAtWrap(layout, range, i), i)) {
                if (rect.width() <= 0)
                    continue;
                const auto [left, right] = roomBeside(layout, range, i, rect, background.pad);
                // The box reaches 2 beyond the letters above and below: with 12 above the baseline
                // and 4 below it, it starts 14 above and is 20 high.
                boxes.append({QRectF(rect.left() - left, line.baseline - letters.above - 2, rect.width() + left + right,
                                     letters.above + letters.below + 4),
                              background.color});
            }
        }
    });
    return boxes;
}

void LineDrawing::paintInlineBoxes(QPainter &painter, const LineLayout &layout, QPointF origin)
{
    // A line may be many screens long.
    const QRectF screen = painter.combinedTransform().inverted().mapRect(QRectF(painter.viewport())).translated(-origin);
    // The viewport is mapped back into the layout's coordinates, and ranges outside the lines from
    // its top to its bottom are skipped before they are measured.
    const TextRange first = layout.lines()[layout.lineIndexAt(screen.top())].range, last = layout.lines()[layout.lineIndexAt(screen.bottom())].range;
    for (const auto &[box, color] : inlineBoxes(layout, first.united(last)))
        paintBar(painter, box.translated(origin), color, {true, true}, 4);
}

qreal LineDrawing::footnoteMarkStart(const LineLayout &layout, qsizetype offset, qsizetype line)
{
    // Painting and hit testing both ask here, so a number is found where it is drawn. Without a
    // rectangle for the unit, the position of its offset has to do.
    const QList<QRectF> room = layout.rects({offset, 1}, line);
    return room.isEmpty() ? layout.xOf(offset, line) : room.first().left();
}

void LineDrawing::paintFootnoteMarks(QPainter &painter, const LineLayout &layout, QPointF origin)
{
    for (const StyledParagraph::Run &run : layout.paragraph().runs()) {
        if (!run.style.footnoteMark)
            continue;
        const FootnoteMark &mark = *run.style.footnoteMark;
        const qsizetype line = layout.lineIndex({run.range.location});
        // The start is one unit into the room that the kerning has made, and above the line's
        // baseline: with a baseline at 20 and a raise of 6, the number stands on 14.
        const QPointF start(footnoteMarkStart(layout, run.range.location, line) + 1, layout.lines()[line].baseline - mark.raise);
        paintText(painter, origin + start, mark.text, mark.font, mark.color);
    }
}
