#include "ui/app/CandidatePlace.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QGuiApplication>
#include <QInputMethod>
#include <QWindow>
#include <qpa/qplatformwindow.h>

using namespace Qt::StringLiterals;

namespace {

const QString service = u"org.freedesktop.IBus"_s;

/// In pixels.
QRect caretOnScreen(const QWindow &window)
{
    const QRectF caret = QGuiApplication::inputMethod()->cursorRectangle();
    const qreal scale = window.devicePixelRatio();
    return {window.handle()->mapToGlobal((caret.topLeft() * scale).toPoint()), (caret.size() * scale).toSize()};
}

void tellCaret()
{
    const QWindow *const window = QGuiApplication::focusWindow();
    const QDBusConnection connection(u"QIBusProxy"_s); // Qt's own: IBus listens to no other about its conversation with Qt
    if (!window || !window->handle() || window->devicePixelRatio() == 1 || !connection.isConnected())
        return;
    QDBusMessage question = QDBusMessage::createMethodCall(service, u"/org/freedesktop/IBus"_s, u"org.freedesktop.DBus.Properties"_s, u"Get"_s);
    question << service << u"CurrentInputContext"_s;
    auto *watcher = new QDBusPendingCallWatcher(connection.asyncCall(question), QGuiApplication::inputMethod());
    QObject::connect(watcher, &QDBusPendingCallWatcher::finished, watcher, [watcher, connection, caret = caretOnScreen(*window)] {
        watcher->deleteLater();
        const QDBusPendingReply<QDBusVariant> reply = *watcher;
        if (reply.isError())
            return;
        QDBusMessage place = QDBusMessage::createMethodCall(service, reply.value().variant().value<QDBusObjectPath>().path(),
                                                            u"org.freedesktop.IBus.InputContext"_s, u"SetCursorLocation"_s);
        place << caret.x() << caret.y() << caret.width() << caret.height();
        connection.send(place);
    });
}

} // namespace

void CandidatePlace::correct()
{
    QObject::connect(QGuiApplication::inputMethod(), &QInputMethod::cursorRectangleChanged, tellCaret);
}
