#pragma once

#include <QScrollBar>
#include <QTimer>
#include <QVariantAnimation>

class QAbstractScrollArea;

/// The vertical scroll bar of lists and texts: a slim knob without a track, shown only while it moves.
class KnobScroller : public QScrollBar {
    Q_OBJECT

public:
    /// Gives the area this scroll bar, once: over the content, or in a strip of this width beside it, which is always free.
    /// What scrolls beside it is moved on the screen, and only what is new is painted.
    static void install(QAbstractScrollArea *area, int strip = 0);
    bool liesOverContent() const { return m_strip == 0; }
    QSize sizeHint() const override;

    /// The bar that is drawn for a stretch of the track.
    static QRectF knob(const QRectF &stretch);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;
    /// Lists scroll as far as the fingers on a touchpad, like texts. Qt would go a row for each of their smallest steps.
    void wheelEvent(QWheelEvent *event) override;

private:
    KnobScroller(int strip, QWidget *parent);
    void appear();
    void fade();
    void setOpacity(qreal opacity);

    const int m_strip;
    QTimer m_rest;
    QVariantAnimation m_fading;
    qreal m_opacity = 0;
    qreal m_pixelPart = 0; ///< not scrolled yet
};
