#pragma once

#include "base/FileError.h"
#include "core/interchange/ImportProgress.h"

/// Brings a copy of a file or folder into a workspace.
namespace ItemImporter {

/// The copy appears in `folder` when all of it is there and tidied; stopped before that, nothing does. For any thread.
FileResult<ImportResult> importItem(const QString &item, const QString &folder, ImportProgress &progress);

} // namespace ItemImporter
