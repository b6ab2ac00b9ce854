/*
 * Keeps small JSON files in the program's state folder, one for each workspace and name. `path`
 * works out where a file lies, and `read` and `write` take what it answers. A missing file and a
 * malformed one both read as an empty document.
 */
#include "core/notes/StateFile.h"

#include "base/AppFolders.h"

#include <QCryptographicHash>
#include <QDebug>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>

using namespace Qt::StringLiterals;

QString StateFile::path(const QString &root, const QString &name)
{
    // The root is hashed as it is spelt, so the same folder with a slash at its end has other
    // files.
    const QByteArray workspace = QCryptographicHash::hash(root.toUtf8(), QCryptographicHash::Sha256).toHex().first(32);
    return AppFolders::state() + u"/waiting/"_s + QString::fromLatin1(workspace) + name;
}

QJsonDocument StateFile::read(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll()) : QJsonDocument();
}

void StateFile::write(const QString &path, const QJsonDocument &content)
{
    QDir().mkpath(QFileInfo(path).path());
    QSaveFile file(path);
    // The permissions are set before the content is written, so that it is never readable to
    // others; without `commit` the old file stays as it was.
    const bool isWritten = file.open(QIODevice::WriteOnly) && file.setPermissions(QFile::ReadOwner | QFile::WriteOwner)
        && file.write(content.toJson(QJsonDocument::Compact)) > 0 && file.commit();
    if (!isWritten)
        qWarning().noquote() << "Can't write down what a drive has yet to do:" << file.errorString();
}
