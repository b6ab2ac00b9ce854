#pragma once

#include "base/FileError.h"
#include "base/FileNames.h"

/// Gives a file or folder another name unless something has it, also where the file system can't do that in one step.
/// Answers 0 or a code of `FileError` (EEXIST: the name is taken; EXDEV: another file system).
int renameWithoutReplacing(const QString &from, const QString &to);

/// The same, with the first free numbered name if it may be one: then a name that differs in case or composition only counts as taken,
/// too. Answers the new path.
FileResult<QString> renameToFreeName(const QString &from, const QString &to, NameTaken taken);
