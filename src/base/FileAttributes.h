#pragma once

/// What a file carries beside its contents, between two open files.
namespace FileAttributes {

/// Owner, mode and extended attributes, as far as the file system and the user's rights allow.
void copy(int from, int to);

} // namespace FileAttributes
