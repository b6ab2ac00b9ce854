#pragma once

#include <QString>

/// A note's text as an editor shows it: a note of the workspace without a title line gets one that says its file's name.
/// Each text that comes from the file goes through this, so that such texts can be compared.
QString shownText(const QString &diskText, const QString &file, bool hasTitleLine);
