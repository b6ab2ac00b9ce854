#include "core/notes/NoteFolderWalk.h"

#include "base/FolderListing.h"
#include "core/notes/NotePaths.h"

void NoteFolderWalk::forEachNote(const QString &folder, const QSet<QString> &excluding,
                                 const std::function<void(const QString &file)> &visit)
{
    const auto entries = listFolder(folder);
    if (!entries)
        return;
    for (const FolderEntry &entry : *entries) {
        if (entry.name.startsWith(u'.'))
            continue;
        const QString path = folder + u'/' + entry.name;
        if (entry.kind == FolderEntry::Folder) {
            if (!excluding.contains(path))
                forEachNote(path, excluding, visit);
        } else if (entry.kind != FolderEntry::Other && NotePaths::isNote(entry.name)) {
            visit(path);
        }
    }
}
