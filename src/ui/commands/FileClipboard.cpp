/*
 * Puts files on the clipboard as URLs and in a second format for file managers, or only their
 * paths as text.
 */
#include "ui/commands/FileClipboard.h"

#include "ui/commands/CopiedData.h"

#include <QMimeData>
#include <QUrl>

using namespace Qt::StringLiterals;

void FileClipboard::copyFiles(const QStringList &files)
{
    QList<QUrl> addresses;
    for (const QString &file : files)
        addresses.append(QUrl::fromLocalFile(file));
    auto data = std::make_unique<QMimeData>();
    data->setUrls(addresses);
    // Some file managers only take what says that it is to be copied.
    QByteArray copied = "copy";
    for (const QUrl &address : std::as_const(addresses))
        copied += '\n' + address.toEncoded();
    data->setData(u"x-special/gnome-copied-files"_s, copied);
    copyData(std::move(data));
}

void FileClipboard::copyPaths(const QStringList &files) { copyText(files.join(u'\n')); }
