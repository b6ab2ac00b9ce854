#pragma once

#include "ui/text/LineLayout.h"

#include <QScrollArea>

#include <optional>

class TextSurface;

/// Shows a text surface as wide as itself, and scrolls it to the pixel.
///
/// What stands at the top stays there when something above gets another height: the window another width,
/// a heading folded, a picture that arrives late.
class TextScrollArea : public QScrollArea {
    Q_OBJECT
public:
    explicit TextScrollArea(QWidget *parent = nullptr);
    ~TextScrollArea() override;

    /// Takes the surface over, like `setWidget`.
    void setSurface(TextSurface *surface);
    TextSurface *surface() const { return m_surface; }
    /// Gives the surface the size that the area and the text ask for. Happens by itself.
    void fit();
    /// To a height of the surface, which may also be one that the text has above or below it.
    void scrollTo(int y);
    /// Keeps room above the text for something that its owner places there.
    void setRoomAbove(int height) { setViewportMargins(0, height, 0, 0); }

protected:
    void resizeEvent(QResizeEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;

private:
    void heightChanged();
    void rememberPlace();
    void showAt(qreal place);

    TextSurface *m_surface = nullptr;
    QMetaObject::Connection m_heights; ///< What the text tells of them.
    std::optional<TextCaret> m_top; ///< Stands at the upper edge; none at the very top.
    qreal m_hidden = 0;             ///< How much of its line is above the edge.
    /// What the text has more of than a widget can: then the surface shows a part of it, further down the further it is scrolled.
    int m_excess = 0;
    bool m_busy = false;
    bool m_again = false; ///< Heights changed while busy.
    qreal m_rest = 0;     ///< Parts of a pixel that were not scrolled yet.
};
