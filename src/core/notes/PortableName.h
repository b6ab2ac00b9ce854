#pragma once

#include "base/FileNames.h"
#include "base/RefusedName.h"
#include "core/markdown/FileNamer.h"

/// Does `work`, which gives something this path. On drives that refuse some signs in names, it gets their replacements.
template <typename Work> auto withPortableName(const QString &path, const Work &work)
{
    const auto result = work(path);
    const QString portable = FileNames::folderOf(path) + u'/' + FileNamer::portable(FileNames::fileName(path));
    return !result && mayRefuseName(result.error().code) && portable != path ? work(portable) : result;
}
