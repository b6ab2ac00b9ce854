#pragma once

#include "base/FileNames.h"

/// A name that sticks and the drives of other systems take: they refuse some signs, and some names.
QString portableName(const QString &name);

/// What to try instead of a path that was refused with this error; nothing if its name can't be the reason.
std::optional<QString> portableInstead(const QString &path, int error);

/// Does `work`, which gives something this path. On drives that refuse some signs in names, it gets their replacements.
template <typename Work> auto withPortableName(const QString &path, const Work &work)
{
    const auto result = work(path);
    const auto portable = result ? std::nullopt : portableInstead(path, result.error().code);
    return portable ? work(*portable) : result;
}
