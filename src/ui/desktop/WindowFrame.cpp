#include "ui/desktop/WindowFrame.h"

#include "ui/desktop/WaylandDesktop.h"
#include "ui/desktop/X11Server.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

#include <algorithm>

QRect WindowFrame::betweenBars(const QScreen &screen)
{
    constexpr int gnomesBar = 32; // of which it tells no Wayland program
    const bool isBelowIt = WaylandDesktop::isHere() && WaylandDesktop::isGnome();
    return X11Server::workArea(screen).adjusted(0, isBelowIt ? gnomesBar : 0, 0, 0);
}

QRect WindowFrame::room(const QScreen &screen) { return betweenBars(screen).adjusted(0, titleBar, 0, 0); }

void WindowFrame::restore(QWidget &window, const Setting<QString> &frame, QSize firstSize)
{
    const bool isRestored = window.restoreGeometry(QByteArray::fromBase64(frame.value().toLatin1()));
    if (window.isMaximized() || window.isFullScreen())
        return;
    if (!isRestored)
        return window.resize(firstSize.boundedTo(room(*window.screen()).size())); // the desktop finds a place
    const QScreen *const screen = QGuiApplication::screenAt(window.geometry().center());
    keepOnScreen(window, window.size(), screen ? *screen : *window.screen());
}

void WindowFrame::keepOnScreen(QWidget &window, QSize size, const QScreen &screen)
{
    const QRect room = WindowFrame::room(screen);
    size = size.boundedTo(room.size());
    window.setGeometry({{std::clamp(window.geometry().x(), room.left(), room.right() + 1 - size.width()),
                         std::clamp(window.geometry().y(), room.top(), room.bottom() + 1 - size.height())},
                        size});
}

void WindowFrame::store(const QWidget &window, const Setting<QString> &frame)
{
    frame.set(QString::fromLatin1(window.saveGeometry().toBase64()));
}
