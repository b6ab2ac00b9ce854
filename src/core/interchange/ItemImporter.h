#pragma once

#include "base/FileError.h"
#include "core/interchange/ImportProgress.h"

/// Brings a copy of a file or folder into a workspace.
namespace ItemImporter {

/// The copy appears in `folder` when all of it is there and tidied; stopped before that, nothing does. For any thread.
/// What a single note names beside itself comes along into `attachments`.
FileResult<ImportResult> importItem(const QString &item, const QString &folder, const QString &attachments, ImportProgress &progress);

} // namespace ItemImporter
