#include "ui/desktop/WindowFrame.h"

#include "ui/desktop/WaylandDesktop.h"
#include "ui/desktop/X11Server.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

#include <algorithm>

/// Most desktops have lower title bars than the highest: a window that stood at the top there stays where it was.
static bool isWholeOn(const QScreen &screen, const QRect &content)
{
    constexpr int lowestTitleBar = 21; // Qt brings windows that had none to 20
    return WindowFrame::betweenBars(screen).adjusted(0, lowestTitleBar, 0, 0).contains(content) && content.height() <= WindowFrame::room(screen).height();
}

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
    const QScreen *const found = QGuiApplication::screenAt(window.geometry().center());
    const QScreen &screen = found ? *found : *window.screen();
    if (!isWholeOn(screen, window.geometry()))
        keepOnScreen(window, window.size(), screen);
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
