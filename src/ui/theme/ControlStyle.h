/*
 * Restyles the widgets of the program by overriding what Qt asks a style for: painting,
 * rectangles, sizes, metrics, hints and icons. Qt makes these calls itself while it lays out,
 * paints and handles the mouse. The answers have to agree: a part drawn by drawComplexControl must
 * lie where subControlRect puts it, or clicks miss it. The drawing and measuring overrides are
 * const, so what they need comes with the option and the widget.
 */
#pragma once

#include <QProxyStyle>

/// Draws buttons, fields, menus and scroll bars flat and rounded, in the program's colours.
class ControlStyle : public QProxyStyle {
    Q_OBJECT

public:
    ControlStyle();

    void drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const override;
    void drawControl(ControlElement element, const QStyleOption *option, QPainter *painter, const QWidget *widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex *option, QPainter *painter, const QWidget *widget) const override;
    void drawItemText(QPainter *painter, const QRect &rect, int flags, const QPalette &palette, bool isEnabled, const QString &text,
                      QPalette::ColorRole role) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex *option, SubControl part, const QWidget *widget) const override;
    QRect subElementRect(SubElement element, const QStyleOption *option, const QWidget *widget) const override;
    QSize sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &size, const QWidget *widget) const override;
    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override;
    int styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget, QStyleHintReturn *data) const override;
    QIcon standardIcon(StandardPixmap icon, const QStyleOption *option, const QWidget *widget) const override;
    // Qt calls this for a widget before it is first shown. An override hides the base class's
    // overloads of the same name, so the using line below brings back those for the palette and
    // the application.
    void polish(QWidget *widget) override;
    using QProxyStyle::polish;
};
