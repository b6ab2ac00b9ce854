#pragma once

#include <QApplication>
#include <QPointF>

/// Whether a pressed mouse takes something along. A click that slips mustn't: that needs a clear way and a moment.
inline bool isDragStart(QPointF way, quint64 milliseconds)
{
    return way.manhattanLength() >= 2 * QApplication::startDragDistance() && milliseconds >= 150;
}
