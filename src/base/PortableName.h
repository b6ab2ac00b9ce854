#pragma once

#include "base/FileNames.h"

/// A name that sticks and the drives of other systems take: they refuse some signs, and some names.
QString portableName(const QString &name);

/// Whether a drive may answer so because it takes no names like that. Some say that there is nothing of such a name, and servers
/// only that it didn't work.
bool mayRefuseName(int error);

/// Does `work`, which gives something this path. On drives that refuse some signs in names, it gets their replacements.
template <typename Work> auto withPortableName(const QString &path, const Work &work)
{
    const auto result = work(path);
    const QString portable = FileNames::folderOf(path) + u'/' + portableName(FileNames::fileName(path));
    return !result && mayRefuseName(result.error().code) && portable != path ? work(portable) : result;
}
