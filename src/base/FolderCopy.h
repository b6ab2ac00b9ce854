#pragma once

#include "base/FileError.h"
#include "base/FileNames.h"

#include <functional>

struct CopyChanges;

/// Copies a file or a whole folder with its dates and attributes. Links stay links.
namespace FolderCopy {

/// The copy appears when it is complete. A target inside the source is refused. The result is the path of the copy. `isStopped`
/// is asked before each file; the error is ECANCELED then. With `changes`, what a folder can't bring along is told there, and the
/// rest is copied. Drives that refuse some signs in names get their replacements.
FileResult<QString> copy(const QString &from, const QString &to, NameTaken taken = NameTaken::Fail, std::function<bool()> isStopped = {},
                         CopyChanges *changes = nullptr);

} // namespace FolderCopy
