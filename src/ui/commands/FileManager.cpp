/*
 * Asks the desktop's file manager over D-Bus to show files, without waiting for it. If the call
 * fails, say because nobody offers the service, the folder of the first file is opened instead.
 */
#include "ui/commands/FileManager.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>

using namespace Qt::StringLiterals;

void FileManager::show(const QStringList &files)
{
    if (files.isEmpty())
        return;
    QStringList addresses;
    for (const QString &file : files)
        addresses.append(QUrl::fromLocalFile(file).toString(QUrl::FullyEncoded));
    QDBusMessage message = QDBusMessage::createMethodCall(u"org.freedesktop.FileManager1"_s, u"/org/freedesktop/FileManager1"_s,
                                                          u"org.freedesktop.FileManager1"_s, u"ShowItems"_s);
    // The second argument is the startup ID, left empty.
    message << addresses << QString();
    auto *answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(message));
    // The watcher has no parent and must delete itself. The folder is worked out now, as `files`
    // may be gone when the answer comes.
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [answer, folder = QFileInfo(files.first()).absolutePath()] {
        answer->deleteLater();
        if (QDBusPendingReply<>(*answer).isError())
            QDesktopServices::openUrl(QUrl::fromLocalFile(folder));
    });
}
