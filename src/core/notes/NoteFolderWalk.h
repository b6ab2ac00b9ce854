#pragma once


#include <QSet>
#include <QString>

#include <functional>

/// Finds the notes of a folder.
namespace NoteFolderWalk {

/// Calls `visit` for each note file in and below `folder`. Hidden items are left out, and the excluded folders.
void forEachNote(const QString &folder, const QSet<QString> &excluding, const std::function<void(const QString &file)> &visit);

} // namespace NoteFolderWalk
