#include "ui/media/FileThumbnail.h"

#include <QPainter>

FileThumbnail FileThumbnail::of(const QString &file, int) { return icon(file); }
// No icons yet.
FileThumbnail FileThumbnail::icon(const QString &) { return {{}, Kind::Icon}; }

void FileThumbnail::paint(QPainter &painter, const QRectF &box) const
{
    if (image.isNull())
        return;
    const qreal inset = kind == Kind::Photo ? 0 : box.height() / (kind == Kind::Icon ? 16 : 8);
    const QSizeF room = box.size() - QSizeF(2 * inset, 2 * inset);
    QRectF place({}, QSizeF(image.size()).scaled(room, kind == Kind::Photo ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio));
    place.moveCenter(box.center());
    painter.save();
    painter.setClipRect(box, Qt::IntersectClip);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, image);
    painter.restore();
}
