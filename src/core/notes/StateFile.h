#pragma once

#include <QJsonDocument>
#include <QString>

/// The small files among the program's own data that say what a workspace's drive has yet to do, for the next start.
namespace StateFile {

/// A workspace has one of each name.
QString path(const QString &root, const QString &name = {});
/// Empty when there is none.
QJsonDocument read(const QString &path);
/// Failures are logged.
void write(const QString &path, const QJsonDocument &content);

} // namespace StateFile
