#include "ui/media/LinkCard.h"

#include "ui/media/LinkPreviews.h"
#include "ui/media/Pictures.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/Palette.h"

#include <QPainter>
#include <QPainterPath>
#include <QTextLayout>
#include <QUrl>

#include <algorithm>
#include <cmath>

namespace {

constexpr qreal margin = 16;
constexpr qreal radius = 8;

QSize devicePixels(const QPainter &painter, const QSizeF &size)
{
    return (size * painter.device()->devicePixelRatioF()).toSize();
}

/// As many lines as fit; the last one ends with an ellipsis when there is more.
void drawText(QPainter &painter, const QRectF &rect, const QString &text, const QFont &font, const QColor &colour)
{
    painter.setFont(font);
    painter.setPen(colour);
    const QFontMetricsF metrics(font);
    const int lines = std::max(1, int(rect.height() / metrics.height()));
    QTextLayout layout(text, font);
    layout.beginLayout();
    for (int i = 0; i < lines; ++i) {
        QTextLine line = layout.createLine();
        if (!line.isValid())
            break;
        line.setLineWidth(rect.width());
        const bool isLast = i == lines - 1;
        const QString part = isLast ? metrics.elidedText(text.sliced(line.textStart()), Qt::ElideRight, rect.width())
                                    : text.sliced(line.textStart(), line.textLength());
        painter.drawText(QPointF(rect.x(), rect.y() + i * metrics.height() + metrics.ascent()), part);
    }
    layout.endLayout();
}

/// Covers the whole right end of the card. Answers its left edge, or the card's right one while there is no picture.
qreal paintPicture(QPainter &painter, const QRectF &card, const QString &file)
{
    if (file.isEmpty())
        return card.right();
    const qreal width = std::min(120.0, std::round(card.width() * 0.32));
    const QRectF area(card.right() - width, card.top(), width, card.height());
    // A picture is wider than high as a rule, and what sticks out is cut.
    const QImage image = Pictures::shared().picture(file, devicePixels(painter, area.size() * 2));
    if (image.isNull())
        return area.left();
    QRectF place({}, QSizeF(image.size()).scaled(area.size(), Qt::KeepAspectRatioByExpanding));
    place.moveCenter(area.center());
    QPainterPath shape;
    shape.addRoundedRect(area, radius, radius);
    painter.save();
    painter.setClipPath(shape, Qt::IntersectClip);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, image);
    painter.restore();
    return area.left();
}

} // namespace

void LinkCard::paint(QPainter &painter, const QRectF &card, const QString &address, const QString &title)
{
    const LinkPreview preview = LinkPreviews::shared().preview(address).value_or(LinkPreview());
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Palette::rule());
    painter.setBrush(Palette::text.faded(0.03f)());
    painter.drawRoundedRect(card, radius, radius);

    const qreal right = paintPicture(painter, card, preview.image) - margin;
    const auto room = [&](qreal left) { return std::max(40.0, right - left); };
    const qreal left = card.left() + margin;
    QRectF line(left, card.bottom() - 32, 16, 16);
    const qreal height = std::min(40.0, line.top() - card.top() - margin);
    drawText(painter, QRectF(left, card.top() + margin, room(left), height), preview.title.isEmpty() ? title : preview.title,
             Fonts::interface(14, QFont::DemiBold), Palette::text());

    if (!preview.icon.isEmpty()) {
        painter.drawImage(line, Pictures::shared().picture(preview.icon, devicePixels(painter, line.size())));
        line.moveLeft(left + 24);
    }
    line.setWidth(room(line.left()));
    const QString host = QUrl(address).host();
    drawText(painter, line, host.isEmpty() ? address : host, Fonts::interface(12), Palette::secondaryText());
    painter.restore();
}
