#pragma once

#include "base/FileError.h"

#include <QString>

/// The folders that the program makes for itself among the user's: whoever may use the folder around them may use them, too.
/// Both answer 0, also when the folder is there already, or a code of `FileError`.
int makeFolder(const QString &folder);
/// With those above that are missing.
int makeFolders(const QString &folder);

/// One of the user's own: "name", or the first free of "name 2", "name 3". Answers which it is.
FileResult<QString> makeNewFolder(const QString &wanted);

/// The same as `makeFolder` for a new file: whoever may change its folder may write it.
void shareFile(const QString &file);
