#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

namespace FileContents {

/// All that a file holds; nothing when it can't be read or is no regular file. Never waits for a pipe or a device.
std::optional<QByteArray> read(const QString &file);
std::optional<QByteArray> read(int descriptor);

} // namespace FileContents
