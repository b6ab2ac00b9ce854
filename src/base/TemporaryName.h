#pragma once

#include <QByteArrayList>
#include <QString>

#include <optional>

/// Names of hidden files and folders that stand beside the program's own work for a moment. They say what to do with those that a
/// killed process, or a power cut, has left.
namespace TemporaryName {

/// For something in the making: if that breaks off, nobody needs it.
QString forNew();
/// For what was taken out of the place of the file `name`, be it only in the next moment. One of the `known` texts may go;
/// anything else was written there by somebody else, and belongs back.
QString forReplaced(const QString &name, const QByteArrayList &known);

bool isOne(QStringView name);
/// Where it stood, if it was taken out of some place. Of a very long name, only the beginning.
std::optional<QString> former(const QString &name);
bool isKnown(const QString &name, const QByteArray &text);

} // namespace TemporaryName
