#pragma once

#include <QPainter>

/// A name on one line from the left, shortened where it doesn't fit. Its words stand in the order of its own script: the window's
/// would turn the parts of an Arabic or Hebrew name round.
void paintName(QPainter &painter, const QRect &line, const QString &name, Qt::TextElideMode shortened = Qt::ElideRight);
