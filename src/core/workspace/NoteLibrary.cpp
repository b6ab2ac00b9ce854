/*
 * Keeps the notes and folders of one root folder and shows them with changes that the disk may not
 * have yet. Each change to the notes runs on a queue against the shelf, and the last one waiting
 * sends the contents back to the main thread, where `take` stores them in `m_read`. What is shown,
 * `m_contents` and `m_folders`, is computed from what was read with `m_coming` laid over it.
 * `open` puts a new shelf in place, and late answers that still hold the former shelf are dropped.
 * What a drive refuses to give is asked for again by a timer.
 */
#include "core/workspace/NoteLibrary.h"

#include "base/FileNames.h"
#include "base/FolderBounds.h"
#include "base/Threads.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/MovedNotes.h"
#include "core/notes/NoteIDs.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/NoteShelf.h"

#include <QThreadPool>
#include <QTimer>

NoteLibrary::NoteLibrary(QObject *parent)
    : QObject(parent)
    , m_shelf(std::make_shared<NoteShelf>(QString()))
    , m_readers(std::make_shared<Readers>())
{
    connect(&m_nextLook, &QTimer::timeout, this, [this] {
        // The root in this set stands for a look through everything, the other paths are read
        // singly. It is emptied first, because the answers fill it again through `lookAgain`.
        const QSet<QString> refused = std::exchange(m_refused, {});
        if (refused.contains(m_root))
            refresh();
        reread(refused - QSet{m_root}, NoteIndexer::Reread::Always);
    });
}

NoteLibrary::~NoteLibrary() = default;

// The pointer leads into `m_contents` and lasts only until `showNotes` replaces that. Copy what is
// needed before a call that may change the notes.
const NoteSummary *NoteLibrary::note(const QString &path) const
{
    const auto position = m_contents.positions.constFind(path);
    return position == m_contents.positions.cend() ? nullptr : &m_contents.notes[*position];
}

int NoteLibrary::folderCount(const QString &folder, bool withSubfolders) const
{
    // Counts go by the path below the root, and the root itself has the empty path: with the root
    // /n, the folder /n/a/b is found as a/b. An unknown folder counts 0.
    const QString path = folder == m_root ? QString() : NotePaths::relative(folder, m_root);
    return (withSubfolders ? m_contents.folderCounts : m_contents.directFolderCounts).value(path);
}

void NoteLibrary::open(const QString &root)
{
    m_root = root;
    letGo(std::exchange(m_shelf, std::make_shared<NoteShelf>(root)));
    m_readers->indexer.leave();
    // Queued work holds the indexer by reference, so the old readers have to outlast it. The empty
    // task owns them, which moves the waiting off this thread.
    Threads::background().start([left = std::exchange(m_readers, std::make_shared<Readers>())] {}); // waits until it has ended
    m_isScanning = m_isScanPending = false;
    m_nextLook.settled();
    m_refused.clear();
    m_coming = {};
    m_justMoved.clear();
    // Folder lists carry no shelf to compare. The new revision is what makes `takeFolders` drop
    // those of the former root.
    ++m_foldersRevision;
    m_readFolders.clear();
    showFolders();
    // Set before `refresh`, which asks for notes bit by bit only while loading. The empty contents
    // are taken as incomplete, or they would end the loading at once.
    m_isLoading = true;
    emit loadingChanged();
    take({}, false);
    refresh();
}

void NoteLibrary::refresh()
{
    if (m_root.isEmpty())
        return;
    reloadNotelessFolders();
    if (m_isScanning) {
        // However many requests come during a scan, they make one more, which `finishScan` starts.
        m_isScanPending = true;
        return;
    }
    m_isScanning = true;

    const QStringList attachments = AttachmentFolders::withTrashed(m_root);
    NoteIndexer::Scan scan{.root = m_root,
                           .excluding = QSet<QString>(attachments.begin(), attachments.end()),
                           .alsoScanning = {SystemFolders::path(m_root, SystemFolders::trash)}};
    scan.treeExcluding = scan.excluding;
    // Only the tree leaves out these two folders; their notes are still scanned.
    scan.treeExcluding += {SystemFolders::path(m_root, SystemFolders::archive), SystemFolders::path(m_root, SystemFolders::templates)};

    scan.knownFolders = m_readFolders;

    NoteIndexer::Callbacks callbacks;
    // The revision is taken along but not raised: a later `reloadFolders` outdates this list,
    // while a scan doesn't outdate a list that `reloadFolders` has asked for.
    callbacks.onFolders = [this, revision = m_foldersRevision](const QList<FileNode> &folders) { takeFolders(folders, revision); };
    if (m_isLoading) {
        callbacks.onAvailableNotes = [this, shelf = m_shelf](const QList<NoteSummary> &notes) {
            if (shelf != m_shelf)
                return;
            m_coming.take(notes);
            change([notes](NoteShelf &shelf) { shelf.add(notes); });
        };
    }
    // The clock counts events, not time. `tellOfMoves` compares this number with `m_movedAt` to
    // see whether the scan began after the last move made here.
    callbacks.onDone = [this, shelf = m_shelf, begunAt = ++m_clock](const NoteIndexer::Result &result) {
        if (shelf == m_shelf)
            finishScan(result, begunAt);
    };
    // Behind what has just moved: the index would read all that again.
    m_readers->queue.async([context = QPointer<QObject>(this), &indexer = m_readers->indexer, scan, callbacks] { indexer.scan(scan, context, callbacks); });
}

void NoteLibrary::finishScan(const NoteIndexer::Result &result, int begunAt)
{
    m_isScanning = false;
    tellOfMoves(result.moved, begunAt);
    const QSet<QString> refused = result.isComplete ? QSet<QString>() : QSet(result.unreadable.keyBegin(), result.unreadable.keyEnd());
    m_coming.notes += refused; // what has just moved there may be known here only
    m_coming.take(result.notes);
    change([result, begunAt](NoteShelf &shelf) {
        // A result without changes is passed over once the shelf is complete. The first one goes
        // in regardless, as the shelf may have only what came bit by bit until then.
        if (result.changed || !shelf.isComplete || result.notes.isEmpty())
            shelf.replace(result.notes, begunAt, result.moves);
        shelf.isComplete = true;
        shelf.setUnreadable(result.unreadable);
    });
    if (result.changed)
        emit lookedThrough(result.notes);
    // A waiting scan looks at everything anyway. Otherwise an incomplete result puts the root
    // among the refused, so that the timer starts a whole scan.
    if (std::exchange(m_isScanPending, false))
        refresh();
    else
        lookAgain(result.isComplete ? refused : refused + QSet{m_root});
}

/// As soon as the notes are known where they are now: before, nobody would find them there, and later, lists would miss them.
void NoteLibrary::tellOfMoves(const QList<FileMover::Moved> &items, int begunAt)
{
    const auto tell = [this, items, begunAt, shelf = m_shelf] {
        // Compared when the signal comes, not when the answer did, so that a move made here in
        // between still counts.
        if (shelf == m_shelf)
            emit movedElsewhere(items, begunAt > m_movedAt);
    };
    if (!items.isEmpty())
        connect(this, &NoteLibrary::notesChanged, this, tell, Qt::SingleShotConnection);
}

void NoteLibrary::lookAgain(const QSet<QString> &refused)
{
    // Refusals of several answers collect here until the timer fires. An answer without any must
    // not settle the timer while others are still waiting.
    m_refused += refused;
    if (m_refused.isEmpty())
        m_nextLook.settled();
    else
        m_nextLook.refused();
}

void NoteLibrary::reread(const QSet<QString> &files, NoteIndexer::Reread reread)
{
    if (m_root.isEmpty() || files.isEmpty())
        return;
    const auto take = [this, files, shelf = m_shelf, begunAt = ++m_clock](const NoteIndexer::Update &update) {
        if (shelf != m_shelf)
            return;
        tellOfMoves(update.moved, begunAt);
        lookAgain(update.refused);
        // A file still being made may not be on the disk yet, so its absence says nothing. Of a, b
        // and c, with b refused and c being made, only a is settled.
        const QSet<QString> settled = files - update.refused - m_coming.making;
        const QSet<QString> come = QSet(m_coming.notes).intersect(settled); // by now the index has them, or nobody does
        m_coming.notes -= settled;
        if (!update.notes) {
            // There is no new list that would replace the shelf's notes, so those that were only
            // announced are taken out by name.
            change([come](NoteShelf &shelf) { shelf.remove(come); });
            return;
        }
        m_coming.notes += update.refused; // a look through the folder may have missed what was moving just then
        m_coming.take(*update.notes);
        change([notes = *update.notes, begunAt, moves = update.moves](NoteShelf &shelf) { shelf.replace(notes, begunAt, moves); });
    };
    // The answer has all notes: what was saved before must be among them, and goes this way, too.
    m_readers->queue.async([context = QPointer<QObject>(this), &indexer = m_readers->indexer, files, root = m_root, reread, take] {
        indexer.update(files, root, reread, context, take);
    });
}

void NoteLibrary::noteIsComing(const QString &file, const QString &text)
{
    if (!NotePaths::isWithin(file, m_root))
        return;
    // `making` keeps rereads from settling the note until `noteIsNotComing`. `notes` may keep it
    // longer, until a reread has settled it.
    m_coming.notes.insert(file);
    m_coming.making.insert(file);
    change([file, text, now = FileTime::now(), root = m_root](NoteShelf &shelf) { shelf.put({NoteSummary::make(file, text, now, now, root)}); });
}

void NoteLibrary::noteIsNotComing(const QString &file, NoteIndexer::Reread reread)
{
    m_coming.making.remove(file);
    this->reread({file}, reread);
}

void NoteLibrary::reloadFolders()
{
    if (m_root.isEmpty())
        return;
    const QStringList attachments = AttachmentFolders::all(m_root);
    QSet<QString> excluding(attachments.begin(), attachments.end());
    excluding += {SystemFolders::path(m_root, SystemFolders::archive), SystemFolders::path(m_root, SystemFolders::templates)};
    // Raising the revision outdates the lists asked for earlier, that of a running scan included:
    // the latest request wins.
    m_readers->folders.async([root = m_root, excluding, known = m_readFolders] { return FileNode::folders(root, excluding, known); }, this,
                  [this, revision = ++m_foldersRevision](const QList<FileNode> &folders) { takeFolders(folders, revision); });
}

QString NoteLibrary::folderIsComing(const QString &wanted)
{
    QString listed = wanted;
    // The number goes to `wanted` each time, not to the last try. If the name and its number 2 are
    // both shown already, the answer has number 3.
    for (int number = 2; FileNode::contains(m_folders, listed); ++number)
        listed = FileNames::numbered(wanted, number);
    // Tried on a copy, to learn whether the tree has a place for it. If not, nothing is announced
    // and the answer is empty.
    QList<FileNode> folders = m_folders;
    if (!FileNode::add(folders, m_root, listed))
        return {};
    m_coming.folders.append(listed);
    showFolders();
    return listed;
}

void NoteLibrary::folderHasCome(const QString &listed, bool isMade)
{
    // Expects the path that `folderIsComing` gave. If another root was opened meanwhile, it is no
    // longer listed and the late answer ends here.
    if (!m_coming.folders.removeOne(listed))
        return;
    // Put among the read folders at once, or it would vanish from the tree until the drive has
    // listed them again.
    if (isMade)
        FileNode::add(m_readFolders, m_root, listed);
    showFolders();
    reloadFolders();
}

void NoteLibrary::folderRenamed(const QString &folder, const QString &name)
{
    if (name.isEmpty())
        m_coming.names.remove(folder);
    else
        m_coming.names.insert(folder, name);
    showFolders();
}

// The answer owns nothing: it holds `this` only to have something to delete, and its deleter does
// the work. While a copy of it is kept, the items are shown as moved; when the last one goes,
// `end` runs on the main thread.
std::shared_ptr<void> NoteLibrary::going(const QList<FileMover::Moved> &items)
{
    const int number = ++m_clock;
    // Each group has its own number, so several can be under way and end in any order.
    m_coming.moves.insert(number, items);
    showNotes();
    showFolders();
    const auto end = [this, number, shelf = m_shelf] {
        if (shelf != m_shelf)
            return;
        // Asked before the move is taken out. While the two trees differ, `takeFolders` turns
        // lists away, so one may have been lost and is asked for again.
        const bool isTreeOld = m_folders != m_readFolders;
        m_coming.moves.remove(number);
        showNotes();
        showFolders();
        if (isTreeOld)
            reloadFolders();
    };
    // Not before the notes are shown where they have moved.
    return {this, [library = QPointer<QObject>(this), end](void *) { SerialQueue::onMainThread(library, end); }};
}

void NoteLibrary::moved(const QList<FileMover::Moved> &items)
{
    showMoved(); // what has moved before
    NoteIDs::carry(items);
    // `items` must not be empty: the first is read without a check.
    const auto &[from, to] = items.first();
    const bool isKnown = note(from); // and no folder
    m_coming.move(items);
    m_movedAt = ++m_clock;
    change([paths = MovedPaths(items), &indexer = m_readers->indexer, root = m_root](NoteShelf &shelf) {
        shelf.move(paths);
        indexer.move(paths, root);
    });
    // Contents published for earlier requests still have the old paths. If the move is request 8,
    // an answer to 7 is dropped, and one to 8 or later is taken.
    m_shelf->moveRequest = m_shelf->requests;
    // Not yet: links are looked up among the notes as they were named before.
    m_justMoved = items;
    SerialQueue::onMainThread(this, [this, shelf = m_shelf] {
        if (shelf == m_shelf)
            showMoved();
    });
    // A single known note that stays a note outside the attachment folders needs no new folder
    // list, so its two paths are enough. Everything else goes on to the tree and a scan.
    if (items.size() == 1 && NotePaths::isNote(to) && isKnown && !AttachmentFolders::contain(AttachmentFolders::withTrashed(m_root), to)) {
        reread({from, to});
        return;
    }
    const QStringList putAway = putAwayFolders();
    for (const FileMover::Moved &item : items) {
        FileNode::move(m_readFolders, m_root, item.from, item.to);
        ComingChanges::bringBack(m_readFolders, m_root, item, putAway);
    }
    showFolders();
    // Before `refresh`, so that a scan begun there carries the revision raised here and its
    // folders are not outdated from the start.
    reloadFolders();
    refresh();
}

/// The shelf may have a long text to read first. Meanwhile nobody shall rename or throw away a note by its old name.
void NoteLibrary::showMoved()
{
    // Emptied at once, because the next `moved` and the deferred call can both come here. The
    // later one finds nothing to do.
    const QList<FileMover::Moved> items = std::exchange(m_justMoved, {});
    QStringList notes;
    for (const FileMover::Moved &item : items) {
        if (m_read.positions.contains(item.from))
            notes.append(item.from);
    }
    if (notes.size() < items.size())
        notes = m_read.positions.keys(); // they may lie in a folder that has moved
    const MovedPaths paths(items);
    QHash<QString, NoteSummary> placed;
    for (const QString &from : std::as_const(notes)) {
        const QString to = paths.now(from);
        // What is known at the new place already is kept, so that a move the shelf has published
        // meanwhile isn't laid over it.
        if (to.isEmpty() || m_read.positions.contains(to))
            continue;
        placed.insert(from, MovedNotes::at(to, m_read.notes.at(m_read.positions.value(from)), m_root));
    }
    if (placed.isEmpty())
        return;
    LibraryContents read = m_read;
    read.place(placed);
    // Incomplete, as this is no answer of the shelf and must not end the loading.
    take(std::move(read), false);
}

void NoteLibrary::retitled(const QString &file, const QString &title)
{
    if (const NoteSummary *const known = note(file))
        m_coming.retitle(file, title, (*known)->title);
    showNotes();
}

void NoteLibrary::notRetitled(const QString &file, const QString &title)
{
    m_coming.keepTitle(file, title);
    showNotes();
}

// Earlier typing is cancelled only if it was the last request: a save or move queued behind it may
// build on it. The new text takes its place and gets the next number.
void NoteLibrary::edited(const QString &file, const QString &text)
{
    // To read a large text takes longer than it takes to type on.
    if (m_typing.file == file && m_typing.request == m_shelf->requests)
        m_typing.work.cancel();
    m_typing.work = change([file, text, now = FileTime::from(QDateTime::currentDateTime())](NoteShelf &shelf) { shelf.edit(file, text, now); });
    m_typing.file = file;
    m_typing.request = m_shelf->requests;
}

void NoteLibrary::saved(const QString &file, const QString &text, FileTime modified)
{
    // The slash matters: without it, the root /n would also take in /n2/a.md.
    if (m_root.isEmpty() || !file.startsWith(m_root + u'/'))
        return;
    change([&indexer = m_readers->indexer, file, text, modified, root = m_root](NoteShelf &shelf) {
        const NoteSummary note = shelf.written(file, text, modified);
        shelf.take(note, text);
        indexer.adopt(note, root);
    });
}

void NoteLibrary::finishedEditing(const QString &file)
{
    change([file, now = ++m_clock](NoteShelf &shelf) { shelf.finishEdit(file, now); });
}

SerialQueue::Work NoteLibrary::change(std::function<void(NoteShelf &)> change)
{
    // Counted at the call, compared on the queue. If 4, 5 and 6 are waiting, 4 and 5 only change
    // the shelf, and 6 publishes all three. `hasNews` stays set until then, so 6 does so even if
    // it brings nothing new itself.
    const int request = ++m_shelf->requests;
    return m_readers->queue.async([change = std::move(change), coming = m_coming.notes, shelf = m_shelf, request, library = QPointer<QObject>(this), this] {
        shelf->coming = coming;
        change(*shelf);
        if (shelf->requests != request || !shelf->hasNews)
            return; // the next one publishes both
        shelf->settle();
        shelf->hasNews = false;
        SerialQueue::onMainThread(library, [this, shelf, request, contents = shelf->contents, isComplete = shelf->isComplete]() mutable {
            if (shelf != m_shelf || request < shelf->moveRequest)
                return letGo(std::move(contents)); // the next ones know where things lie now
            take(std::move(contents), isComplete);
        });
    });
}

void NoteLibrary::take(LibraryContents read, bool isComplete)
{
    std::swap(m_read, read);
    // Before the end of the loading is told, so that whoever hears of it finds the notes.
    showNotes();
    if (m_isLoading && m_readFolders.isEmpty())
        showFoldersOfNotes();
    if (m_isLoading && isComplete) {
        m_isLoading = false;
        emit loadingChanged();
    }
    letGo(std::move(read));
}

void NoteLibrary::showNotes()
{
    // Always from `m_read`, never from what was shown: so a change that is still coming is not
    // laid over itself, and one taken back leaves no trace.
    LibraryContents old = std::exchange(m_contents, m_coming.over(m_read, m_root));
    if (old.tags != m_contents.tags)
        emit tagsChanged();
    if (old.templates != m_contents.templates || old.activeCount != m_contents.activeCount || old.taskCount != m_contents.taskCount
        || old.folderCounts != m_contents.folderCounts || old.directFolderCounts != m_contents.directFolderCounts
        || old.tagCounts != m_contents.tagCounts)
        emit countsChanged();
    emit notesChanged();
    letGo(std::move(old));
}

// Folders without notes have no entry in the counts by which `putAwayFolders` finds the others, so
// they are looked up on the drive.
void NoteLibrary::reloadNotelessFolders()
{
    const QStringList attachments = AttachmentFolders::withTrashed(m_root);
    const auto find = [known = m_notelessFolders, mirrors = SystemFolders::mirrors(m_root).both(), excluding = QSet<QString>(attachments.begin(), attachments.end())] {
        QList<FileNode> folders;
        for (const QString &mirror : mirrors) {
            if (!FolderBounds::leadsOut(mirror))
                folders += FileNode::withoutNotes(mirror, excluding, known);
        }
        return folders;
    };
    m_readers->folders.async(find, this, [this, root = m_root](const QList<FileNode> &folders) {
        if (root == m_root && std::exchange(m_notelessFolders, folders) != folders)
            emit foldersChanged();
    });
}

void NoteLibrary::takeFolders(const QList<FileNode> &folders, int revision)
{
    // With a folder being made or renamed, a list may show it either way. If the shown tree
    // differs from the read one, a change is still laid over it, and the list may be from before
    // or after.
    if (revision != m_foldersRevision || !m_coming.folders.isEmpty() || !m_coming.names.isEmpty() || m_folders != m_readFolders)
        return; // they are read again
    m_readFolders = folders;
    showFolders();
}

void NoteLibrary::showFolders()
{
    // Only moves need to know the folders that are put away, so these are gathered only when some
    // are under way.
    const QList<FileNode> folders = m_coming.over(m_readFolders, m_root, m_coming.moves.isEmpty() ? QStringList() : putAwayFolders());
    if (std::exchange(m_folders, folders) != folders)
        emit foldersChanged();
}

/// A slow drive takes its time to list all.
void NoteLibrary::showFoldersOfNotes()
{
    QStringList folders = m_read.folderCounts.keys();
    folders.removeIf([](const QString &folder) { return folder.isEmpty() || SystemFolders::hide(folder + u'/'); });
    folders.sort(); // each one behind the one that it lies in
    // These become the read folders, not something laid over them, so that `takeFolders` sees no
    // difference and can replace them with the drive's list.
    for (const QString &folder : std::as_const(folders))
        FileNode::add(m_readFolders, m_root, m_root + u'/' + folder);
    showFolders();
}

// Whole paths from two sources: folders with notes come from the counts, those without from the
// last look at the drive.
QStringList NoteLibrary::putAwayFolders() const
{
    QStringList folders;
    for (const QString &folder : m_read.folderCounts.keys())
        folders.append(m_root + u'/' + folder);
    folders.removeIf([this](const QString &folder) { return !SystemFolders::isPutAway(folder, m_root); });
    for (const FileNode &folder : m_notelessFolders)
        folders.append(folder.path);
    return folders;
}
