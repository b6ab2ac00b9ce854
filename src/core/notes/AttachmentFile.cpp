#include "core/notes/AttachmentFile.h"

#include "base/FileDates.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/WikiLinks.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NotePaths.h"
#include "core/notes/Packages.h"

#include <QSet>

#include <functional>

namespace {

/// Calls `visit` for each ordinary file in and below a folder, but not inside packages.
void forEachFile(const QString &folder, const std::function<void(const QString &path, const QString &name)> &visit)
{
    NoteFolderWalk::forEachItem(folder, [](const QString &, const FolderEntry &entry) { return !Packages::isPackageName(entry.name); },
                                [&visit](const QString &path, const FolderEntry &entry) {
                                    if (entry.kind == FolderEntry::File)
                                        visit(path, entry.name);
                                });
}

void append(const QString &path, const QString &name, QList<AttachmentFile> &files)
{
    if (const auto dates = FileDates::of(path))
        files.append({path, name, dates->modified, dates->created});
}

} // namespace

QStringList AttachmentFile::keys(const QString &name)
{
    return NotePaths::isNote(name) ? QStringList{key(name), WikiLinks::key(NotePaths::baseName(name))} : QStringList(key(name));
}

QList<AttachmentFile> AttachmentFile::scan(const QString &root, const QStringList &attachmentFolders)
{
    QSet<QString> listed;
    QList<AttachmentFile> files;
    const auto add = [&](const QString &path, const QString &name) {
        if (listed.contains(path))
            return;
        listed.insert(path);
        append(path, name, files);
    };
    for (const QString &folder : attachmentFolders)
        forEachFile(folder, add);
    forEachFile(root, [&add](const QString &path, const QString &name) {
        if (isCollectedMedia(name))
            add(path, name);
    });
    return files;
}

QList<AttachmentFile> AttachmentFile::scanTrash(const QString &trash, const QStringList &attachmentFolders)
{
    QList<AttachmentFile> files;
    forEachFile(trash, [&](const QString &path, const QString &name) {
        if (AttachmentFolders::contain(attachmentFolders, path) || isCollectedMedia(name))
            append(path, name, files);
    });
    return files;
}
