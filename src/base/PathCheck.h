#pragma once

#include <QString>

#include <optional>

/// Where a path really leads. For paths that come from a note, a link or a setting.
namespace PathCheck {

/// The path without links, "." and "..", also when its last parts don't exist yet. Nothing for links in a circle.
std::optional<QString> resolved(const QString &path);

/// Whether `path` leads to a place strictly inside `folder`, after links are resolved on both sides.
bool isInside(const QString &path, const QString &folder);

/// Whether `to` would put the folder `from` into itself.
bool isIntoItself(const QString &from, const QString &to);

} // namespace PathCheck
