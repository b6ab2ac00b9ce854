/*
 * Keeps a window's place and size in a setting as base64 text, and fits them to a present screen
 * when they come back.
 */
#include "ui/theme/WindowFrame.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

#include <algorithm>

void WindowFrame::restore(QWidget &window, const Setting<QString> &frame, QSize firstSize)
{
    const bool isRestored = window.restoreGeometry(QByteArray::fromBase64(frame.value().toLatin1()));
    if (window.isMaximized() || window.isFullScreen())
        return;
    // If the centre lies on no screen, as after one was unplugged, this is null and the window's
    // own screen counts.
    const QScreen *const screen = isRestored ? QGuiApplication::screenAt(window.geometry().center()) : nullptr;
    const QRect room = (screen ? screen : window.screen())->availableGeometry().adjusted(0, titleBar, 0, 0);
    const QSize size = (isRestored ? window.size() : firstSize).boundedTo(room.size());
    if (!isRestored)
        return window.resize(size); // the desktop finds a place
    // The size was bounded first, so no lower limit exceeds its upper one, as std::clamp demands.
    // In a room from 0 to 1919, a window 800 wide starts at 1920 - 800 = 1120 at most.
    window.setGeometry({{std::clamp(window.geometry().x(), room.left(), room.right() + 1 - size.width()),
                         std::clamp(window.geometry().y(), room.top(), room.bottom() + 1 - size.height())},
                        size});
}

void WindowFrame::store(const QWidget &window, const Setting<QString> &frame)
{
    frame.set(QString::fromLatin1(window.saveGeometry().toBase64()));
}
