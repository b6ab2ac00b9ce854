#pragma once

#include "base/FolderListing.h"

#include <QSet>
#include <QString>

#include <atomic>
#include <functional>

class QThreadPool;

/// Finds the files of a folder and of those below. Hidden items are left out, and links to folders aren't followed, nor is
/// `folder` itself when it leads out of the one in which somebody works.
///
/// Folders that lie side by side are listed at the same time: a slow drive answers many as quickly as one.
namespace NoteFolderWalk {

/// The folders that are there but can't be listed now; what lies in them is unknown. `folder` itself is one also when it is gone.
using Unlisted = QList<FileError>;
using Enters = std::function<bool(const QString &path, const FolderEntry &entry)>;
using Visit = std::function<void(const QString &path, const FolderEntry &entry)>;
/// Calls `visit` for everything but folders, and looks only into folders that `enters` accepts.
Unlisted forEachItem(const QString &folder, const Enters &enters, const Visit &visit);

/// Calls `visit` for each note file outside the excluded folders. Once `isLeft` is true, no more folders are listed.
Unlisted forEachNote(const QString &folder, const QSet<QString> &excluding, const std::function<void(const QString &file)> &visit,
                     const std::atomic<bool> *isLeft = nullptr);

/// For looking at many files at the same time, which a slow drive answers as quickly as one.
QThreadPool &manyLooks();

/// Calls `look` for each of so many files, which stand folder by folder. At the same time, as long as that is quicker: many drives answer
/// one question after the other about a folder, and whoever opens a note there would stand behind all of them.
void lookAtEach(qsizetype count, const std::function<const QString &(qsizetype file)> &path, const std::function<void(qsizetype file)> &look);

} // namespace NoteFolderWalk
