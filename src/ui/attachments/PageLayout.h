#pragma once

#include <QList>
#include <QRect>
#include <QSizeF>

/// Where the pages of a file stand in the preview: one below the other, each in the middle.
struct PageLayout {
    /// Around the pages, and between the window's edge and them.
    static constexpr int margin = 24;

    QSize canvas; ///< at least as large as the viewport
    QList<QRect> pages;

    static PageLayout of(const QList<QSizeF> &sizes, qreal scale, const QSize &viewport);
    /// How large a picture is at first: all of it is seen, and it is never enlarged. A tall one fills the width, for people to scroll.
    static qreal pictureScale(const QSizeF &picture, const QSize &viewport);
    /// The widest page fills the width.
    static qreal documentScale(const QList<QSizeF> &pages, const QSize &viewport);

    struct Pages {
        int first = 0;
        int end = 0;
    };
    /// Those that reach into this stretch of the canvas.
    Pages between(int top, int bottom) const;
};
