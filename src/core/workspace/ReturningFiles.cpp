/*
 * Gathers what comes back along with notes from the archive or the trash. For each readable note
 * there, the files it names within the same one come first, then the highest folder above it that
 * holds no notes but returning ones. The list has no duplicates, and attachments thrown away by
 * themselves aren't added as named files. All notes of one call share the set of returning notes
 * and the answers already found for folders.
 */
#include "core/workspace/ReturningFiles.h"

#include "base/FileNames.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/MovedLinks.h"

#include <QFileInfo>
#include <QHash>
#include <QSet>

#include <algorithm>

using FileNames::folderOf;

namespace {

bool holdsOtherNotes(const QString &folder, const QSet<QString> &notes)
{
    bool found = false;
    NoteFolderWalk::forEachItem(folder, [&found](const QString &, const FolderEntry &) { return !found; }, [&](const QString &path, const FolderEntry &) {
        found |= NotePaths::isNote(path) && !notes.contains(path);
    });
    return found;
}

} // namespace

QStringList ReturningFiles::with(const QStringList &notes, const QString &root)
{
    const MovedLinks links(root, {}, {});
    // What lies there was thrown away by itself.
    const QStringList attachments = AttachmentFolders::trashed(root);
    const QSet<QString> returning(notes.begin(), notes.end());
    QHash<QString, bool> emptied; // thousands of notes may share a folder
    const auto isEmptied = [&](const QString &folder) {
        const auto known = emptied.constFind(folder);
        return known != emptied.cend() ? *known : *emptied.insert(folder, !holdsOtherNotes(folder, returning));
    };
    QStringList files;
    for (const QString &note : notes) {
        const QStringList mirrors = SystemFolders::mirrors(root).both();
        const auto mirror = std::ranges::find_if(mirrors, [&note](const QString &mirror) { return NotePaths::isWithin(note, mirror); });
        const auto text = mirror != mirrors.end() && NotePaths::isNote(note) && QFileInfo(note).isFile() ? NoteFile::read(note) : std::nullopt;
        // Passes over folders and notes outside both mirrors, too. From here on `mirror` can be
        // dereferenced, as a text is read only when one was found.
        if (!text)
            continue;
        for (const QString &file : links.files(text->text, note)) {
            if (NotePaths::isWithin(file, *mirror) && !AttachmentFolders::contain(attachments, file) && !files.contains(file))
                files.append(file);
        }
        QString rest;
        // With A/B/n.md in the trash and no other note below A, B is taken first, then A, so only
        // A is listed. Another note ends the climb, since each folder further up holds it as well.
        for (QString folder = folderOf(note); folder != *mirror && isEmptied(folder); folder = folderOf(folder))
            rest = folder;
        if (!rest.isEmpty() && !files.contains(rest))
            files.append(rest);
    }
    return files;
}
