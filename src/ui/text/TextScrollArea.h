#pragma once

#include <QScrollArea>

class TextSurface;

/// Shows a text surface as wide as itself, and scrolls it to the pixel.
class TextScrollArea : public QScrollArea {
    Q_OBJECT
public:
    explicit TextScrollArea(QWidget *parent = nullptr);

    /// Takes the surface over, like `setWidget`.
    void setSurface(TextSurface *surface);
    TextSurface *surface() const { return m_surface; }

protected:
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    TextSurface *m_surface = nullptr;
    qreal m_rest = 0; ///< Parts of a pixel that were not scrolled yet.
};
