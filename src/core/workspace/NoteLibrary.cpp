#include "core/workspace/NoteLibrary.h"

#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/Spelling.h"
#include "base/Threads.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/MovedPaths.h"
#include "core/notes/NoteIDs.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"

#include <QFileInfo>
#include <QThreadPool>
#include <QTimer>

#include <algorithm>

/// What the library's queue works on. The main thread only gets copies of its contents.
class NoteLibrary::Shelf {
public:
    explicit Shelf(const QString &root) : m_root(root) {}

    LibraryContents contents;
    bool isComplete = false;       ///< the first scan has ended
    bool hasNews = false;          ///< the main thread doesn't have these contents yet
    std::atomic<int> requests = 0; ///< changes asked for; whoever works on the last of them publishes
    int moveRequest = 0; ///< the last one that tells of a move; the main thread's

    /// Notes that the first scan has found so far.
    void add(const QList<NoteSummary> &notes)
    {
        if (isComplete)
            return;
        QSet<QString> found;
        for (const NoteSummary &note : notes)
            found.insert(note->path);
        removeComing(found);
        set(contents.notes + notes);
    }
    void expect(const NoteSummary &note)
    {
        m_coming.insert(note->path);
        set(contents.notes + QList{note});
    }
    /// One that has just got another name may be known by the old one only, which is gone.
    void expectStill(const QSet<QString> &refused) { m_coming += refused; }
    /// Notes that the program was making: by now the index has them, or nobody does.
    void removeComing(const QSet<QString> &files)
    {
        const QSet<QString> gone = QSet(m_coming).intersect(files);
        if (gone.isEmpty())
            return;
        m_coming -= gone;
        contents.notes.removeIf([&gone](const NoteSummary &note) { return gone.contains(note->path); });
        m_isDerived = false;
        hasNews = true;
    }
    /// `begunAt`: when the notes were asked for. What was typed since holds, and what isn't saved.
    void replace(const QList<NoteSummary> &notes, int begunAt)
    {
        m_edits.removeIf([begunAt](const std::pair<const QString &, Edit &> &edit) {
            return edit.second.finishedAt && *edit.second.finishedAt < begunAt;
        });
        QList<NoteSummary> all = notes;
        if (!m_coming.isEmpty()) {
            for (const NoteSummary &note : notes)
                m_coming.remove(note->path);
            std::ranges::copy_if(contents.notes, std::back_inserter(all), [this](const NoteSummary &note) { return m_coming.contains(note->path); });
        }
        set(all);
    }
    void edit(const QString &file, const QString &text, FileTime now)
    {
        settle();
        const auto position = contents.positions.constFind(file);
        const bool isKnown = position != contents.positions.cend(); // a new note may not be read yet
        const auto created = isKnown ? contents.notes.at(*position)->created : FileDates::created(file);
        const NoteSummary note = NoteSummary::make(file, text, now, created, m_root);
        m_edits.insert(file, {note, text, {}});
        if (!isKnown)
            return;
        const NoteSummary old = std::exchange(contents.notes[*position], note);
        m_isDerived = !SystemFolders::contains(SystemFolders::templates, note->relativePath()) && note->tags == old->tags
            && note->linkKeys == old->linkKeys && note->attachment == old->attachment && note->openTaskCount == old->openTaskCount;
        hasNews = true;
    }
    /// What there is to know of a note that was written. A long text is read once, not for the list and the index each.
    NoteSummary written(const QString &file, const QString &text, FileTime modified) const
    {
        const auto edit = m_edits.constFind(file);
        if (edit == m_edits.cend() || edit->text != text)
            return NoteSummary::make(file, text, modified, FileDates::created(file), m_root);
        auto facts = std::make_shared<NoteFacts>(edit->note.facts());
        facts->modified = modified;
        return NoteSummary(facts);
    }
    /// The program may have changed the text itself. What somebody is typing holds.
    void take(const NoteSummary &note, const QString &text)
    {
        settle();
        if (const auto edit = m_edits.find(note->path); edit != m_edits.end()) {
            if (!edit->finishedAt)
                return;
            edit->note = note;
            edit->text = text;
        }
        const auto position = contents.positions.constFind(note->path);
        if (position == contents.positions.cend())
            return;
        contents.notes[*position] = note;
        m_isDerived = false;
        hasNews = true;
    }
    void finishEdit(const QString &file, int now)
    {
        if (const auto edit = m_edits.find(file); edit != m_edits.end())
            edit->finishedAt = now;
    }
    /// The next scan that begins after `now` knows of it by itself.
    void move(const QList<FileMover::Moved> &items, int now)
    {
        for (const FileMover::Moved &item : items)
            m_moves.append({item, now});
        QHash<QString, Edit> edits;
        for (const auto &[file, edit] : m_edits.asKeyValueRange()) {
            QString place = file;
            for (const auto &[from, to] : items)
                place = NotePaths::moved(place, from, to);
            edits.insert(place, place == file ? edit : Edit{moved(edit.note, place), edit.text, edit.finishedAt});
        }
        m_edits = edits;
        const MovedPaths paths(items);
        QSet<QString> coming;
        for (const QString &file : std::as_const(m_coming))
            coming.insert(paths.now(file));
        m_coming = coming;
        set(contents.notes);
    }
    /// All files were read, or these.
    void scanned(int begunAt, const QSet<QString> &files = {})
    {
        m_moves.removeIf([&](const Move &move) { return move.at < begunAt && (files.isEmpty() || files.contains(move.item.from)); });
    }
    void setUnreadable(const QSet<QString> &files)
    {
        hasNews |= files != contents.unreadable;
        contents.unreadable = files;
    }

    void settle()
    {
        if (m_isDerived)
            return;
        contents.derive();
        contents.unreadable.removeIf([this](const QString &file) {
            // A name that isn't UTF-8 leads nowhere, but the file is there. The workspace itself may be away for a while.
            const bool isThere = file == m_root || file.contains(QChar::ReplacementCharacter) || QFileInfo::exists(file);
            return contents.positions.contains(file) || !isThere;
        });
        m_isDerived = true;
    }

private:
    struct Edit {
        NoteSummary note;
        QString text; ///< the editor has the same
        std::optional<int> finishedAt; ///< what was read before doesn't know of it yet
    };
    struct Move {
        FileMover::Moved item;
        int at;
    };

    NoteSummary moved(const NoteSummary &note, const QString &to) const
    {
        auto facts = std::make_shared<NoteFacts>(note.facts());
        facts->place(to, m_root);
        return NoteSummary(facts);
    }
    /// Notes that are still listed where things have moved from, which were moved at once.
    void takeAlong(const QList<FileMover::Moved> &items)
    {
        const MovedPaths paths(items);
        if (std::ranges::none_of(contents.notes, [&paths](const NoteSummary &note) { return paths.contains(note->path); }))
            return;
        // What moved took its id along. Another note may have the old name by now: only then the drive is asked.
        const auto stays = [](const NoteSummary &note, const QString &place) {
            return place == note->path || (note->id != NoteIDs::id(place) && Spelling::isLeft(note->path, place));
        };
        QSet<QString> known;
        for (const NoteSummary &note : std::as_const(contents.notes))
            known.insert(note->path);
        QList<NoteSummary> notes;
        for (const NoteSummary &note : std::as_const(contents.notes)) {
            const QString place = paths.now(note->path);
            if (stays(note, place))
                notes.append(note);
            else if (!place.isEmpty() && !known.contains(place))
                notes.append(moved(note, place));
        }
        contents.notes = notes;
    }
    void set(const QList<NoteSummary> &notes)
    {
        contents.notes = notes;
        for (auto move = m_moves.cbegin(); move != m_moves.cend();) {
            QList<FileMover::Moved> items;
            for (const int at = move->at; move != m_moves.cend() && move->at == at; ++move)
                items.append(move->item);
            takeAlong(items);
        }
        if (!m_edits.isEmpty()) {
            for (NoteSummary &note : contents.notes) {
                if (const auto edit = m_edits.constFind(note->path); edit != m_edits.cend())
                    note = edit->note;
            }
        }
        m_isDerived = false;
        hasNews = true;
    }

    const QString m_root;
    QHash<QString, Edit> m_edits; ///< notes whose text the index doesn't have yet
    QList<Move> m_moves;          ///< that the index may not know of yet
    QSet<QString> m_coming;       ///< notes that it doesn't know of yet
    bool m_isDerived = true;
};

namespace {

NoteSummary withTitle(const NoteSummary &note, const QString &title)
{
    auto facts = std::make_shared<NoteFacts>(note.facts());
    facts->title = title;
    facts->derive();
    return NoteSummary(facts);
}

} // namespace

NoteLibrary::NoteLibrary(QObject *parent)
    : QObject(parent)
    , m_shelf(std::make_shared<Shelf>(QString()))
    , m_readers(std::make_shared<Readers>())
{
    connect(&m_nextLook, &QTimer::timeout, this, [this] {
        const QSet<QString> refused = std::exchange(m_refused, {});
        if (refused.contains(m_root))
            refresh();
        else
            reread(refused, NoteIndexer::Reread::Always);
    });
}

NoteLibrary::~NoteLibrary() = default;

const NoteSummary *NoteLibrary::note(const QString &path) const
{
    const auto position = m_contents.positions.constFind(path);
    return position == m_contents.positions.cend() ? nullptr : &m_contents.notes[*position];
}

int NoteLibrary::folderCount(const QString &folder, bool withSubfolders) const
{
    const QString path = folder == m_root ? QString() : NotePaths::relative(folder, m_root);
    return (withSubfolders ? m_contents.folderCounts : m_contents.directFolderCounts).value(path);
}

void NoteLibrary::open(const QString &root)
{
    m_root = root;
    letGo(std::exchange(m_shelf, std::make_shared<Shelf>(root)));
    m_readers->indexer.leave();
    Threads::background().start([left = std::exchange(m_readers, std::make_shared<Readers>())] {}); // waits until it has ended
    m_isScanning = m_isScanPending = false;
    m_nextLook.settled();
    m_refused.clear();
    m_retitled.clear();
    m_comingFolders.clear();
    m_folderNames.clear();
    ++m_foldersRevision;
    setFolders({});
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
        m_isScanPending = true;
        return;
    }
    m_isScanning = true;

    const QStringList attachments = AttachmentFolders::withTrashed(m_root);
    NoteIndexer::Scan scan{.root = m_root,
                           .excluding = QSet<QString>(attachments.begin(), attachments.end()),
                           .alsoScanning = {SystemFolders::path(m_root, SystemFolders::trash)}};
    scan.treeExcluding = scan.excluding;
    scan.treeExcluding += {SystemFolders::path(m_root, SystemFolders::archive), SystemFolders::path(m_root, SystemFolders::templates)};

    scan.knownFolders = m_folders;

    NoteIndexer::Callbacks callbacks;
    callbacks.onFolders = [this, revision = m_foldersRevision](const QList<FileNode> &folders) { takeFolders(folders, revision); };
    if (m_isLoading) {
        callbacks.onAvailableNotes = [this, shelf = m_shelf](const QList<NoteSummary> &notes) {
            if (shelf == m_shelf)
                change([notes](Shelf &shelf) { shelf.add(notes); });
        };
    }
    callbacks.onDone = [this, shelf = m_shelf, begunAt = ++m_clock](const NoteIndexer::Result &result) {
        if (shelf == m_shelf)
            finishScan(result, begunAt);
    };
    m_readers->indexer.scan(scan, this, callbacks);
}

void NoteLibrary::finishScan(const NoteIndexer::Result &result, int begunAt)
{
    m_isScanning = false;
    // What lies in a folder that has moved meanwhile may have been found nowhere: the next look knows.
    if (!m_isLoading && begunAt < m_folderMovedAt && std::exchange(m_isScanPending, false))
        return refresh();
    change([result, begunAt](Shelf &shelf) {
        shelf.scanned(begunAt);
        if (result.changed || !shelf.isComplete || result.notes.isEmpty())
            shelf.replace(result.notes, begunAt);
        shelf.isComplete = true;
        shelf.setUnreadable(result.unreadable);
    });
    if (std::exchange(m_isScanPending, false))
        refresh();
    else
        lookAgain(result.isComplete ? QSet<QString>() : QSet<QString>{m_root});
}

void NoteLibrary::lookAgain(const QSet<QString> &refused)
{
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
        lookAgain(update.refused);
        change([files = files - update.refused, refused = update.refused, notes = update.notes, begunAt](Shelf &shelf) {
            if (!notes)
                return shelf.removeComing(files);
            shelf.expectStill(refused);
            shelf.scanned(begunAt, files);
            shelf.removeComing(files);
            shelf.replace(*notes, begunAt);
        });
    };
    // The answer has all notes: what was saved before must be among them, and goes this way, too.
    m_readers->queue.async([context = QPointer<QObject>(this), &indexer = m_readers->indexer, files, root = m_root, reread, take] {
        indexer.update(files, root, reread, context, take);
    });
}

void NoteLibrary::noteIsComing(const QString &file, const QString &text)
{
    if (NotePaths::isWithin(file, m_root))
        change([file, text, now = FileTime::now(), root = m_root](Shelf &shelf) { shelf.expect(NoteSummary::make(file, text, now, now, root)); });
}

void NoteLibrary::reloadFolders()
{
    if (m_root.isEmpty())
        return;
    const QStringList attachments = AttachmentFolders::all(m_root);
    QSet<QString> excluding(attachments.begin(), attachments.end());
    excluding += {SystemFolders::path(m_root, SystemFolders::archive), SystemFolders::path(m_root, SystemFolders::templates)};
    m_readers->folders.async([root = m_root, excluding, known = m_folders] { return FileNode::folders(root, excluding, known); }, this,
                  [this, revision = ++m_foldersRevision](const QList<FileNode> &folders) { takeFolders(folders, revision); });
}

QString NoteLibrary::folderIsComing(const QString &wanted)
{
    QList<FileNode> folders = m_folders;
    const QString listed = FileNode::add(folders, m_root, wanted);
    if (!listed.isEmpty())
        m_comingFolders.append(listed);
    setFolders(folders);
    return listed;
}

void NoteLibrary::folderHasCome(const QString &listed, bool isMade)
{
    if (!m_comingFolders.removeOne(listed))
        return;
    if (!isMade) {
        QList<FileNode> folders = m_folders;
        FileNode::move(folders, m_root, listed, {});
        setFolders(folders);
    }
    reloadFolders();
}

void NoteLibrary::folderRenamed(const QString &folder, const QString &name)
{
    if (name.isEmpty())
        m_folderNames.remove(folder);
    else
        m_folderNames.insert(folder, name);
    QList<FileNode> folders = m_folders;
    FileNode::rename(folders, m_root, folder, FileNames::fileName(folder));
    setFolders(folders);
}

void NoteLibrary::moveFolders(const QList<FileMover::Moved> &items)
{
    QList<FileNode> folders = m_folders;
    for (const auto &[from, to] : items)
        FileNode::move(folders, m_root, from, to);
    const MovedPaths paths(items);
    QHash<QString, QString> names;
    for (const auto &[folder, name] : std::as_const(m_folderNames).asKeyValueRange()) {
        if (const QString place = paths.now(folder); !place.isEmpty())
            names.insert(place, name);
    }
    m_folderNames = names;
    setFolders(folders);
}

void NoteLibrary::moved(const QList<FileMover::Moved> &items)
{
    NoteIDs::carry(items);
    const auto &[from, to] = items.first();
    const bool isKnown = note(from); // and no folder
    change([items, now = ++m_clock](Shelf &shelf) { shelf.move(items, now); });
    m_shelf->moveRequest = m_shelf->requests;
    for (const FileMover::Moved &item : items) {
        if (m_retitled.contains(item.from))
            m_retitled.insert(item.to, m_retitled.take(item.from));
    }
    // Not yet: links are looked up among the notes as they were named before.
    SerialQueue::onMainThread(this, [this, items, shelf = m_shelf] {
        if (shelf == m_shelf)
            showMoved(items);
    });
    if (items.size() == 1 && NotePaths::isNote(to) && isKnown && !AttachmentFolders::contain(AttachmentFolders::withTrashed(m_root), to)) {
        reread({from, to});
        return;
    }
    moveFolders(items);
    m_folderMovedAt = m_clock;
    reloadFolders();
    refresh();
}

/// The shelf asks the drive, which may be silent. Meanwhile nobody shall rename or throw away a note by its old name.
void NoteLibrary::showMoved(const QList<FileMover::Moved> &items)
{
    LibraryContents contents = m_contents;
    QStringList notes;
    for (const FileMover::Moved &item : items) {
        if (contents.positions.contains(item.from))
            notes.append(item.from);
    }
    if (notes.size() < items.size())
        notes = contents.positions.keys(); // they may lie in a folder that has moved
    const MovedPaths paths(items);
    for (const QString &from : std::as_const(notes)) {
        const QString to = paths.now(from);
        const auto position = contents.positions.constFind(from);
        if (to.isEmpty() || contents.positions.contains(to))
            continue;
        auto facts = std::make_shared<NoteFacts>(contents.notes.at(*position).facts());
        facts->place(to, m_root);
        contents.notes[*position] = NoteSummary(facts);
        contents.positions.insert(to, contents.positions.take(from));
    }
    if (contents.positions == m_contents.positions)
        return;
    contents.countByFolder();
    take(std::move(contents), false);
}

void NoteLibrary::retitled(const QString &file, const QString &title)
{
    const Retitled former = title.isEmpty() ? m_retitled.take(file) : Retitled();
    if (!note(file) || (title.isEmpty() && former.before.isEmpty()))
        return;
    LibraryContents contents = m_contents;
    NoteSummary &note = contents.notes[contents.positions.value(file)];
    if (!title.isEmpty()) {
        Retitled &given = m_retitled[file];
        given.before.removeAll(title);
        given.before.append(note->title);
        given.title = title;
        note = withTitle(note, title);
    } else {
        note = withTitle(note, former.before.last());
    }
    take(std::move(contents), false);
}

void NoteLibrary::showTitles(LibraryContents &contents)
{
    m_retitled.removeIf([&contents](const std::pair<const QString &, Retitled &> &retitled) {
        const auto position = contents.positions.constFind(retitled.first);
        if (position == contents.positions.cend())
            return true;
        NoteSummary &note = contents.notes[*position];
        if (!retitled.second.before.contains(note->title))
            return true; // its text has it now, or somebody has typed another one
        note = withTitle(note, retitled.second.title);
        return false;
    });
}

void NoteLibrary::edited(const QString &file, const QString &text)
{
    // To read a large text takes longer than it takes to type on.
    if (m_typing.file == file && m_typing.request == m_shelf->requests)
        m_typing.work.cancel();
    m_typing.work = change([file, text, now = FileTime::from(QDateTime::currentDateTime())](Shelf &shelf) { shelf.edit(file, text, now); });
    m_typing.file = file;
    m_typing.request = m_shelf->requests;
}

void NoteLibrary::saved(const QString &file, const QString &text, FileTime modified)
{
    if (m_root.isEmpty() || !file.startsWith(m_root + u'/'))
        return;
    change([&indexer = m_readers->indexer, file, text, modified, root = m_root](Shelf &shelf) {
        const NoteSummary note = shelf.written(file, text, modified);
        shelf.take(note, text);
        indexer.adopt(note, root);
    });
}

void NoteLibrary::finishedEditing(const QString &file)
{
    change([file, now = ++m_clock](Shelf &shelf) { shelf.finishEdit(file, now); });
}

SerialQueue::Work NoteLibrary::change(std::function<void(Shelf &)> change)
{
    const int request = ++m_shelf->requests;
    return m_readers->queue.async([change = std::move(change), shelf = m_shelf, request, library = QPointer<QObject>(this), this] {
        change(*shelf);
        if (shelf->requests != request || !shelf->hasNews)
            return; // the next one publishes both
        shelf->settle();
        shelf->hasNews = false;
        SerialQueue::onMainThread(library, [this, shelf, request, contents = shelf->contents, isComplete = shelf->isComplete]() mutable {
            if (shelf != m_shelf || request < shelf->moveRequest)
                return letGo(std::move(contents)); // the next ones know where things lie now
            showTitles(contents);
            take(std::move(contents), isComplete);
        });
    });
}

void NoteLibrary::take(LibraryContents contents, bool isComplete)
{
    std::swap(m_contents, contents);
    const LibraryContents &old = contents;
    if (old.tags != m_contents.tags)
        emit tagsChanged();
    if (old.templates != m_contents.templates || old.activeCount != m_contents.activeCount || old.taskCount != m_contents.taskCount
        || old.folderCounts != m_contents.folderCounts || old.directFolderCounts != m_contents.directFolderCounts
        || old.tagCounts != m_contents.tagCounts)
        emit countsChanged();
    emit notesChanged();
    if (m_isLoading && isComplete) {
        m_isLoading = false;
        emit loadingChanged();
    }
    letGo(std::move(contents));
}

void NoteLibrary::reloadNotelessFolders()
{
    const QStringList attachments = AttachmentFolders::withTrashed(m_root);
    const auto find = [root = m_root, mirrors = SystemFolders::mirrors(m_root).both(), excluding = QSet<QString>(attachments.begin(), attachments.end())] {
        QList<FileNode> folders;
        for (const QString &mirror : mirrors) {
            if (PathCheck::isInside(mirror, root))
                folders += FileNode::withoutNotes(mirror, excluding);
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
    if (revision == m_foldersRevision && m_comingFolders.isEmpty() && m_folderNames.isEmpty()) // else they are read again
        setFolders(folders);
}

void NoteLibrary::setFolders(QList<FileNode> folders)
{
    for (const auto &[folder, name] : std::as_const(m_folderNames).asKeyValueRange())
        FileNode::rename(folders, m_root, folder, name);
    if (folders == m_folders)
        return;
    m_folders = folders;
    emit foldersChanged();
}
