/*
 * Finds a small picture for a file and paints it by its kind. A picture comes from Pictures, and a
 * null one means that it may still arrive; once the file is known to be unreadable or refused, the
 * icon of its type takes its place. Icons are made after the current event, kept by extension, and
 * announced by the same signal as pictures. Painting a null image does nothing, so callers can
 * paint at once and again on that signal.
 */
#include "ui/media/FileThumbnail.h"

#include "core/markdown/FileExtensions.h"
#include "ui/media/FileSymbol.h"
#include "ui/media/MediaFacts.h"
#include "ui/media/Pictures.h"
#include "ui/media/SeenFiles.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/SymbolIcon.h"

#include <QFileInfo>
#include <QHash>
#include <QIcon>
#include <QMimeDatabase>
#include <QPainter>
#include <QPainterPath>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

constexpr int iconSize = 128;
constexpr qreal radius = 8;

/// The desktop's icon for files with this extension, else a symbol of ours.
QImage typeIcon(const QString &extension)
{
    // The made-up name "a.pdf" is enough, as MatchExtension goes by the name and opens no file.
    const QMimeType type = QMimeDatabase().mimeTypeForFile(u"a."_s + extension, QMimeDatabase::MatchExtension);
    for (const QString &name : {type.iconName(), type.genericIconName(), u"text-x-generic"_s})
        if (const QIcon icon = QIcon::fromTheme(name); !icon.isNull())
            if (const QImage image = icon.pixmap(QSize(iconSize, iconSize), 1).toImage(); !image.isNull())
                return image;
    QImage image(iconSize, iconSize, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    // Without an extension, fileSymbol would answer with the photo symbol, so the document is
    // named here.
    SymbolIcon::paint(painter, image.rect(), extension.isEmpty() ? u"doc"_s : fileSymbol(u"a."_s + extension), Palette::secondaryText());
    return image;
}

/// Twice the box: a photograph that fills it is larger than the box one way.
QSize pictureSize(int side) { return {2 * side, 2 * side}; }

FileThumbnail::Kind kindOf(const QString &file)
{
    return imageExtensions().contains(QFileInfo(file).suffix().toLower()) ? FileThumbnail::Kind::Photo : FileThumbnail::Kind::Document;
}

} // namespace

FileThumbnail FileThumbnail::of(const QString &file, int side)
{
    const QImage image = Pictures::shared().picture(file, pictureSize(side));
    // A null image alone may just be on its way; an icon shown then would flicker before the
    // picture.
    if (image.isNull() && (MediaFacts::shared().isUnreadable(file) || SeenFiles::shared().isRefused(file)))
        return icon(file);
    return {image, kindOf(file)};
}

FileThumbnail FileThumbnail::kept(const QString &file, int side)
{
    return {Pictures::shared().kept(file, pictureSize(side)), kindOf(file)};
}

FileThumbnail FileThumbnail::icon(const QString &name)
{
    static QHash<QString, QImage> icons;
    const QString extension = QFileInfo(name).suffix().toLower();
    // The empty entry marks the icon as under way, so that repaints before the timer fires don't
    // ask for it again. Until then callers get a null image.
    if (!icons.contains(extension)) {
        // The desktop takes up to 50 ms for its first icon: whatever is being painted goes first.
        icons.insert(extension, {});
        QTimer::singleShot(0, &Pictures::shared(), [extension] {
            icons[extension] = typeIcon(extension);
            emit Pictures::shared().loaded({});
        });
    }
    return {icons[extension], Kind::Icon};
}

void FileThumbnail::paint(QPainter &painter, const QRectF &box, qreal radius) const
{
    if (image.isNull())
        return;
    // A box 64 high leaves 4 around an icon and 8 around a document, but nothing around a
    // photograph.
    const qreal inset = kind == Kind::Photo ? 0 : box.height() / (kind == Kind::Icon ? 16 : 8);
    const QSizeF room = box.size() - QSizeF(2 * inset, 2 * inset);
    // A photograph of 400 x 200 in a box of 64 x 64 becomes 128 x 64: 32 stick out on either side,
    // for the clip below to cut.
    QRectF place({}, QSizeF(image.size()).scaled(room, kind == Kind::Photo ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio));
    place.moveCenter(box.center());
    painter.save();
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    if (kind == Kind::Photo) {
        QPainterPath shape;
        shape.addRoundedRect(box, radius, radius);
        // Intersecting keeps a clip that the caller has set; replacing it could paint outside a
        // list's visible part.
        painter.setClipPath(shape, Qt::IntersectClip);
    }
    painter.drawImage(place, image);
    painter.restore();
}

void FileThumbnail::paintFramed(QPainter &painter, const QRectF &box, ThemedColor frame, qreal width) const
{
    // The order matters: the ground shows through around documents and icons, and the frame comes
    // last because a photograph would cover it. The radius is the constant of this file, while in
    // paint the parameter hides it.
    ControlPainting::box(painter, box, radius, Palette::codeBackground());
    paint(painter, box, radius);
    ControlPainting::box(painter, box, radius, {}, frame(), width);
}
