/*
 * Has the desktop portal open a new mail with a file attached. compose() opens the file and leaves
 * the rest to a Request, which lives on its own until the portal's response or a failed call ends
 * it. failed() is called when the file can't be opened, the call fails or the portal reports a
 * failure.
 */
#include "ui/desktop/MailProgram.h"

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDBusUnixFileDescriptor>
#include <QFile>

using namespace Qt::StringLiterals;

namespace {

const QString service = u"org.freedesktop.portal.Desktop"_s;
const QString path = u"/org/freedesktop/portal/desktop"_s;

using Files = QList<QDBusUnixFileDescriptor>;

/// One message, until the desktop says what has become of it.
class Request : public QObject {
    Q_OBJECT
public:
    Request(QVariantMap options, std::function<void()> failed) : m_failed(std::move(failed))
    {
        static int count = 0;
        // The token differs for each request of this process, so that their answers don't mix.
        const QString token = u"vantu%1"_s.arg(++count);
        QDBusConnection bus = QDBusConnection::sessionBus();
        // The answer may come before we are told where: its place is agreed on.
        const QString sender = bus.baseService().mid(1).replace(u'.', u'_');
        bus.connect(service, path + u"/request/"_s + sender + u'/' + token, u"org.freedesktop.portal.Request"_s, u"Response"_s, this,
                    SLOT(answered(uint, QVariantMap)));
        options.insert(u"handle_token"_s, token);
        QDBusMessage message = QDBusMessage::createMethodCall(service, path, u"org.freedesktop.portal.Email"_s, u"ComposeEmail"_s);
        message << QString() << options;
        auto *call = new QDBusPendingCallWatcher(bus.asyncCall(message), this);
        connect(call, &QDBusPendingCallWatcher::finished, this, [this, call] {
            // A call that succeeds only means that the portal has accepted it; the object has to
            // stay for the response.
            if (QDBusPendingReply<>(*call).isError())
                end(false);
        });
    }

private slots:
    void answered(uint result, const QVariantMap &)
    {
        constexpr uint failure = 2; // 1 is the user's own "no"
        // 0 and 1 pass as done, while 2 and above call m_failed.
        end(result < failure);
    }

private:
    void end(bool isDone)
    {
        // The deletion waits for the event loop, so m_failed can still be used below.
        deleteLater();
        if (!isDone)
            m_failed();
    }

    const std::function<void()> m_failed;
};

} // namespace

bool MailProgram::canBeAsked()
{
    // The bus itself answers that, and nothing is started.
    QDBusConnectionInterface *bus = QDBusConnection::sessionBus().interface();
    return bus && (bus->isServiceRegistered(service) || bus->activatableServiceNames().value().contains(service));
}

void MailProgram::compose(const QString &file, std::function<void()> failed)
{
    QFile opened(file);
    if (!opened.open(QIODevice::ReadOnly))
        return failed();
    // D-Bus can't write a list of this type into the options until it is registered.
    qDBusRegisterMetaType<Files>();
    // The descriptor is duplicated, so the file may close at the end of this function while the
    // message is still under way.
    new Request({{u"attachment_fds"_s, QVariant::fromValue(Files{QDBusUnixFileDescriptor(opened.handle())})}}, std::move(failed));
}

#include "MailProgram.moc"
