/*
 * Climbs from a folder to its parents, so the nearest archive with a match wins.
 */
#include "core/notes/ArchivedFile.h"

#include "base/FileNames.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"

#include <QDir>
#include <QFileInfo>

std::optional<QString> ArchivedFile::find(const QString &folder, const std::function<std::optional<QString>(const QString &twin)> &look)
{
    const QString home = QDir::homePath();
    for (QString above = folder; above.size() > 1; above = FileNames::folderOf(above)) {
        const QString archive = SystemFolders::path(above, SystemFolders::archive);
        // For "/n/work" and an archive of "/n", look gets that archive's path with "/work" behind
        // it.
        const auto found = QFileInfo(archive).isDir() ? look(archive + folder.sliced(above.size())) : std::nullopt;
        // What look answers may lie outside the archive or not exist.
        if (found && NotePaths::isBelow(*found, archive) && QFileInfo::exists(*found))
            return found;
        // The home folder's own archive is still searched.
        if (above == home)
            break;
    }
    return {};
}
