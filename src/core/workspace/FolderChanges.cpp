/*
 * Sorts a batch of folder events into what must be read again: single notes by path, and flags for
 * attachments, pins and settings. Each event runs down a chain of tests, and the first that fits
 * decides. A rescan covers everything else, so both cases that ask for one return without looking
 * at the remaining events.
 */
#include "core/workspace/FolderChanges.h"

#include "base/AppIdentity.h"
#include "core/markdown/FileExtensions.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/CloudConflicts.h"
#include "core/notes/DiskFolders.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"

using namespace Qt::StringLiterals;

FolderChanges FolderChanges::of(const QList<FolderEvents::Event> &events, const QString &root, const QStringList &attachmentFolders)
{
    constexpr quint32 comesOrGoes = FolderEvents::Created | FolderEvents::Removed | FolderEvents::Renamed;
    FolderChanges changes;
    for (const FolderEvents::Event &event : events) {
        const QString &path = event.path;
        if (event.flags & FolderEvents::rescanMask) {
            changes.rescan = true;
            return changes;
        }
        if (AttachmentFolders::contain(attachmentFolders, path)) {
            changes.attachments = true;
            continue;
        }
        // Before hidden files are left out: these lie in a hidden folder.
        if (AppIdentity::isDataFile(path, {u"pins.json"_s, u"view-options.json"_s}) || CloudConflicts::isVersion(path)) {
            changes.pins = true;
            continue;
        }
        if (AppIdentity::isDataFile(path, {u"settings.json"_s})) {
            changes.settings = true;
            continue;
        }
        const QString relative = NotePaths::relative(path, root);
        const bool isInTrash = SystemFolders::contains(SystemFolders::trash, relative);
        // Hidden paths are passed over at any depth: ".a/b" meets the first test, "a/.b/c" the
        // second. Paths in the trash skip all three tests and go on below.
        if (!isInTrash && (relative.startsWith(u'.') || relative.contains("/."_L1) || isOfDisk(relative.section(u'/', 0, 0))))
            continue;
        if (event.flags & FolderEvents::IsFolder) {
            if (event.flags & comesOrGoes) {
                changes.rescan = true;
                return changes;
            }
        } else if (NotePaths::isNote(path)) {
            changes.notes.insert(path);
        } else {
            const QString name = path.sliced(path.lastIndexOf(u'/') + 1);
            // In the trash every file counts that isn't hidden, elsewhere only collected media.
            // The `|=` keeps what an earlier event has set.
            changes.attachments |= isInTrash ? !name.startsWith(u'.') : isCollectedMedia(name);
        }
    }
    return changes;
}
