/*
 * Paints a card from what LinkPreviews already knows, with the given title and the address
 * standing in for what is missing. The picture goes first, since its left edge decides how much
 * width the text gets. Title and site line then share drawText, which breaks, shortens and centres
 * them.
 */
#include "ui/media/LinkCard.h"

#include "ui/media/LinkPreviews.h"
#include "ui/media/Pictures.h"
#include "ui/text/WholeSigns.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/Palette.h"

#include <QPainter>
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

/// In the middle of the box; what doesn't fit into the last line ends with an ellipsis.
void drawText(QPainter &painter, const QRectF &box, const QString &written, int mostLines)
{
    const QString text = WholeSigns::joined(written);
    const QFontMetricsF metrics(painter.font());
    QTextLayout layout(text, painter.font());
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    QStringList lines;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid() && lines.size() < mostLines; line = layout.createLine()) {
        line.setLineWidth(box.width());
        // The last line allowed takes all the text that is left, not just what the layout put
        // there; otherwise nothing would be too long and no ellipsis would show.
        const bool isLast = lines.size() == mostLines - 1;
        lines.append(isLast ? metrics.elidedText(text.sliced(line.textStart()), Qt::ElideRight, box.width())
                            : text.sliced(line.textStart(), line.textLength()));
    }
    layout.endLayout();
    // Lines move closer where the box is too low: two lines in 34 get 17 at most. The 1 avoids a
    // division by zero for empty text.
    const qreal height = std::min(metrics.height(), box.height() / std::max<qsizetype>(lines.size(), 1));
    QRectF place(box.left(), box.center().y() - height * lines.size() / 2, box.width(), height);
    for (const QString &line : std::as_const(lines)) {
        painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine | Qt::TextDontClip, line);
        place.translate(0, height);
    }
}

/// Covers the whole right end of the card. Answers its left edge, or the card's right one while there is no picture.
qreal paintPicture(QPainter &painter, const QRectF &card, const QString &file)
{
    if (file.isEmpty())
        return card.right();
    // A card 300 wide gives the picture 96; from 375 on it stays at 120.
    const qreal width = std::min(120.0, std::round(card.width() * 0.32));
    const QRectF area(card.right() - width, card.top(), width, card.height());
    // A picture is wider than high as a rule, and what sticks out is cut.
    const QImage image = Pictures::shared().picture(file, devicePixels(painter, area.size() * 2));
    // The space stays reserved while the picture is missing, so the text needn't be broken anew
    // when it comes.
    if (image.isNull())
        return area.left();
    QRectF place({}, QSizeF(image.size()).scaled(area.size(), Qt::KeepAspectRatioByExpanding));
    place.moveCenter(area.center());
    QBrush brush(image); // a clip would leave the corners rough
    // A brush starts at the painter's origin in the image's own pixels, so it is scaled and moved
    // to the place. For 480 x 270 in an area of 96 x 80, the place is about 142 x 80, and 23 on
    // either side fall outside the rectangle.
    brush.setTransform(QTransform::fromTranslate(place.left(), place.top()).scale(place.width() / image.width(), place.height() / image.height()));
    painter.setPen(Qt::NoPen);
    painter.setBrush(brush);
    painter.drawRoundedRect(area, radius, radius);
    return area.left();
}

} // namespace

void LinkCard::paint(QPainter &painter, const QRectF &card, const QString &address, const QString &title)
{
    const LinkPreview preview = LinkPreviews::shared().preview(address).value_or(LinkPreview());
    painter.save();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    const qreal right = paintPicture(painter, card, preview.image) - margin;
    // At least 40, so that a very narrow card can't give a negative width.
    const auto room = [&](qreal left) { return std::max(40.0, right - left); };
    const qreal left = card.left() + margin;
    painter.setFont(Fonts::interface(14, QFont::DemiBold));
    painter.setPen(Palette::text());
    drawText(painter, QRectF(left, card.top() + 8, room(left), 34), preview.title.isEmpty() ? title : preview.title, 2);

    // Sits 16 above the card's lower edge. With an icon the text starts 24 further right: 16 for
    // the icon and 8 between them.
    QRectF line(left, card.bottom() - 32, 16, 16);
    if (!preview.icon.isEmpty()) {
        painter.drawImage(line, Pictures::shared().picture(preview.icon, devicePixels(painter, line.size())));
        line.moveLeft(left + 24);
    }
    line.setWidth(room(line.left()));
    const QString host = QUrl(address).host();
    painter.setFont(Fonts::interface(12));
    painter.setPen(Palette::secondaryText());
    // An address without a host, such as a mailto one, is shown whole.
    drawText(painter, line, host.isEmpty() ? address : host, 1);
    painter.restore();
}
