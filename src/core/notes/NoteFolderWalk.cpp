#include "core/notes/NoteFolderWalk.h"

#include "core/notes/NotePaths.h"

#include <QFileInfo>

void NoteFolderWalk::forEachItem(const QString &folder, const std::function<bool(const QString &path, const FolderEntry &entry)> &enters,
                                 const Visit &visit)
{
    const auto entries = listFolder(folder);
    if (!entries)
        return;
    for (const FolderEntry &entry : *entries) {
        if (entry.name.startsWith(u'.'))
            continue;
        const QString path = folder + u'/' + entry.name;
        if (entry.kind != FolderEntry::Folder)
            visit(path, entry);
        else if (enters(path, entry))
            forEachItem(path, enters, visit);
    }
}

void NoteFolderWalk::forEachNote(const QString &folder, const QSet<QString> &excluding,
                                 const std::function<void(const QString &file)> &visit)
{
    forEachItem(folder, [&excluding](const QString &path, const FolderEntry &) { return !excluding.contains(path); },
                [&visit](const QString &path, const FolderEntry &entry) {
                    const bool isFile = entry.kind == FolderEntry::File || (entry.kind == FolderEntry::Link && QFileInfo(path).isFile());
                    if (isFile && NotePaths::isNote(entry.name))
                        visit(path);
                });
}
