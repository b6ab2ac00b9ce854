#pragma once

#include <QPainter>
#include <QStyleOption>

/// The shapes that controls are made of. All of them are crisp on whole pixels and at any scale.
namespace ControlPainting {

inline constexpr qreal radius = 6;

/// The nearest rectangle of whole device pixels. Shapes that share an edge go on sharing it.
QRectF onPixels(const QPainter &painter, const QRectF &rect);
/// A filled rounded rectangle; with an outline just inside its edge when `border` is a colour.
void box(QPainter &painter, const QRectF &rect, qreal radius, const QColor &fill, const QColor &border = {}, qreal width = 1);
/// A thin line in place of a rectangle that is one pixel wide or high. It is equally thin wherever it stands, at any scale.
void rule(QPainter &painter, const QRectF &rect);
/// Such lines along all four edges.
void frame(QPainter &painter, const QRectF &rect);
/// The faint layer that tells of the mouse: nothing, over it, pressed.
QColor touch(const QStyleOption &option);
/// What shows that the keyboard is here.
void focusRing(QPainter &painter, const QRectF &rect, qreal radius);

void button(QPainter &painter, const QStyleOptionButton &option);
void toolButton(QPainter &painter, const QStyleOption &option);
void field(QPainter &painter, const QRectF &rect, const QStyleOption &option);
void checkBox(QPainter &painter, const QStyleOption &option);
void radioButton(QPainter &painter, const QStyleOption &option);
void chevron(QPainter &painter, const QRectF &rect, Qt::ArrowType direction, const QColor &colour, qreal size = 8);
void checkMark(QPainter &painter, const QRectF &rect, const QColor &colour);

int menuItemWidth(const QStyleOptionMenuItem &option, int textWidth);
void menuItem(QPainter &painter, const QStyleOptionMenuItem &option);

} // namespace ControlPainting
