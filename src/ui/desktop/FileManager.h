#pragma once

#include <QStringList>

/// The desktop's file manager.
namespace FileManager {

/// Shows the files selected in their folder; where no file manager can do that, at least the folder.
void show(const QStringList &files);

} // namespace FileManager
