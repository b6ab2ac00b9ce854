#pragma once

#include "base/FolderListing.h"
#include "base/RightOfWay.h"

#include <QSet>
#include <QString>
#include <QtConcurrent>

#include <algorithm>
#include <atomic>
#include <functional>
#include <vector>

/// Finds the files of a folder and of those below. Hidden items are left out, and links to folders aren't followed.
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

/// Looks so at files that stand folder by folder in their list. But many drives answer one question after the other about a folder, and
/// whoever opens a note there would stand behind all of them: so no more than a few are asked at the same time in each.
template <typename Files, typename Path, typename Look> void lookAtEach(Files &files, Path path, Look look)
{
    constexpr std::ptrdiff_t atOnce = 4;
    using File = typename Files::iterator;
    const auto folder = [&path](const auto &file) { return QStringView(path(file)).first(path(file).lastIndexOf(u'/') + 1); };
    std::vector<std::pair<File, File>> parts;
    for (File next = files.begin(); next != files.end();) {
        const File end = std::find_if(next, files.end(), [&, first = folder(*next)](const auto &file) { return folder(file) != first; });
        for (const std::ptrdiff_t size = (end - next + atOnce - 1) / atOnce; next != end; next = parts.back().second)
            parts.emplace_back(next, next + std::min(size, end - next));
    }
    QtConcurrent::blockingMap(&manyLooks(), parts, [&look](const auto &part) {
        std::for_each(part.first, part.second, [&look](auto &file) {
            giveWay();
            look(file);
        });
    });
}

} // namespace NoteFolderWalk
