/*
 * Asks the desktop's file manager over D-Bus to select files, once a look at the first of them has
 * not found it missing. If the call fails, the folder of that first file is opened through
 * DesktopOpener instead.
 */
#include "ui/desktop/FileManager.h"

#include "base/AskDrive.h"
#include "base/Presence.h"
#include "ui/desktop/DesktopOpener.h"
#include "ui/desktop/LaunchFeedback.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QCoreApplication>
#include <QFileInfo>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

// Needs at least one file, since the folder to fall back on is taken from the first; show() sees
// to that.
void ask(const QStringList &files)
{
    QStringList addresses;
    for (const QString &file : files)
        addresses.append(QUrl::fromLocalFile(file).toString(QUrl::FullyEncoded));
    QDBusMessage message = QDBusMessage::createMethodCall(u"org.freedesktop.FileManager1"_s, u"/org/freedesktop/FileManager1"_s,
                                                          u"org.freedesktop.FileManager1"_s, u"ShowItems"_s);
    const QByteArray launch = LaunchFeedback::begin("files"); // so that its window comes to the front
    message << addresses << QString::fromUtf8(launch);
    auto *answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(message));
    // The watcher has no parent and deletes itself here. The folder is worked out beforehand, as
    // the list is gone when the answer comes.
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [answer, launch, folder = QFileInfo(files.first()).absolutePath()] {
        answer->deleteLater();
        if (QDBusPendingReply<>(*answer).isError())
            DesktopOpener::open(QUrl::fromLocalFile(folder));
        LaunchFeedback::endSoon(launch);
    });
}

} // namespace

void FileManager::show(const QStringList &files)
{
    if (files.isEmpty())
        return;
    // Only the first file is looked at: if others are missing, the file manager is still asked for
    // the whole list.
    askDrive([file = files.first()] { return presenceOf(file); }, qApp, [files](Presence presence) {
        if (presence == Presence::Missing)
            DesktopOpener::tellMissing(files.first());
        else
            ask(files);
    }).isThere();
}
