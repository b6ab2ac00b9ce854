#pragma once

#include <QProxyStyle>

/// Draws buttons, fields, menus and scroll bars flat and rounded, in the program's colours.
class ControlStyle : public QProxyStyle {
    Q_OBJECT

public:
    ControlStyle() : QProxyStyle(QStringLiteral("fusion")) {}
};
