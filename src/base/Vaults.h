#pragma once

#include "base/FileError.h"

#include <QStringList>

#include <optional>

/// Encrypted folders among others. What leaves an unlocked one can be read by whoever gets hold of the disk, also when it is deleted
/// later.
namespace Vaults {

/// Where the one is unlocked, or was, in which the item lies. Empty when there is none, and when `place` lies in it, too.
QString around(const QString &item, const QString &place);
/// Where some are unlocked in a folder, or one in its place. Whoever moved the folder would take them along, and the next time they aren't
/// found.
QStringList within(const QString &folder);

/// Why an item can't be put away to a place: EBUSY when one is within it, EXDEV when the item would leave one.
std::optional<FileError> obstacle(const QString &item, const QString &place);

} // namespace Vaults
