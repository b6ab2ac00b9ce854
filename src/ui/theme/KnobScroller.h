#pragma once

#include <QScrollBar>
#include <QTimer>
#include <QVariantAnimation>

class QAbstractScrollArea;

/// The vertical scroll bar of lists and texts: a slim knob without a track, over the content, shown only while it moves.
class KnobScroller : public QScrollBar {
    Q_OBJECT

public:
    /// Gives the area this scroll bar, once. Takes no room from the content.
    static void install(QAbstractScrollArea *area);

    /// The bar that is drawn for a stretch of the track.
    static QRectF knob(const QRectF &stretch);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void leaveEvent(QEvent *event) override;

private:
    explicit KnobScroller(QWidget *parent);
    void appear();
    void fade();
    void setOpacity(qreal opacity);

    QTimer m_rest;
    QVariantAnimation m_fading;
    qreal m_opacity = 0;
};
