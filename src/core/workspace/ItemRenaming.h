#pragma once

#include "base/FileMover.h"

#include <chrono>

/// Gives a file or folder another name. Drives that fail for a moment are asked again, and those that refuse some signs take their
/// replacements.
FileResult<QString> renameItem(const QString &item, const QString &name, NameTaken taken, const FileMover::Announce &announce,
                             std::chrono::seconds patience = std::chrono::seconds(5));
