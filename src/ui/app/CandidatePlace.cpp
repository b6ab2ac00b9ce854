/*
 * Sends IBus the caret's place in device pixels when Qt's caret rectangle changes. While no input
 * context is known, a change on a scaled window only subscribes to the preedit signal on Qt's
 * connection. The signal's path then names the context that places are sent to, until a failed
 * call clears it and the next change subscribes again.
 */
#include "ui/app/CandidatePlace.h"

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
    connect(QGuiApplication::inputMethod(), &QInputMethod::cursorRectangleChanged, this, &CandidatePlace::tell);
}

void CandidatePlace::hear(const QDBusMessage &composed)
{
    // Only a signal that finds the path empty sends the place at once; later ones just renew the
    // path.
    if (std::exchange(m_talk, composed.path()).isEmpty())
        tell();
}

void CandidatePlace::tell()
{
    const QWindow *const window = QGuiApplication::focusWindow();
    QDBusConnection ibus(u"QIBusProxy"_s); // Qt's own: IBus talks with no other about this
    if (!window || !window->handle() || window->devicePixelRatio() == 1 || !ibus.isConnected())
        return;
    if (m_talk.isEmpty()) {
        ibus.connect(service, {}, interface, u"UpdatePreeditText"_s, this, SLOT(hear(QDBusMessage)));
        return;
    }
    const QRectF caret = QGuiApplication::inputMethod()->cursorRectangle();
    const qreal scale = window->devicePixelRatio();
    // Scaled before mapping, as the platform window counts device pixels: at scale 1.5, a caret 20
    // high is sent as 30.
    const QPoint place = window->handle()->mapToGlobal((caret.topLeft() * scale).toPoint());
    QDBusMessage message = QDBusMessage::createMethodCall(service, m_talk, interface, u"SetCursorLocation"_s);
    message << place.x() << place.y() << qRound(caret.width() * scale) << qRound(caret.height() * scale);
    auto *watcher = new QDBusPendingCallWatcher(ibus.asyncCall(message), this);
    connect(watcher, &QDBusPendingCallWatcher::finished, this, [this, watcher] {
        watcher->deleteLater();
        if (watcher->isError()) // IBus has started anew
            m_talk.clear();
    });
}
