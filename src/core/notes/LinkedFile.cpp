/*
 * Resolves a link from the note's folder, and turns to the archive only when the file is certainly
 * missing.
 */
#include "core/notes/LinkedFile.h"

#include "base/Presence.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/ArchivedFile.h"

std::optional<QString> LinkedFile::find(const QString &target, const QString &noteFolder)
{
    const auto file = LinkPath::resolveLink(target, noteFolder);
    if (!file || presenceOf(*file) != Presence::Missing)
        return file;
    const auto archived = ArchivedFile::find(noteFolder, [&target](const QString &twin) { return LinkPath::resolveLink(target, twin); });
    // Without a find there, the path of the missing file is returned.
    return archived ? archived : file;
}
