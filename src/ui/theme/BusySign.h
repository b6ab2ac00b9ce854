/*
 * Draws a ring with a quarter arc running round it once a second for as long as the widget is
 * shown. Each step of the animation asks for a repaint, and painting reads the angle back from the
 * animation.
 */
#pragma once

#include "ui/theme/Palette.h"

#include <QPainter>
#include <QVariantAnimation>
#include <QWidget>

/// A turning sign beside a text: what it tells of isn't done yet.
class BusySign : public QWidget {
public:
    explicit BusySign(QWidget *parent = nullptr) : QWidget(parent)
    {
        setFixedSize(18, 18);
        m_turning.setStartValue(0);
        m_turning.setEndValue(360);
        m_turning.setDuration(1000);
        m_turning.setLoopCount(-1);
        connect(&m_turning, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
    }

protected:
    void showEvent(QShowEvent *) override { m_turning.start(); }
    void hideEvent(QHideEvent *) override { m_turning.stop(); }
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        const QRectF ring = QRectF(rect()).adjusted(1, 1, -1, -1);
        painter.setPen(QPen(Palette::rule(), 2));
        painter.drawEllipse(ring);
        painter.setPen(QPen(Palette::secondaryText(), 2, Qt::SolidLine, Qt::RoundCap));
        // Qt counts arcs anticlockwise in sixteenths of a degree, so the minus turns it clockwise:
        // at 90 the arc starts at -1440 and spans 1440.
        painter.drawArc(ring, -m_turning.currentValue().toInt() * 16, 90 * 16);
    }

private:
    QVariantAnimation m_turning;
};
