/*
 * Keeps what was last found in the open folder apart from what is shown. `refresh` scans on a
 * queue, and its result goes through `take` to `show`, which leaves out files that the library
 * reports as leaving and emits `changed` only if the lists differ. `moved` corrects the lists
 * without waiting for a scan. Opening a folder and moving files raise the revision, by which the
 * result of an older scan is recognised and dropped.
 */
#include "core/workspace/Attachments.h"

#include "base/FileNames.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/MovedPaths.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/NoteLibrary.h"

#include <algorithm>

Attachments::Attachments(const NoteLibrary &library, QObject *parent)
    : QObject(parent)
    , m_library(library)
{
    connect(&m_nextLook, &QTimer::timeout, this, &Attachments::refresh);
    // Which files are leaving is the library's knowledge, so the shown lists may change without a
    // new scan.
    connect(&library, &NoteLibrary::notesChanged, this, &Attachments::show);
}

QList<NoteSummary> Attachments::notesUsing(const QString &file) const
{
    const QStringList keys = AttachmentFile::keys(file, AttachmentFolders::all(m_root));
    QList<NoteSummary> users;
    for (const NoteSummary &note : m_library.notes()) {
        const auto isNamed = [&note](const QString &key) { return note->attachmentNames.contains(key) || note->linkKeys.contains(key); };
        if (std::ranges::any_of(keys, isNamed) && !SystemFolders::contains(SystemFolders::trash, note->relativePath()))
            users.append(note);
    }
    return users;
}

bool Attachments::isEveryUseKnown() const { return !m_library.isLoading() && m_library.unreadable().isEmpty(); }

void Attachments::open(const QString &root)
{
    m_root = root;
    ++m_revision;
    m_isLoading = true;
    m_nextLook.settled();
    take({});
}

void Attachments::refresh()
{
    if (m_root.isEmpty())
        return;
    m_scan.cancel(); // unless it has begun: then this one follows
    // Runs on the queue, so it gets copies of all it needs and doesn't touch the members.
    const auto scan = [root = m_root, folders = AttachmentFolders::all(m_root), trashedFolders = AttachmentFolders::trashed(m_root), known = m_found] {
        return std::pair(AttachmentFile::scan(root, folders, known.files),
                         AttachmentFile::scanTrash(SystemFolders::path(root, SystemFolders::trash), trashedFolders, known.trashed));
    };
    m_scan = m_queue.async(scan, this, [this, revision = m_revision](const auto &scans) {
        if (revision != m_revision)
            return;
        const auto &[present, trashed] = scans;
        const Found found{present.files, trashed.files};
        // `take` would say nothing here, as empty lists follow empty ones, and nobody would learn
        // that loading is over.
        if (std::exchange(m_isLoading, false) && found == Found())
            emit changed(); // it is known now that there are none
        take(found);
        // What an incomplete scan found is shown all the same.
        if (present.isComplete && trashed.isComplete)
            m_nextLook.settled();
        else
            m_nextLook.refused();
    });
}

void Attachments::moved(const QList<FileMover::Moved> &items)
{
    // A note in an attachment folder counts as an attachment, so its move does concern the lists.
    const auto isNote = [folders = AttachmentFolders::withTrashed(m_root)](const FileMover::Moved &item) {
        return NotePaths::isNote(item.from) && !AttachmentFolders::contain(folders, item.from);
    };
    if (std::ranges::all_of(items, isNote))
        return; // as when a note gets another title
    ++m_revision;
    const MovedPaths paths(items);
    const QString trash = SystemFolders::path(m_root, SystemFolders::trash);
    Found found;
    for (const QList<AttachmentFile> &list : {m_found.files, m_found.trashed}) {
        for (AttachmentFile file : list) {
            // An empty path means that the file is gone. Otherwise the new path alone decides the
            // list, so a file moved into the trash changes from one to the other.
            file.path = paths.now(file.path);
            if (file.path.isEmpty())
                continue;
            file.name = FileNames::fileName(file.path);
            (NotePaths::isWithin(file.path, trash) ? found.trashed : found.files).append(file);
        }
    }
    if (found != m_found)
        emit filesMoved(items);
    take(found);
    // A scan that was under way is void by now, so another has to follow.
    refresh();
}

void Attachments::take(const Found &found)
{
    m_found = found;
    show();
}

void Attachments::show()
{
    // Files that are leaving stay in `m_found`, so they show up again if the library no longer
    // reports them.
    Found shown = m_found;
    for (QList<AttachmentFile> *list : {&shown.files, &shown.trashed})
        list->removeIf([this](const AttachmentFile &file) { return m_library.isLeaving(file.path); });
    if (std::exchange(m_shown, shown) != shown)
        emit changed();
}
