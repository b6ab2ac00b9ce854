#pragma once

#include "base/FileError.h"
#include "base/FileTime.h"

#include <QJsonValue>

#include <optional>

/// The small JSON files in a workspace's hidden folder, which all computers with the workspace share. Links are no such files,
/// nor is what lies outside the workspace: a folder from elsewhere may have somebody's other files there.
namespace DataFile {

/// Undefined when there is no such file, null when it is damaged. Nothing when there is one that can't be read now: it must not count as
/// empty.
std::optional<QJsonValue> read(const QString &name, const QString &root);
/// Writes an array or an object with sorted names, so that its versions can be compared. Creates the folder.
FileResult<FileTime> write(const QString &name, const QString &root, const QJsonValue &value);
/// What `write` puts into the file.
QByteArray bytes(const QJsonValue &value);
/// Copies a damaged file to "name-broken.json". False when it must not be written, because it can't be kept.
bool keepBroken(const QString &name, const QString &root);

} // namespace DataFile
