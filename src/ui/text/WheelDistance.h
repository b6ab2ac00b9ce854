#pragma once

#include <QApplication>
#include <QWheelEvent>

/// How far a text scrolls for it, in pixels; downwards is negative.
inline qreal wheelDistance(const QWheelEvent &event)
{
    // X11 tells pixels that mean nothing; its angles are as fine.
    const bool inPixels = !event.pixelDelta().isNull() && QGuiApplication::platformName() != QLatin1String("xcb");
    constexpr qreal line = 20;
    return inPixels ? event.pixelDelta().y() : event.angleDelta().y() / 120.0 * QApplication::wheelScrollLines() * line;
}

/// Fingers on a touchpad, not the steps of a wheel.
inline bool isFromFingers(const QWheelEvent &event)
{
    return event.angleDelta().y() % 120 != 0 || (!event.pixelDelta().isNull() && QGuiApplication::platformName() != QLatin1String("xcb"));
}
