#include "core/notes/NoteIndexer.h"

#include "base/AppIdentity.h"
#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/LargePages.h"
#include "base/MountedDisks.h"
#include "base/RightOfWay.h"
#include "base/SerialQueue.h"
#include "base/Spelling.h"
#include "core/notes/CloudConflicts.h"
#include "core/notes/FoundMoves.h"
#include "core/notes/MemoryBlocks.h"
#include "core/notes/MovedNotes.h"
#include "core/notes/MovesElsewhere.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NoteIDs.h"
#include "core/notes/NoteIndexStore.h"
#include "core/notes/NotePaths.h"
#include "core/notes/ScanProgress.h"
#include "core/notes/SearchableTextReader.h"

#include <QDir>
#include <QFileInfo>
#include <QMutexLocker>
#include <QtConcurrent>

#include <cerrno>
#include <deque>
#include <future>
#include <malloc.h>
#include <new>
#include <sys/stat.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr std::chrono::milliseconds saveDelay{2000};
/// The list comes first, and the note that somebody opens.
constexpr std::chrono::milliseconds textsDelay{1000};
/// From so many on, it pays that their texts share large pieces of memory.
constexpr size_t manyNotes = 500;
/// After it, the notes of last time are shown as they were: the drive takes its time.
constexpr std::chrono::milliseconds listingPatience{150};

/// A note file as the folders show it.
struct NoteOnDisk {
    QString path;
    std::optional<FileDates::Stamp> stamp;
};

struct Listing {
    std::deque<NoteOnDisk> notes; ///< grows without a copy, which would leave its memory behind
    NoteFolderWalk::Unlisted unlisted; ///< folders of which nobody knows now what is in them
};

Listing findNotes(const NoteIndexer::Scan &scan, const std::atomic<bool> &isEnding)
{
    Listing listing;
    for (const QString &folder : QStringList(scan.root) + scan.alsoScanning) {
        if (folder != scan.root && !FileNames::isTaken(folder)) {
            if (errno != ENOENT)
                listing.unlisted.append({errno, folder});
            continue;
        }
        listing.unlisted += NoteFolderWalk::forEachNote(folder, scan.excluding, [&listing](const QString &file) { listing.notes.push_back({file, {}}); }, &isEnding);
    }
    const auto path = [&listing](qsizetype note) -> const QString & { return listing.notes[size_t(note)].path; };
    NoteFolderWalk::lookAtEach(qsizetype(listing.notes.size()), path, [&](qsizetype note) {
        if (!isEnding)
            listing.notes[size_t(note)].stamp = FileDates::stamp(path(note));
    });
    return listing;
}

/// Whether there is no such file any more. A drive that fails or is away doesn't say so.
bool isGone(const QString &file, const QString &root)
{
    struct stat status;
    if (::stat(QFile::encodeName(file).constData(), &status) == 0)
        return !S_ISREG(status.st_mode);
    return (errno == ENOENT || errno == ENOTDIR) && !MountedDisks::isAway(file) && QFileInfo(root).isDir();
}

/// Whether a drive that fails now may give the note later. What is no text, or somebody else's, stays so.
bool mayPass(int error) { return error != 0 && error != EACCES && error != EPERM; }

/// The stamp was taken before: if the file changes meanwhile, it gets another one. Without a note, errno tells why.
/// `created`: when it was made, as far as that is known; another computer's file may not say it.
std::optional<NoteSummary> readNote(const NoteOnDisk &file, const QString &root, std::optional<FileTime> created, MemoryBlocks *blocks = nullptr)
{
    const QString &path = file.path;
    const qint64 id = NoteIDs::id(path);
    const auto stamp = file.stamp ? file.stamp : FileDates::stamp(path);
    const auto dates = stamp ? FileDates::of(path, created) : std::nullopt;
    if (!dates)
        return {};
    // One that is too large can't be opened, but the list shows that it is there.
    const auto named = [&](const FileDates::Stamp &stamp) { return NoteSummary::make(path, {}, dates->modified, dates->created, root, stamp); };
    try {
        const auto read = NoteFile::read(path, NoteFile::End::AsTold);
        if (read && NoteIDs::id(path) != id) {
            errno = ESTALE; // the program has given the note another name meanwhile, and the text is no other note's
            return {};
        }
        if (read)
            return NoteSummary::make(path, read->text, read->modified, dates->created, root, *stamp, blocks);
        return errno == EFBIG ? std::optional(named(*stamp)) : std::nullopt;
    } catch (const std::bad_alloc &) {
        return named({}); // without a stamp, so that the next look reads it again
    }
}

/// The notes that have come and gone since they were known.
std::pair<QList<NoteSummary>, QList<FoundMoves::Come>> changes(const QHash<QString, NoteSummary> &known, const Listing &listing)
{
    QList<FoundMoves::Come> come;
    for (const NoteOnDisk &file : listing.notes) {
        if (file.stamp && !known.contains(file.path))
            come.append({file.path, *file.stamp});
    }
    if (known.isEmpty())
        return {};
    QSet<QString> listed;
    for (const NoteOnDisk &file : listing.notes)
        listed.insert(file.path);
    QList<NoteSummary> gone;
    for (const NoteSummary &note : known) {
        const auto hides = [&note](const auto &unlisted) { return NotePaths::isWithin(note->path, unlisted.file); };
        if (!listed.contains(note->path) && std::ranges::none_of(listing.unlisted, hides))
            gone.append(note);
    }
    return {gone, come};
}

/// Another process will be done some time, and what no single row can be written to is replaced as a whole.
bool isWorthAnotherTry(const NoteIndexStore::Change &change, NoteIndexStore::Outcome outcome)
{
    using Outcome = NoteIndexStore::Outcome;
    return outcome == Outcome::Busy || (!change.replacesAll && (outcome == Outcome::Foreign || outcome == Outcome::Damaged));
}

QString ownStore() { return AppIdentity::cachesFolder() + "/notes-index-v2.sqlite"_L1; }

bool isTemporary(const QString &root)
{
    const QString folder = QFileInfo(QDir::tempPath()).canonicalFilePath();
    const QString resolved = QFileInfo(root).canonicalFilePath();
    return NotePaths::isWithin(resolved, folder);
}

} // namespace

/// The state behind the indexer. Only `queue` touches it; `saveQueue` writes, so that nobody waits for the disk.
struct NoteIndexer::Index {
    const QString storeFile;
    const bool keepsTemporaryRoots;

    QHash<QString, NoteSummary> notes; ///< by path
    MovesElsewhere elsewhere;          ///< what other programs move of them
    NoteIndexStore::Dates dates;       ///< when notes were made that aren't among these: known from earlier, or by another path
    QString notesRoot;                 ///< below which they lie
    QString consideredRoot;            ///< whose stored notes were looked for
    std::optional<QString> storedRoot; ///< whose notes the store has
    std::shared_ptr<NoteIndexStore> store;
    QSet<QString> changed; ///< since the last save
    QSet<QString> removed;
    int moves = 0;         ///< that the program has told of
    bool hasMoved = false; ///< since somebody was given the notes
    bool hasFoundDate = false; ///< that nothing but the next save keeps: the file of a note that another program moved may not say it
    int saveGeneration = 0;
    QString judgedRoot; ///< of which is known whether it is temporary, so that no slow drive is asked again
    bool isRootTemporary = false;
    std::optional<Save> lastSave;

    std::atomic<bool> isEnding = false;
    QThreadPool readers; ///< Qt paints with those of its own pool, and whoever reads another folder needn't wait for these

    // Last, so that they end first: their work uses all the above, and saving uses `queue`.
    SerialQueue queue{u"NoteIndex"_s};
    SerialQueue saveQueue{u"NoteIndex.save"_s};

    explicit Index(const QString &store)
        : storeFile(store.isEmpty() ? ownStore() : store)
        , keepsTemporaryRoots(!store.isEmpty())
    {
    }
    ~Index()
    {
        isEnding = true;
        queue.wait(); // nothing there hands work to `saveQueue` from now on
    }

    bool keeps(const QString &root)
    {
        if (!keepsTemporaryRoots && std::exchange(judgedRoot, root) != root)
            isRootTemporary = isTemporary(root);
        return keepsTemporaryRoots || !isRootTemporary;
    }
    bool openStore()
    {
        if (!store)
            store = NoteIndexStore::open(storeFile);
        return store != nullptr;
    }

    void enter(const QString &root);
    void load(const QString &root);
    /// Loads what is stored, then reads what the folders have otherwise.
    Result loadAndScan(const Scan &scan, const std::shared_ptr<ScanProgress> &progress);
    /// `areKnownShown`: `progress` has the notes of last time already.
    Result read(const Scan &scan, const Listing &listing, const std::shared_ptr<ScanProgress> &progress, bool areKnownShown = false);
    /// Calls `onNote` in many threads. Answers whether the drive refused nothing that it may give later.
    bool readEach(const std::vector<const NoteOnDisk *> &files, const QString &root, const std::function<void(const NoteSummary &)> &onNote);
    void replaceAll(QHash<QString, NoteSummary> all);
    struct Reread {
        bool isAnyChanged = false;
        QSet<QString> refused = {};
        QList<FileMover::Moved> moved = {};
    };
    Reread reread(const QSet<QString> &paths, const QString &root, NoteIndexer::Reread reread);
    void put(const NoteSummary &note);
    /// When the note was made, as far as anybody knows.
    std::optional<FileTime> created(const QString &path) const;
    /// A note that another program has put somewhere is as old as it was. Answers the moves.
    QList<FileMover::Moved> recognise(const MovesElsewhere::Found &found);
    void move(const MovedPaths &paths, const QString &root);

    void scheduleSave(const QString &root);
    std::optional<NoteIndexStore::Change> takeChange(const QString &root);
    void finish(const NoteIndexStore::Change &change, NoteIndexStore::Outcome outcome);
    void readTexts(const QString &root, const std::shared_ptr<SearchableTextReader> &texts);
    /// The same as `NoteIndexer::saveAndWait`, on `queue`.
    void save(const QString &root, std::optional<int> stoppingAfter);
};

/// A workspace may lie in the one before. Its notes would keep their places there, so none of them stays.
void NoteIndexer::Index::enter(const QString &root)
{
    if (std::exchange(notesRoot, root) == root)
        return;
    notes.clear();
    dates.clear();
    elsewhere = {};
    consideredRoot.clear();
    changed.clear();
    removed.clear();
    ++saveGeneration; // a save that waits would put these notes under the old root
}

void NoteIndexer::Index::load(const QString &root)
{
    enter(root);
    if (consideredRoot == root)
        return;
    consideredRoot = root;
    // What is in memory is newer than any file.
    if (!notes.isEmpty() || !keeps(root) || !openStore())
        return;
    const auto stored = store->notes(root);
    if (!stored) {
        dates = store->dates(root);
        return;
    }
    notes.reserve(stored->notes.size());
    for (const NoteSummary &note : stored->notes)
        notes.insert(note->path, note);
    storedRoot = root;
    readTexts(root, stored->texts);
}

/// Nobody waits for them, unless a search comes first.
void NoteIndexer::Index::readTexts(const QString &root, const std::shared_ptr<SearchableTextReader> &texts)
{
    saveQueue.after(textsDelay, [this, root, texts] {
        ::malloc_trim(0); // what only the start needed, some megabytes, makes room for them
        if (!texts->isDamaged())
            return;
        queue.sync([&] {
            storedRoot.reset();
            scheduleSave(root);
        });
    });
}

NoteIndexer::Result NoteIndexer::Index::loadAndScan(const Scan &scan, const std::shared_ptr<ScanProgress> &progress)
{
    // The list is there sooner when the folders are looked through meanwhile.
    auto listing = std::async(std::launch::async, findNotes, scan, std::cref(isEnding));
    load(scan.root);
    const bool isSlow = progress && listing.wait_for(listingPatience) != std::future_status::ready;
    if (isSlow)
        progress->add(notes.values());
    // Whoever waits for a drive needs no processor.
    readers.setMaxThreadCount(isSlow ? NoteFolderWalk::manyLooks().maxThreadCount() : QThread::idealThreadCount());
    return read(scan, listing.get(), progress, isSlow);
}

NoteIndexer::Result NoteIndexer::Index::read(const Scan &scan, const Listing &listing,
                                             const std::shared_ptr<ScanProgress> &progress, bool areKnownShown)
{
    enter(scan.root);
    Result result{.changed = std::exchange(hasMoved, false), .moves = moves};
    const auto isKnown = [this](const NoteOnDisk &file) {
        const auto known = notes.constFind(file.path);
        return known != notes.cend() && file.stamp == (*known)->stamp;
    };
    // At most starts nothing has changed, and no second table of all notes is needed.
    if (listing.unlisted.isEmpty() && listing.notes.size() == size_t(notes.size()) && std::ranges::all_of(listing.notes, isKnown)) {
        result.notes = notes.values();
        return result;
    }
    const auto [gone, come] = changes(notes, listing);
    if (!gone.isEmpty() || !come.isEmpty())
        result.moved = recognise(elsewhere.among(gone, come, notes)); // before they are read, as if they were new
    QHash<QString, NoteSummary> found;
    found.reserve(qsizetype(listing.notes.size()));
    std::vector<const NoteOnDisk *> unread;
    for (const NoteOnDisk &file : listing.notes) {
        if (isKnown(file))
            found.insert(file.path, notes.value(file.path));
        else
            unread.push_back(&file);
    }
    // Without any, all notes are there in a moment.
    if (progress && !unread.empty() && !areKnownShown)
        progress->add(found.values());
    QMutex adding;
    result.isComplete = readEach(unread, scan.root, [&](const NoteSummary &note) {
        if (progress && !(areKnownShown && std::as_const(notes).contains(note->path)))
            progress->add({note});
        const QMutexLocker locked(&adding);
        found.insert(note->path, note);
    });
    for (const NoteOnDisk *file : unread) {
        if (found.contains(file->path)) {
            if (storedRoot == scan.root) // otherwise all of them will be written
                changed.insert(file->path);
        } else if (const auto known = notes.constFind(file->path); known != notes.cend()) {
            found.insert(file->path, *known);
        } else {
            result.unreadable.insert(file->path, 0);
        }
    }
    for (const auto &[error, folder] : listing.unlisted) {
        const qsizetype before = found.size();
        for (auto note = notes.cbegin(); note != notes.cend(); ++note) {
            if (NotePaths::isWithin(note.key(), folder))
                found.insert(note.key(), *note);
        }
        // One that is closed to the user and never had notes is none of his: a stick has "lost+found".
        if (found.size() > before || folder == scan.root || mayPass(error)) {
            result.unreadable.insert(folder, error);
            result.isComplete = false;
        }
    }
    result.changed |= found.size() != notes.size() || !unread.empty();
    if (!result.changed) {
        result.notes = notes.values();
        return result;
    }
    replaceAll(std::move(found));
    recognise(elsewhere.returned(come, notes));
    QSet<QString> news;
    for (const NoteSummary &note : gone)
        news.insert(note->path);
    for (const NoteOnDisk *file : unread)
        news.insert(file->path);
    result.moved = recognise(elsewhere.changed(news, notes)) + result.moved;
    result.notes = notes.values();
    return result;
}

bool NoteIndexer::Index::readEach(const std::vector<const NoteOnDisk *> &files, const QString &root, const std::function<void(const NoteSummary &)> &onNote)
{
    MemoryBlocks many;
    MemoryBlocks *const blocks = files.size() >= manyNotes ? &many : nullptr;
    std::atomic<bool> isComplete = true;
    QtConcurrent::blockingMap(&readers, files, [&](const NoteOnDisk *file) {
        if (isEnding)
            return;
        LargePages::useInThread();
        giveWay();
        if (const auto note = readNote(*file, root, created(file->path), blocks))
            onNote(*note);
        else if (mayPass(errno) && !isGone(file->path, root))
            isComplete = false;
    });
    return isComplete;
}

void NoteIndexer::Index::replaceAll(QHash<QString, NoteSummary> all)
{
    for (auto note = notes.cbegin(); note != notes.cend(); ++note) {
        if (!all.contains(note.key())) {
            changed.remove(note.key());
            removed.insert(note.key());
        }
    }
    removed.removeIf([&all](const QString &path) { return all.contains(path); });
    notes = std::move(all);
    dates.removeIf([this](const std::pair<const QString &, FileTime &> &date) { return notes.contains(date.first); });
}

std::optional<FileTime> NoteIndexer::Index::created(const QString &path) const
{
    if (const auto date = dates.constFind(path); date != dates.cend())
        return *date;
    if (const auto known = notes.constFind(path); known != notes.cend())
        return (*known)->created;
    if (const auto date = elsewhere.created(path)) // for a moment only
        return date;
    const auto note = CloudConflicts::noteBeside(path); // its second version is as old
    return note ? created(*note) : std::nullopt;
}

QList<FileMover::Moved> NoteIndexer::Index::recognise(const MovesElsewhere::Found &found)
{
    for (const auto &[path, created] : found.dates) {
        if (const auto known = notes.constFind(path); known != notes.cend())
            put(MovedNotes::recognised(*known, created));
        else
            dates.insert(path, created);
        hasFoundDate = true;
    }
    return found.moves;
}

void NoteIndexer::Index::put(const NoteSummary &note)
{
    dates.remove(note->path);
    notes.insert(note->path, note);
    changed.insert(note->path);
    removed.remove(note->path);
}

void NoteIndexer::Index::move(const MovedPaths &paths, const QString &root)
{
    ++moves;
    QList<NoteSummary> moved;
    notes.removeIf([&](const std::pair<const QString &, NoteSummary &> &note) {
        if (!paths.contains(note.first))
            return false;
        moved.append(note.second);
        changed.remove(note.first);
        removed.insert(note.first);
        return true;
    });
    elsewhere.leave(moved, paths); // the drive may have told of some first
    for (const NoteSummary &note : std::as_const(moved)) {
        const QString place = paths.now(note->path);
        const auto read = notes.constFind(place); // there, as a new one
        if (!place.isEmpty())
            put(MovedNotes::at(place, read == notes.cend() ? note : MovedNotes::recognised(*read, note->created), root));
    }
    if (moved.isEmpty())
        return;
    hasMoved = true;
    scheduleSave(root);
}

NoteIndexer::Index::Reread NoteIndexer::Index::reread(const QSet<QString> &paths, const QString &root, NoteIndexer::Reread reread)
{
    Reread result{.isAnyChanged = std::exchange(hasMoved, false)};
    QHash<QString, int> spellings; ///< of each name
    for (const QString &path : paths)
        ++spellings[FileNames::key(path)];
    const auto isRespelt = [&spellings](const QString &path) { return spellings.value(FileNames::key(path)) > 1 && Spelling::isOther(path); };
    QHash<QString, std::optional<FileDates::Stamp>> stamps;
    QList<NoteSummary> gone;
    QList<FoundMoves::Come> come;
    for (const QString &path : paths) {
        const auto known = notes.constFind(path);
        const auto stamp = FileDates::stamp(path);
        stamps.insert(path, stamp);
        if (stamp && known == notes.cend())
            come.append({path, *stamp});
        else if (known != notes.cend() && (stamp ? isRespelt(path) : isGone(path, root)))
            gone.append(*known);
    }
    if (!gone.isEmpty() || !come.isEmpty())
        result.moved = recognise(elsewhere.among(gone, come, notes));
    for (const QString &path : paths) {
        const auto known = notes.constFind(path);
        const auto stamp = stamps.value(path);
        const bool isOldName = isRespelt(path);
        const bool isKnown = known != notes.cend();
        if (reread == NoteIndexer::Reread::Changed && isKnown && !isOldName && (*known)->stamp == stamp)
            continue;
        if (const auto note = isOldName ? std::nullopt : readNote({path, stamp}, root, created(path))) {
            put(*note);
            result.isAnyChanged = true;
            continue;
        }
        const int error = errno;
        if (!isOldName && !isGone(path, root)) {
            if (mayPass(error))
                result.refused.insert(path);
        } else if (isKnown) {
            notes.erase(known);
            changed.remove(path);
            removed.insert(path);
            result.isAnyChanged = true;
        }
    }
    recognise(elsewhere.returned(come, notes));
    if (result.isAnyChanged)
        result.moved = recognise(elsewhere.changed(paths, notes)) + result.moved;
    return result;
}

/// One save for a burst of changes, some time after the last of them.
void NoteIndexer::Index::scheduleSave(const QString &root)
{
    if (isEnding)
        return;
    if (!keeps(root)) {
        changed.clear();
        removed.clear();
        return;
    }
    const int generation = ++saveGeneration;
    saveQueue.after(hasFoundDate ? 0ms : saveDelay, [this, root, generation] {
        std::shared_ptr<NoteIndexStore> target;
        const auto change = queue.sync([&] {
            auto taken = generation == saveGeneration ? takeChange(root) : std::nullopt;
            target = store;
            return taken;
        });
        if (!change)
            return;
        const NoteIndexStore::Outcome outcome = target->apply(*change);
        queue.sync([&] {
            finish(*change, outcome);
            if (isWorthAnotherTry(*change, outcome))
                scheduleSave(root);
        });
    });
}

std::optional<NoteIndexStore::Change> NoteIndexer::Index::takeChange(const QString &root)
{
    if (!keeps(root) || !openStore()) {
        changed.clear();
        removed.clear();
        storedRoot.reset();
        return {};
    }
    NoteIndexStore::Change change{.root = root, .replacesAll = storedRoot != root};
    if (change.replacesAll) {
        change.notes = notes.values();
    } else {
        if (changed.isEmpty() && removed.isEmpty())
            return {};
        for (const QString &path : std::as_const(changed)) {
            if (const auto note = notes.constFind(path); note != notes.cend())
                change.notes.append(*note);
        }
        for (const QString &path : std::as_const(removed)) {
            if (!notes.contains(path))
                change.removed.append(path);
        }
    }
    changed.clear();
    removed.clear();
    hasFoundDate = false;
    storedRoot = root;
    return change;
}

void NoteIndexer::Index::finish(const NoteIndexStore::Change &change, NoteIndexStore::Outcome outcome)
{
    if (outcome == NoteIndexStore::Outcome::Written) {
        lastSave = Save{int(change.notes.size()), int(change.removed.size()), change.replacesAll};
        return;
    }
    using Outcome = NoteIndexStore::Outcome;
    if (change.replacesAll || outcome == Outcome::Foreign || outcome == Outcome::Damaged) {
        storedRoot.reset();
        return;
    }
    for (const NoteSummary &note : change.notes)
        changed.insert(note->path);
    for (const QString &path : change.removed)
        removed.insert(path);
}

void NoteIndexer::Index::save(const QString &root, std::optional<int> stoppingAfter)
{
    auto change = takeChange(root);
    if (!change) {
        lastSave.reset();
        return;
    }
    change->stoppingAfter = stoppingAfter;
    finish(*change, store->apply(*change));
    if (stoppingAfter)
        store.reset();
}

NoteIndexer::NoteIndexer(const QString &store)
    : m_index(std::make_unique<Index>(store))
{
}

NoteIndexer::~NoteIndexer() = default;

void NoteIndexer::leave() { m_index->isEnding = true; }

void NoteIndexer::scan(const Scan &scan, QPointer<QObject> context, const Callbacks &callbacks)
{
    Index *index = m_index.get();
    index->queue.async([index, scan, context = std::move(context), callbacks] {
        if (index->isEnding)
            return;
        QFuture<void> folders;
        if (callbacks.onFolders) {
            folders = QtConcurrent::run(&NoteFolderWalk::manyLooks(), [scan, context, callbacks] {
                SerialQueue::onMainThread(context, [callbacks, folders = FileNode::folders(scan.root, scan.treeExcluding, scan.knownFolders)] {
                    callbacks.onFolders(folders);
                });
            });
        }
        const auto progress = callbacks.onAvailableNotes ? std::make_shared<ScanProgress>(context, callbacks.onAvailableNotes) : nullptr;
        const Result result = index->loadAndScan(scan, progress);
        if (index->isEnding)
            return; // it is of half a folder
        if (result.changed || index->storedRoot != scan.root)
            index->scheduleSave(scan.root);
        folders.waitForFinished(); // those of the next scan come later
        SerialQueue::onMainThread(context, [callbacks, result] { callbacks.onDone(result); });
    });
}

void NoteIndexer::adopt(const NoteSummary &note, const QString &root)
{
    m_index->queue.async([index = m_index.get(), note, root] {
        // One whose file was gone is new: whoever lists the notes only hears of it when it is read.
        if (!index->notes.contains(note->path))
            return;
        // Should somebody else have written since, the file's date is another one, and the next look at it reads it again.
        const auto stamp = FileDates::stamp(note->path);
        if (!stamp && isGone(note->path, root))
            return;
        index->put(stamp && stamp->modified == note->modified ? note.stamped(*stamp) : note);
        index->scheduleSave(root);
    });
}

void NoteIndexer::move(const MovedPaths &paths, const QString &root)
{
    m_index->queue.async([index = m_index.get(), paths, root] { index->move(paths, root); });
}

void NoteIndexer::update(const QSet<QString> &paths, const QString &root, Reread reread, QPointer<QObject> context,
                         std::function<void(const Update &)> onDone)
{
    Index *index = m_index.get();
    index->queue.async([index, paths, root, reread, context = std::move(context), onDone = std::move(onDone)] {
        if (index->isEnding)
            return;
        const auto [isAnyChanged, refused, moved] = index->reread(paths, root, reread);
        Update update{.moves = index->moves, .refused = refused, .moved = moved};
        if (isAnyChanged) {
            index->scheduleSave(root);
            update.notes = index->notes.values();
        }
        SerialQueue::onMainThread(context, [onDone, update] { onDone(update); });
    });
}

QList<NoteSummary> NoteIndexer::scanAndWait(const QString &root, const QSet<QString> &excluding)
{
    return m_index->queue.sync([&] {
        const Scan scan{.root = root, .excluding = excluding};
        const Result result = m_index->read(scan, findNotes(scan, m_index->isEnding), nullptr);
        m_index->save(root, {});
        return result.notes;
    });
}

QList<NoteSummary> NoteIndexer::scanFromStoreAndWait(const QString &root, const QSet<QString> &excluding)
{
    return m_index->queue.sync([&] {
        return m_index->loadAndScan({.root = root, .excluding = excluding}, nullptr).notes;
    });
}

QList<NoteSummary> NoteIndexer::loadAndWait(const QString &root)
{
    return m_index->queue.sync([&] {
        m_index->load(root);
        return m_index->notes.values();
    });
}

void NoteIndexer::updateAndWait(const QSet<QString> &paths, const QString &root, Reread reread)
{
    m_index->queue.sync([&] { m_index->reread(paths, root, reread); });
}

qint64 NoteIndexer::saveAndWait(const QString &root, std::optional<int> stoppingAfter)
{
    return m_index->queue.sync([&] {
        const QString journal = m_index->storeFile + "-wal"_L1;
        if (m_index->store)
            m_index->store->checkpoint();
        const qint64 before = QFileInfo(journal).size();
        m_index->save(root, stoppingAfter);
        return QFileInfo(journal).size() - before;
    });
}

std::optional<NoteIndexer::Save> NoteIndexer::lastSave() const
{
    return m_index->queue.sync([&] { return m_index->lastSave; });
}
