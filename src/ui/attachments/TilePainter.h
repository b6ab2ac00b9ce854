#pragma once

#include "core/workspace/AttachmentLists.h"

#include <QCache>
#include <QObject>
#include <QPixmap>
#include <QTimer>

class QPainter;

/// A file in the gallery as it looks: its picture in a box, below it its name and date.
struct Tile {
    ListedAttachment attachment;
    QStringList searchTerms; ///< marked in the name
    bool isSelected = false;
    QSize size;
    int boxHeight = 0; ///< of the picture's box
    bool hasKeyboard = false; ///< keys are for it

    friend bool operator==(const Tile &, const Tile &) = default;
};

/// Paints the tiles of the gallery, and keeps them as they are painted: scrolling then costs next to nothing.
class TilePainter : public QObject {
    Q_OBJECT
public:
    explicit TilePainter(QObject *parent = nullptr);

    /// `isPassing`: the tile is about to leave the screen, and isn't worth reading its file.
    void paint(QPainter &painter, QPoint place, const Tile &tile, bool isPassing);

signals:
    /// The tile of this file looks different now; without a file, all may.
    void changed(const QString &file);

private:
    struct Painted {
        Tile tile;
        QPixmap pixmap;
        bool isProvisional; ///< its picture may be had now
    };
    static QPixmap painted(const Tile &tile, qreal scale, bool isProvisional);

    QCache<QString, Painted> m_painted;
    QTimer m_clock;
};
