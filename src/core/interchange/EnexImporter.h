#pragma once

#include "base/FileError.h"
#include "core/interchange/ImportProgress.h"

/// Brings the notes of an ENEX file into a workspace.
namespace EnexImporter {

/// The notes go into a new folder in `folder`, named after the file. May run on any thread; one note at a time is in memory.
FileResult<ImportResult> importFile(const QString &file, const QString &folder, const QString &attachments, ImportProgress &progress);

} // namespace EnexImporter
