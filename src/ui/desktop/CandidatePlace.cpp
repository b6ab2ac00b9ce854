/*
 * Tells IBus again where the text cursor is, counted in the units that the desktop uses. Each
 * change of the cursor rectangle leads to tell(), which needs the object path of Qt's talk with
 * IBus. Until hear() has taken that path from a signal, tell() only listens for one. A failed call
 * clears the path, and the next change starts listening anew.
 */
#include "ui/desktop/CandidatePlace.h"

#include "ui/desktop/GnomeScreens.h"
#include "ui/desktop/WaylandDesktop.h"
#include "ui/desktop/X11Server.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QGuiApplication>
#include <QInputMethod>
#include <QWindow>
#include <qpa/qplatformwindow.h>

#include <utility>

using namespace Qt::StringLiterals;

static const QString service = u"org.freedesktop.IBus"_s, interface = u"org.freedesktop.IBus.InputContext"_s;

CandidatePlace::CandidatePlace()
{
    if (WaylandDesktop::isHere()) {
        const auto gnome = WaylandDesktop::isGnome() ? GnomeScreens::ask() : std::nullopt;
        // Without this answer nothing is connected, so tell() never runs on other Wayland
        // desktops.
        if (!gnome)
            return;
        m_countsPixels = gnome->inPixels;
    } else if (!X11Server::connection()) {
        return;
    }
    connect(QGuiApplication::inputMethod(), &QInputMethod::cursorRectangleChanged, this, &CandidatePlace::tell);
}

void CandidatePlace::hear(const QDBusMessage &composed)
{
    // Only the first signal after a gap has to tell the place; later changes come through
    // cursorRectangleChanged.
    if (std::exchange(m_talk, composed.path()).isEmpty())
        tell();
}

void CandidatePlace::tell()
{
    const QWindow *const window = QGuiApplication::focusWindow();
    QDBusConnection ibus(u"QIBusProxy"_s); // Qt's own: IBus talks with no other about this
    if (!window || !window->handle() || !ibus.isConnected())
        return;
    const bool isInWindow = WaylandDesktop::isHere();
    const qreal scale = m_countsPixels ? window->devicePixelRatio() : 1;
    if (!isInWindow && scale == 1)
        return; // Qt is right
    if (m_talk.isEmpty()) {
        ibus.connect(service, {}, interface, u"UpdatePreeditText"_s, this, SLOT(hear(QDBusMessage)));
        return;
    }
    const QRectF caret = QGuiApplication::inputMethod()->cursorRectangle();
    const QMargins frame = window->frameMargins(); // which Qt draws itself on Wayland
    // On X11 at a ratio of 2, a caret at (100, 50) becomes (200, 100), and the platform window,
    // which counts in native pixels, adds its own place. On Wayland the place stays relative to
    // the window, with the frame's margins added before scaling.
    const QPoint place = isInWindow ? ((caret.topLeft() + QPointF(frame.left(), frame.top())) * scale).toPoint()
                                    : window->handle()->mapToGlobal((caret.topLeft() * scale).toPoint());
    QDBusMessage message = QDBusMessage::createMethodCall(service, m_talk, interface, isInWindow ? u"SetCursorLocationRelative"_s : u"SetCursorLocation"_s);
    message << place.x() << place.y() << qRound(caret.width() * scale) << qRound(caret.height() * scale);
    auto *watcher = new QDBusPendingCallWatcher(ibus.asyncCall(message), this);
    connect(watcher, &QDBusPendingCallWatcher::finished, this, [this, watcher] {
        watcher->deleteLater();
        if (watcher->isError()) // IBus has started anew
            m_talk.clear();
    });
}
