#pragma once

#include <QString>

/// Puts the picture of a file on the clipboard, as it is now; a file that has none goes there as a file.
void copyPicture(const QString &file);
