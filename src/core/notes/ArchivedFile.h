#pragma once

#include <QString>

#include <functional>
#include <optional>

/// Notes go on naming what was archived by the place that it had, and will have again.
namespace ArchivedFile {

/// What `look` finds in the archive, for a note in this folder. It gets the place there that the folder would have itself, from which
/// all that was archived lies where it lay. Asks the drive, so any thread but the main one may call it.
std::optional<QString> find(const QString &folder, const std::function<std::optional<QString>(const QString &twin)> &look);

} // namespace ArchivedFile
