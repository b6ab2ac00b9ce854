/*
 * Gives a window its size in Qt's units back after it has come to a screen of another scale. The
 * event filter notes the size at the change and starts a timer, which each move starts again. Only
 * when the window has rested is it resized, within the room of its new screen and unless the
 * desktop sizes it. Without a connection to an X11 server, no filter is installed.
 */
#include "ui/desktop/SteadySize.h"

#include "ui/desktop/WindowFrame.h"
#include "ui/desktop/X11Server.h"

#include <QEvent>
#include <QWidget>

#include <algorithm>
#include <span>
#include <utility>

using namespace X11Server;

/// Filling the screen or half of it.
static bool isSizedByDesktop(xcb_connection_t *server, const QWidget &window)
{
    const auto question = xcb_get_property(server, false, xcb_window_t(window.winId()), atom(server, "_NET_WM_STATE"), XCB_ATOM_ATOM, 0, 64);
    const Owned<xcb_get_property_reply_t> reply(xcb_get_property_reply(server, question, nullptr));
    if (!reply)
        return false;
    // The length comes in bytes: 8 of them are two states.
    const std::span states(static_cast<const xcb_atom_t *>(xcb_get_property_value(reply.get())), xcb_get_property_value_length(reply.get()) / sizeof(xcb_atom_t));
    // A window that fills half the screen is maximized in height only, so this one state covers
    // both cases.
    return std::any_of(states.begin(), states.end(), [full = atom(server, "_NET_WM_STATE_FULLSCREEN"), high = atom(server, "_NET_WM_STATE_MAXIMIZED_VERT")](xcb_atom_t state) {
        return state == full || state == high;
    });
}

SteadySize::SteadySize(QWidget &window) : QObject(&window), m_window(window)
{
    if (!connection())
        return;
    window.installEventFilter(this);
    m_hasArrived.setSingleShot(true);
    m_hasArrived.setInterval(400); // a hand that moves it rests less
    connect(&m_hasArrived, &QTimer::timeout, this, [this] {
        if (!isSizedByDesktop(connection(), m_window))
            WindowFrame::keepOnScreen(m_window, m_size, *m_window.screen());
    });
}

bool SteadySize::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Show && !event->spontaneous())
        m_scale = m_window.devicePixelRatioF();
    else if (event->type() == QEvent::Move && m_hasArrived.isActive())
        m_hasArrived.start();
    else if (event->type() == QEvent::ScreenChangeInternal && std::exchange(m_scale, m_window.devicePixelRatioF()) != m_window.devicePixelRatioF()) {
        // While the timer runs, the window has crossed more than one border without resting. The
        // size noted at the first one stays, as the present one is already off.
        if (!m_hasArrived.isActive())
            m_size = m_window.size();
        m_hasArrived.start();
    }
    return QObject::eventFilter(watched, event);
}
