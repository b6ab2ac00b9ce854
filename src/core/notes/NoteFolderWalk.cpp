#include "core/notes/NoteFolderWalk.h"

#include "base/MountedDisks.h"
#include "base/RightOfWay.h"
#include "core/notes/NotePaths.h"

#include <QFile>
#include <QStringBuilder>
#include <QThreadPool>
#include <QtConcurrent>

#include <cerrno>
#include <sys/stat.h>

namespace {

struct Folder {
    QString path;
    FileResult<QList<FolderEntry>> entries = QList<FolderEntry>();
};

void list(std::vector<Folder> &folders)
{
    const auto listOne = [](Folder &folder) {
        giveWay();
        if (MountedDisks::isAway(folder.path))
            folder.entries = FileError{ENOMEDIUM, folder.path};
        else
            folder.entries = listFolder(folder.path);
    };
    if (folders.size() == 1)
        listOne(folders.front());
    else
        QtConcurrent::blockingMap(&NoteFolderWalk::manyLooks(), folders, listOne);
}

/// A drive that fails doesn't say so: then it may.
bool leadsToFile(const QString &link)
{
    struct stat status;
    if (::stat(QFile::encodeName(link).constData(), &status) == 0)
        return S_ISREG(status.st_mode);
    return errno != ENOENT && errno != ENOTDIR && errno != EACCES;
}

} // namespace

QThreadPool &NoteFolderWalk::manyLooks()
{
    static auto &pool = [] () -> QThreadPool & {
        constexpr int looksAtOnce = 32; // they wait, and don't reckon
        auto &pool = *new QThreadPool;  // never destroyed: nobody waits for a silent drive when the program ends
        pool.setMaxThreadCount(looksAtOnce);
        return pool;
    }();
    return pool;
}

NoteFolderWalk::Unlisted NoteFolderWalk::forEachItem(const QString &folder, const Enters &enters, const Visit &visit)
{
    Unlisted unlisted;
    for (std::vector<Folder> level{{folder}}; !level.empty();) {
        list(level);
        std::vector<Folder> next;
        for (const Folder &listed : level) {
            if (!listed.entries) {
                const int error = listed.entries.error().code;
                if (listed.path == folder || (error != ENOENT && error != ENOTDIR))
                    unlisted.append({error, listed.path});
                continue;
            }
            for (const FolderEntry &entry : *listed.entries) {
                if (entry.name.startsWith(u'.'))
                    continue;
                const QString path = listed.path % u'/' % entry.name; // takes no more room than it needs
                if (entry.kind != FolderEntry::Folder)
                    visit(path, entry);
                else if (enters(path, entry))
                    next.push_back({path});
            }
        }
        level = std::move(next);
    }
    return unlisted;
}

NoteFolderWalk::Unlisted NoteFolderWalk::forEachNote(const QString &folder, const QSet<QString> &excluding,
                                                     const std::function<void(const QString &file)> &visit, const std::atomic<bool> *isLeft)
{
    return forEachItem(folder, [&](const QString &path, const FolderEntry &) { return !excluding.contains(path) && !(isLeft && *isLeft); },
                       [&visit](const QString &path, const FolderEntry &entry) {
                           const bool isFile = entry.kind == FolderEntry::File || (entry.kind == FolderEntry::Link && leadsToFile(path));
                           if (isFile && NotePaths::isNote(entry.name))
                               visit(path);
                       });
}
