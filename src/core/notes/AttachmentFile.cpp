/*
 * Lists attachments with their dates and sizes, and gives the keys by which a file can be named. A
 * Search first walks the folders and gathers paths, then reads the details of each file in a
 * second step. Files that can't be reached for now are taken over from the earlier list, so that a
 * refused folder doesn't look like an empty one. Files that are really gone are not taken over.
 */
#include "core/notes/AttachmentFile.h"

#include "base/FailingDrive.h"
#include "base/FileDates.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/WikiLinks.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NotePaths.h"
#include "core/notes/Packages.h"

#include <QFileInfo>
#include <QSet>
#include <QThreadPool>
#include <QtConcurrent>

#include <algorithm>
#include <cerrno>
#include <functional>
#include <vector>

namespace {

/// Finds each file once.
class Search {
public:
    /// Looks at each ordinary file in and below a folder, but not inside packages.
    void lookThrough(const QString &folder, const std::function<bool(const QString &path, const QString &name)> &isWanted)
    {
        const auto enters = [](const QString &, const FolderEntry &entry) { return !Packages::isPackageName(entry.name); };
        const auto unlisted = NoteFolderWalk::forEachItem(folder, enters, [&](const QString &path, const FolderEntry &entry) {
            // Walks may overlap, as when an attachment folder lies below the root; a path that was
            // met before is skipped.
            if (entry.kind != FolderEntry::File || m_found.contains(path) || !isWanted(path, entry.name))
                return;
            m_found.insert(path);
            m_looks.push_back({{path, entry.name, {}, {}}});
        });
        // Folders that couldn't be listed are remembered, since nothing is known about their
        // files.
        std::ranges::for_each(unlisted, [this](const FileError &error) { refuse(error); });
    }

    // To be called once, after all walks: it adds to the members and doesn't reset them.
    AttachmentFile::Scan end(const QList<AttachmentFile> &known)
    {
        const auto path = [this](qsizetype look) -> const QString & { return m_looks[size_t(look)].file.path; };
        // Each call writes only to its own element, and the vector no longer grows here.
        NoteFolderWalk::lookAtEach(qsizetype(m_looks.size()), path, [this](qsizetype look) { m_looks[size_t(look)].take(); });
        for (const Look &look : m_looks) {
            if (look.error == 0) {
                m_files.append(look.file);
            } else {
                // Forgotten again, so that the loop below may put the known entry in its place.
                m_found.remove(look.file.path);
                refuse({look.error, look.file.path});
            }
        }
        for (const AttachmentFile &file : known) {
            // A known file is kept only if it, or a folder above it, was refused. One that is
            // missing from a folder that could be listed is dropped. Each one kept makes the scan
            // incomplete, as its details may be out of date.
            if (!m_refused.isEmpty() && !m_found.contains(file.path) && isRefused(file.path)) {
                m_files.append(file);
                m_isComplete = false;
            }
        }
        return {m_files, m_isComplete};
    }

private:
    struct Look {
        AttachmentFile file;
        int error = 0;

        void take()
        {
            const auto dates = FileDates::of(file.path);
            if (!dates) {
                // Read at once, before another call can change it.
                error = errno;
                return;
            }
            file.modified = dates->modified;
            file.created = dates->created;
            file.bytes = QFileInfo(file.path).size();
        }
    };

    void refuse(const FileError &error)
    {
        if (error.code == ENOENT || error.code == ENOTDIR)
            return; // gone
        m_refused.insert(error.file);
        // A failing drive makes the scan incomplete even when no known file is affected.
        m_isComplete &= !isDriveFailing(error.code);
    }
    /// The file, or a folder that it lies in.
    bool isRefused(QString path) const
    {
        // With "/a/b" refused, "/a/b/c/d.png" climbs by "/a/b/c" to "/a/b" and counts as refused.
        // Arriving at "/" means that nothing on the way was.
        while (path.size() > 1 && !m_refused.contains(path))
            path = FileNames::folderOf(path);
        return path.size() > 1;
    }

    std::vector<Look> m_looks;
    QList<AttachmentFile> m_files;
    QSet<QString> m_found, m_refused;
    bool m_isComplete = true;
};

} // namespace

QStringList AttachmentFile::keys(const QString &file, const QStringList &attachmentFolders)
{
    QStringList keys{key(FileNames::fileName(file))};
    if (NotePaths::isNote(file))
        keys.append(WikiLinks::key(NotePaths::baseName(file)));
    // The slash keeps "/n/files2/a.png" from counting as part of "/n/files".
    const auto holdsIt = [&file](const QString &folder) { return file.startsWith(folder + u'/'); };
    const auto around = std::ranges::find_if(attachmentFolders, holdsIt);
    // Adds the folders between the file and its attachment folder, without the latter. For
    // "/n/files/set/raw/a.png" in "/n/files" these are "raw" and "set". Outside all attachment
    // folders the loop doesn't run.
    for (QString folder = FileNames::folderOf(file); around != attachmentFolders.end() && folder.size() > around->size(); folder = FileNames::folderOf(folder))
        keys.append(key(FileNames::fileName(folder)));
    return keys;
}

AttachmentFile::Scan AttachmentFile::scan(const QString &root, const QStringList &attachmentFolders, const QList<AttachmentFile> &known)
{
    Search search;
    // Attachment folders give all their files, the rest of the root only media. One Search serves
    // all walks, so that a picture met twice is listed once.
    for (const QString &folder : attachmentFolders)
        search.lookThrough(folder, [](const QString &, const QString &) { return true; });
    search.lookThrough(root, [](const QString &, const QString &name) { return isCollectedMedia(name); });
    return search.end(known);
}

AttachmentFile::Scan AttachmentFile::scanTrash(const QString &trash, const QStringList &attachmentFolders, const QList<AttachmentFile> &known)
{
    Search search;
    // A single walk covers the trash, so the path has to tell what belongs to an attachment
    // folder; elsewhere the name decides.
    search.lookThrough(trash, [&](const QString &path, const QString &name) {
        return AttachmentFolders::contain(attachmentFolders, path) || isCollectedMedia(name);
    });
    return search.end(known);
}
