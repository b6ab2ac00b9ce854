#pragma once

#include <QJsonObject>
#include <QString>

/// What a failing or silent drive has yet to take into one of the small files that computers share, by entry; null for what is to go.
/// Never the whole file: others write it, too.
namespace WaitingEntries {

QJsonObject between(const QJsonObject &before, const QJsonObject &after);
QJsonObject applied(const QJsonObject &waiting, QJsonObject entries);

/// Among the program's own data, for the next start. Nothing waits any more when there are none.
void keep(const QJsonObject &waiting, const QString &name, const QString &root);
QJsonObject left(const QString &name, const QString &root);

} // namespace WaitingEntries
