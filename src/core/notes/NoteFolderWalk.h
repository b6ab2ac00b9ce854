#pragma once

#include "base/FolderListing.h"

#include <QSet>
#include <QString>

#include <functional>

/// Finds the files of a folder and of those below. Hidden items are left out, and links to folders aren't followed.
namespace NoteFolderWalk {

using Visit = std::function<void(const QString &path, const FolderEntry &entry)>;
/// Calls `visit` for everything but folders, and looks only into folders that `enters` accepts.
void forEachItem(const QString &folder, const std::function<bool(const QString &path, const FolderEntry &entry)> &enters, const Visit &visit);

/// Calls `visit` for each note file outside the excluded folders.
void forEachNote(const QString &folder, const QSet<QString> &excluding, const std::function<void(const QString &file)> &visit);

} // namespace NoteFolderWalk
