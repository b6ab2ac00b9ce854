#pragma once

#include "base/FileError.h"
#include "core/interchange/ImportProgress.h"

/// Brings all notes of Apple's notes program into a workspace, in their folders.
///
/// That program gives its notes only to scripts. One of ours writes them into a folder, a file each, from where they are read.
namespace AppleNotesImporter {

struct Failure {
    enum class Kind { Cancelled, NotAllowed, Script, File };
    Kind kind;
    QString text; ///< what the script or the system says
};

using Outcome = std::variant<ImportResult, Failure>;

/// What runs such scripts. Where it is missing, the import fails with the system's words.
inline constexpr QLatin1StringView scriptRunner("/usr/bin/osascript");

/// Waits until all is done; for a thread in the background.
Outcome run(const QString &folder, const QString &attachments, ImportProgress &progress, const QString &runner = scriptRunner);

/// Reads what the script has written into `exported`.
FileResult<ImportResult> convert(const QString &exported, const QString &folder, const QString &attachments, ImportProgress &progress);

} // namespace AppleNotesImporter
