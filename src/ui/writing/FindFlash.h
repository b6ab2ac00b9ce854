#pragma once

#include "base/TextRange.h"

#include <QVariantAnimation>
#include <QWidget>

class TextSurface;

/// Draws the eye to a found place for a moment: a frame that closes in on it and fades.
class FindFlash : public QWidget {
public:
    /// Goes away by itself, and at once when the text changes or another place is found.
    static void show(TextSurface &surface, TextRange range);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    FindFlash(TextSurface &surface, TextRange range);
    void follow();

    TextSurface &m_surface;
    const TextRange m_range;
    QVariantAnimation m_time;
    QList<QRectF> m_places; ///< In the surface's coordinates.
};
