#pragma once

#include <QImage>
#include <QString>

class QPainter;

/// A small picture of a file: of what it shows, else the icon of its type.
///
/// The note list, the gallery and the cards of files in notes show files by these, alike.
struct FileThumbnail {
    enum class Kind { Photo, Document, Icon };

    QImage image; ///< none while it is on its way; `Pictures::loaded` tells of it
    Kind kind = Kind::Photo;

    /// `side`: of the box that it is for, in device pixels.
    static FileThumbnail of(const QString &file, int side);
    /// The icon for a file of this name, which needn't exist.
    static FileThumbnail icon(const QString &name);

    /// Photographs fill the box and are cut; everything else has some room around it.
    void paint(QPainter &painter, const QRectF &box) const;
};
