#pragma once

#include "base/Setting.h"

#include <QRect>

class QScreen;
class QWidget;

/// Windows come back where they were.
namespace WindowFrame {

constexpr int titleBar = 37; ///< the height of the desktop's, about: GNOME's is the highest
QRect betweenBars(const QScreen &screen); ///< the desktop's
/// Where a window's content can be: there, and below the window's own.
QRect room(const QScreen &screen);

/// Without a stored one, the window gets its first size. What doesn't fit on the screen is made smaller: it may be another screen.
void restore(QWidget &window, const Setting<QString> &frame, QSize firstSize);
void keepOnScreen(QWidget &window, QSize size, const QScreen &screen);
void store(const QWidget &window, const Setting<QString> &frame);

} // namespace WindowFrame
