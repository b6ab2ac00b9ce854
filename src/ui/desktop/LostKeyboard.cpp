/*
 * Waits until no window of the program has had the focus for a moment, then asks the X11 server
 * who has it and tells Qt if it is one of the program's own.
 */
#include "ui/desktop/LostKeyboard.h"

#include "ui/desktop/X11Server.h"

#include <QGuiApplication>
#include <QTimer>
#include <QWindow>
#include <qpa/qwindowsysteminterface.h>

static void find()
{
    xcb_connection_t *const server = X11Server::connection();
    const X11Server::Owned<xcb_get_input_focus_reply_t> answer(xcb_get_input_focus_reply(server, xcb_get_input_focus(server), nullptr));
    for (QWindow *const window : QGuiApplication::topLevelWindows()) {
        // The handle is checked before winId(), which would otherwise create a native window.
        if (answer && window->handle() && window->isVisible() && xcb_window_t(window->winId()) == answer->focus)
            return QWindowSystemInterface::handleWindowActivated(window);
    }
}

void LostKeyboard::follow(QGuiApplication &application)
{
    if (!X11Server::connection())
        return;
    auto *const gone = new QTimer(&application);
    gone->setSingleShot(true);
    gone->setInterval(50); // on its way to another window, nobody has it
    QObject::connect(gone, &QTimer::timeout, find);
    // A focus that comes back within the interval stops the timer, and find() isn't called.
    QObject::connect(&application, &QGuiApplication::focusWindowChanged, gone, [gone](const QWindow *window) { window ? gone->stop() : gone->start(); });
}
