#pragma once

#include "base/FileTime.h"

#include <optional>

/// What a file carries beside its contents, between two open files.
namespace FileAttributes {

/// Holds the creation date, since a file system can't set the birth time of a file.
inline constexpr char created[] = "user.vantu.created";

/// Owner, mode, creation date and extended attributes, as far as the file system and the user's rights allow. False when owner or group are
/// others now: whoever had rights to the one file could be locked out of the other. `remembered`: the creation date of a file that
/// doesn't say it.
bool copy(int from, int to, std::optional<FileTime> remembered = {});

} // namespace FileAttributes
