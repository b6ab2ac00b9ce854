#include "base/SingleInstance.h"

#include "base/AppFolders.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDeadlineTimer>
#include <QDir>
#include <QLocalSocket>
#include <QLockFile>
#include <QStandardPaths>

#include <poll.h>

using namespace Qt::StringLiterals;

namespace {

constexpr int connectTime = 1000; // milliseconds
constexpr char taken = '+';

/// One for each user and configuration, so that a program with settings of its own stays apart.
QString socketPath(const QString &name)
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    if (folder.isEmpty())
        return {};
    const QByteArray configuration = QCryptographicHash::hash(AppFolders::config().toUtf8(), QCryptographicHash::Sha1);
    return u"%1/%2-%3"_s.arg(folder, name, QString::fromLatin1(configuration.toHex().first(12)));
}

} // namespace

SingleInstance::SingleInstance(const QString &name, QObject *parent)
    : QObject(parent)
    , m_path(socketPath(name))
    , m_server(std::make_unique<QLocalServer>())
{
    m_server->setSocketOptions(QLocalServer::UserAccessOption);
    connect(m_server.get(), &QLocalServer::newConnection, this, &SingleInstance::receive);
}

SingleInstance::~SingleInstance()
{
    // Whoever lost patience with this process has its place by now. The server would remove the socket that lies there.
    if (m_socket && !m_socket->isAt(m_path))
        (void)m_server.release();
}

bool SingleInstance::claim(const QStringList &arguments, std::chrono::milliseconds patience)
{
    if (m_path.isEmpty()) {
        qWarning("There is no folder for the running program's socket, so a second start won't find this one");
        return true;
    }
    // Held only while one process finds out: two that start at once would both find nobody.
    QLockFile lock(m_path + u".lock"_s);
    lock.tryLock(connectTime + int(patience.count()));
    if (handOver(arguments, patience))
        return false;
    QLocalServer::removeServer(m_path);
    if (!m_server->listen(m_path))
        qWarning("A second start won't find this one: %s", qPrintable(m_server->errorString()));
    m_socket = FileReference::to(m_path);
    return true;
}

bool SingleInstance::isAwaited() const
{
    pollfd socket{int(m_server->socketDescriptor()), POLLIN, 0};
    return ::poll(&socket, 1, 0) > 0;
}

bool SingleInstance::handOver(const QStringList &arguments, std::chrono::milliseconds patience) const
{
    QLocalSocket socket;
    socket.connectToServer(m_path);
    if (!socket.waitForConnected(connectTime))
        return false;
    QDataStream stream(&socket);
    stream << arguments << QDir::currentPath() << qgetenv(mayComeForward);
    socket.flush();
    // One that is ending closes the connection without an answer, as its last deed.
    const QDeadlineTimer deadline(patience);
    while (socket.bytesAvailable() == 0) {
        if (!socket.waitForReadyRead(int(deadline.remainingTime())))
            return false;
    }
    return true;
}

void SingleInstance::receive()
{
    while (QLocalSocket *socket = m_server->nextPendingConnection()) {
        connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        const auto read = [this, socket] {
            QDataStream stream(socket);
            stream.startTransaction();
            QStringList arguments;
            QString folder;
            QByteArray token;
            stream >> arguments >> folder;
            if (!stream.atEnd()) // older versions send none
                stream >> token;
            if (!stream.commitTransaction())
                return;
            socket->disconnect(this);
            // Later: it may ask the user something, and the connection ends meanwhile. Should this process end before, or the
            // other one have lost patience, it opens a window itself.
            QMetaObject::invokeMethod(socket, [this, socket, arguments, folder, token] {
                if (makesRoom && makesRoom())
                    return;
                if (socket->write(&taken, 1) != 1 || !socket->flush())
                    return;
                if (!token.isEmpty())
                    qputenv(mayComeForward, token); // for the next window that is brought forward
                emit startedAgain(arguments, folder);
            }, Qt::QueuedConnection);
        };
        connect(socket, &QLocalSocket::readyRead, this, read);
        read();
    }
}
