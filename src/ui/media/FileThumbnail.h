#pragma once

#include "ui/theme/Palette.h"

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
    /// The same without asking for a picture that isn't there yet.
    static FileThumbnail kept(const QString &file, int side);
    /// The icon for a file of this name, which needn't exist.
    static FileThumbnail icon(const QString &name);

    /// Photographs fill the box, whose corners may be round, and are cut; everything else has some room around it.
    void paint(QPainter &painter, const QRectF &box, qreal radius = 0) const;
    /// The same in a box with round corners, as lists show it.
    void paintFramed(QPainter &painter, const QRectF &box, ThemedColor frame = Palette::rule, qreal width = 1) const;
};
