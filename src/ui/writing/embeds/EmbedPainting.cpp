/*
 * Paints the parts that pictures and cards share, each within the rectangle it is given. The
 * painting functions save the painter and restore it, so that clips, pens and scales don't leak
 * into what is painted next. paintPicture() works in device pixels, the others in the coordinates
 * of the caller. Frames are drawn on a rectangle made smaller by half the width of their pen,
 * because Qt centres a line on its path and half of it would otherwise fall outside.
 */
#include "ui/writing/embeds/EmbedPainting.h"

#include "ui/writing/EditorHost.h"
#include "ui/writing/EditorStyle.h"
#include "ui/writing/MissingFile.h"
#include "ui/text/TextMeasure.h"
#include "ui/text/TextSurface.h"
#include "ui/text/WholeSigns.h"
#include "ui/theme/EditorColors.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/Palette.h"
#include "ui/theme/SymbolIcon.h"

#include <QPainter>
#include <QPainterPath>

#include <cmath>

namespace {

QPainterPath rounded(const QRectF &rect, qreal radius)
{
    QPainterPath path;
    path.addRoundedRect(rect, radius, radius);
    return path;
}

} // namespace

QSize EmbedPainting::devicePixels(const QPainter &painter, const QRectF &rect)
{
    const qreal scale = painter.device()->devicePixelRatioF();
    // At a ratio of 2, a place of 100.5 by 60 has 201 by 120 pixels.
    return {qRound(rect.width() * scale), qRound(rect.height() * scale)};
}

void EmbedPainting::paintPicture(QPainter &painter, const QRectF &rect, const QImage &image)
{
    painter.save();
    painter.setPen(Qt::NoPen);
    if (image.isNull()) {
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setBrush(Palette::codeBackground());
        painter.drawRoundedRect(rect, radius, radius);
        // The early way out needs its own restore to balance the save above.
        return painter.restore();
    }
    // In device pixels, an image of the right size is copied as it is. Only its corners are cut from it, which takes longer.
    const qreal scale = painter.device()->devicePixelRatioF();
    // Undoes the ratio of the device, so that one unit is one of its pixels, provided that the
    // painter isn't scaled otherwise.
    painter.scale(1 / scale, 1 / scale);
    const QSize size = devicePixels(painter, rect);
    const QRect place(QPoint(qRound(rect.left() * scale), qRound(rect.top() * scale)), size);
    // At a ratio of 2 the radius of 8 becomes 16. It is held to half of each side so that the
    // corners can't overlap: a picture 20 pixels wide gets 10.
    const int corner = std::min({int(std::ceil(radius * scale)), size.width() / 2, size.height() / 2});
    const bool isExact = image.size() == size;
    const auto paint = [&] {
        isExact ? painter.drawImage(place.topLeft(), image) : painter.drawImage(place, image);
    };
    painter.setRenderHint(QPainter::SmoothPixmapTransform, !isExact);
    const QRegion all(place);
    QRegion corners;
    // QRect::right() is the last column inside, hence the 1: from 10 and 100 wide it is 109, and a
    // corner of 16 begins at 94 and ends at 109.
    for (const int x : {place.left(), place.right() + 1 - corner}) {
        for (const int y : {place.top(), place.bottom() + 1 - corner})
            corners += QRect(x, y, corner, corner);
    }
    painter.save();
    // The two regions don't overlap, so no pixel is painted twice. Intersecting keeps the clip
    // that the caller has set.
    painter.setClipRegion(all - corners, Qt::IntersectClip);
    paint();
    painter.restore();
    painter.setClipRegion(corners, Qt::IntersectClip);
    painter.setRenderHint(QPainter::Antialiasing);
    QBrush brush(image);
    // Scaling applies first, then the move: the image is stretched to the size of the place, and
    // its origin lands on the upper left corner. Without this, the brush would start at the origin
    // of the painter.
    brush.setTransform(QTransform::fromTranslate(place.left(), place.top())
                           .scale(qreal(size.width()) / image.width(), qreal(size.height()) / image.height()));
    painter.setBrush(brush);
    painter.drawRoundedRect(place, corner, corner);
    painter.restore();
}

void EmbedPainting::paintBadge(QPainter &painter, const QRectF &rect, const QString &text)
{
    static const QFont font = Fonts::interface(11, QFont::DemiBold);
    const qreal width = std::ceil(TextMeasure::width(text, font)), height = std::ceil(QFontMetricsF(font).height());
    // The badge is 16 wider and 8 higher than its text and keeps 8 free on each side, which makes
    // 32 and 24. A text 60 wide needs a picture at least 92 wide.
    if (rect.width() < width + 32 || rect.height() < height + 24)
        return;
    const QRectF badge(rect.left() + 8, rect.bottom() - 16 - height, width + 16, height + 8);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(rounded(badge, 4), QColor(0, 0, 0, 153));
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(badge, Qt::AlignCenter | Qt::TextSingleLine, text);
    painter.restore();
}

void EmbedPainting::paintWords(QPainter &painter, const QRectF &rect, const QList<QRectF> &places)
{
    if (places.isEmpty())
        return;
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    // The marks reach a little beyond their words, and near a corner they would stick out of the
    // picture.
    painter.setClipPath(rounded(rect, radius), Qt::IntersectClip);
    for (const QRectF &place : places) {
        // Places are fractions of the picture: a width of 0.25 and a height of 0.05 in 400 by 300
        // make 100 by 15. Tiny ones grow to 8 by 6 so that they can be seen.
        const QSizeF size = QSizeF(place.width() * rect.width(), place.height() * rect.height()).expandedTo({8, 6});
        const QRectF mark(rect.topLeft() + QPointF(place.x() * rect.width(), place.y() * rect.height()), size);
        const QPainterPath shape = rounded(mark.adjusted(-2, -1.5, 2, 1.5), 3);
        painter.setCompositionMode(QPainter::CompositionMode_Multiply); // the letters stay as dark as they are
        painter.fillPath(shape, Palette::searchYellow.faded(0.5f)());
        // Back to normal, so that the border keeps its own colour instead of darkening with the
        // picture.
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
        painter.strokePath(shape, Palette::searchYellowCurrentBorder.faded(0.9f)());
    }
    painter.restore();
}

void EmbedPainting::paintFoundFrame(QPainter &painter, const QRectF &rect)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(EditorColors::searchHitBorder(), 3.5));
    painter.setBrush(Qt::NoBrush);
    painter.drawRoundedRect(rect.adjusted(1.75, 1.75, -1.75, -1.75), 6.5, 6.5);
    painter.restore();
}

void EmbedPainting::paintMissing(QPainter &painter, const QRectF &rect, const MissingFile &missing)
{
    static const QFont font = Fonts::interface(11);
    const QColor color = Palette::secondaryText();
    const qreal line = QFontMetricsF(font).height(), width = rect.width() - 16;
    // A quarter of the height, up to 28: a place 100 high gets an icon of 25.
    const qreal icon = std::min(rect.height() * 0.25, 28.0);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    QPen frame(Palette::rule());
    frame.setDashPattern({4, 3});
    painter.setPen(frame);
    painter.setBrush(Palette::codeBackground());
    painter.drawRoundedRect(rect.adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    // Icon, gap and both lines are centred as one piece. With an icon of 28 and lines of 14 they
    // are 62 high and begin 31 above the centre.
    qreal top = rect.center().y() - (icon + 6 + 2 * line) / 2;
    SymbolIcon::paint(painter, QRectF(rect.center().x() - icon / 2, top, icon, icon), missing.symbol, color);
    top += icon + 6;
    painter.setFont(font);
    painter.setPen(color);
    // The problem stands above the name. Each is shortened in the middle, which keeps the ending
    // of a file name in sight.
    for (const QString &text : {missing.problem(), missing.file()}) {
        painter.drawText(QRectF(rect.left() + 8, top, width, line), Qt::AlignCenter | Qt::TextSingleLine,
                         QFontMetricsF(font).elidedText(WholeSigns::joined(text), Qt::ElideMiddle, width));
        top += line;
    }
    painter.restore();
}

void EmbedPainting::paintCard(QPainter &painter, const QRectF &rect)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Palette::rule());
    painter.setBrush(Palette::text.faded(0.03f)());
    painter.drawRoundedRect(rect.adjusted(0.5, 0.5, -0.5, -0.5), radius, radius);
    painter.restore();
}

void EmbedPainting::paintTint(QPainter &painter, const QRectF &rect, EditorHost &host)
{
    QColor color = host.surface().isFocused() ? host.editorStyle().selection : Palette::tertiaryLabel();
    // Half of the colour's own opacity, so that what lies below still shows through: 0.8 becomes
    // 0.4.
    color.setAlphaF(color.alphaF() * 0.5f);
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(rounded(rect, radius), color);
    painter.restore();
}
