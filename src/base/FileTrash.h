#pragma once

#include "base/FileError.h"

/// The desktop's trash, from which the user's file manager can restore.
namespace FileTrash {

/// The result is the path of the item in the trash.
FileResult<QString> moveToTrash(const QString &file);

} // namespace FileTrash
