#include "core/workspace/FileJobs.h"

#include "base/AskDrive.h"
#include "base/FailingDrive.h"
#include "base/FileNames.h"
#include "base/InterfaceText.h"
#include "base/Presence.h"
#include "base/Spelling.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/FormerTexts.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/Workspace.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QPointer>
#include <QTimer>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using FileMover::Moved;
using FileNames::folderOf;

namespace {

/// As long, a note that goes stays in the editor: mostly, the next one takes its place by then.
constexpr auto patience = 200ms;

QString movedWith(const QList<Moved> &moves, const QString &path)
{
    for (const Moved &move : moves) {
        if (!move.to.isEmpty() && NotePaths::isWithin(path, move.from))
            return NotePaths::moved(path, move.from, move.to);
    }
    return path;
}

/// A new note may get the name that its title asks for just now, and the folder that notes go to a new one.
void follow(FileWish &wish, const QList<Moved> &moves)
{
    for (QString &item : wish.items)
        item = movedWith(moves, item);
    if (wish.kind == FileWish::Kind::Move)
        wish.target = movedWith(moves, wish.target);
}

/// What was written while it was copied to another disk stays where it was.
QStringList notesLeft(const QList<Moved> &moves)
{
    QStringList notes;
    for (const auto &[from, to] : moves) {
        if (folderOf(from) == folderOf(to) || !Spelling::isLeft(from, to))
            continue;
        if (NotePaths::isNote(from))
            notes.append(from);
        NoteFolderWalk::forEachNote(from, {}, [&notes](const QString &note) { notes.append(note); });
    }
    return notes;
}

} // namespace

/// What one job did to the files.
struct FileJobs::Step {
    QString name;
    bool leaves;
    QList<Moved> moved = {};  ///< exactly what went last time, either way
    QStringList pinned = {}; ///< notes that had a pin, where they lie now
    bool isUndone = false;
    std::shared_ptr<FormerTexts> formerTexts = std::make_shared<FormerTexts>();
};

struct FileJobs::Running {
    FileWish wish;
    QString failure; ///< how the message begins when it fails
    std::function<void()> whenClosed = {};
    std::shared_ptr<Step> step = {}; ///< none for what can't be undone
    bool flipsStep = false;
    enum class State { Waiting, Saving, Moving, Ended } state = State::Waiting;
    FileOutcome outcome = {}; ///< the queue's until it is done
    bool isFolder = false; ///< what moved last
    QStringList stayed = {}; ///< notes where things have moved from
    QStringList untitled = {}; ///< notes that were closed before their files got the names of their titles
    std::shared_ptr<MoveRecord> record = {};
    LinkRewriter::Turn turn = {};
    std::shared_ptr<void> loan = {}; ///< of open notes' files
    std::shared_ptr<void> shown = {}; ///< where the items go
    QDeadlineTimer patience = {}; ///< for a drive that fails while something is saved
    QPointer<DocumentSession> noteBefore = {}; ///< in the editor when it was asked for

    /// The items leave their place, as they did when what is taken back was done.
    bool leaves() const { return flipsStep ? step->leaves : wish.leaves(); }
    /// Nobody is taken away from the note that he has gone on to meanwhile.
    bool mayOpen(const OpenNotes &notes) const { return !notes.active() || notes.active() == noteBefore; }
};

FileJobs::FileJobs(Workspace &workspace, WorkspaceQuestions &questions)
    : m_workspace(workspace)
    , m_questions(questions)
{
}

FileJobs::~FileJobs() = default;

void FileJobs::open(const QString &root) { m_left = m_record.open(root); }

void FileJobs::resume()
{
    if (!m_heldBack.expired() || m_workspace.library().isLoading())
        return;
    for (const FileWish &wish : std::exchange(m_left, {}))
        start(wish);
}

std::shared_ptr<void> FileJobs::holdBack()
{
    auto held = m_heldBack.lock();
    if (held.use_count() == 0) {
        held = {nullptr, [self = QPointer(this)](void *) { SerialQueue::onMainThread(self.data(), [self] { self->resume(); }); }};
        m_heldBack = held;
    }
    return held;
}

void FileJobs::keepSafe()
{
    QList<FileWish> wishes;
    for (const auto &[folder, name] : m_workspace.naming().comingFolders().asKeyValueRange())
        wishes.append({.kind = FileWish::Kind::Rename, .items = {folder}, .target = name, .isFolder = true, .isNew = true});
    wishes += waiting();
    for (const QString &note : m_workspace.openNotes().awaitingNames({m_workspace.root()}))
        wishes.append({.kind = FileWish::Kind::FollowTitle, .items = {note}});
    m_record.set(wishes);
    m_record.flush();
}

void FileJobs::start(const FileWish &wish, Undo undo, std::function<void()> whenClosed)
{
    // What was asked for last time doesn't count any more.
    m_left.removeIf([&wish](const FileWish &left) {
        return std::ranges::any_of(left.items, [&wish](const QString &item) { return wish.items.contains(item); });
    });
    // Nobody shall begin a new note in a folder that a slow drive is still about to take away.
    const auto &place = m_workspace.list().place();
    const auto holdsPlace = [&place](const QString &item) { return NotePaths::isWithin(place->value, item); };
    if (wish.leaves() && place && place->kind == SidebarItem::Kind::Folder && std::ranges::any_of(wish.items, holdsPlace))
        m_workspace.list().setPlace(SidebarItem{});
    const QString &root = m_workspace.root();
    const auto job = std::make_shared<Running>(Running{wish, wish.failure(root), std::move(whenClosed)});
    if (const QString name = wish.undoName(root); undo == Undo::Possible && !name.isEmpty()) {
        job->step = m_latest = std::make_shared<Step>(Step{name, wish.leaves()});
        offerUndo(m_latest);
    } else {
        m_workspace.forgetFileCommands();
    }
    if (wish.kind == FileWish::Kind::Rename && wish.isFolder)
        m_workspace.library().folderRenamed(wish.items.first(), wish.target);
    else if (!wish.title.text.isEmpty())
        m_workspace.library().retitled(wish.items.first(), wish.title.text);
    enqueue(job);
}

void FileJobs::offerUndo(const QString &name, const QList<Moved> &arrived)
{
    // It is as good as brought back from there.
    m_latest = std::make_shared<Step>(Step{.name = name, .leaves = true, .moved = arrived, .isUndone = true});
    offerUndo(m_latest);
}

void FileJobs::enqueue(const std::shared_ptr<Running> &job)
{
    job->noteBefore = m_workspace.openNotes().active();
    m_jobs.append(job);
    m_record.set(waiting());
    show(job);
    m_workspace.openNotes().links().whenReady([this, job](const LinkRewriter::Turn &turn) {
        job->turn = turn;
        begin(job);
    });
}

void FileJobs::show(const std::shared_ptr<Running> &job)
{
    if (job->flipsStep)
        job->wish.moved = job->step->moved;
    const QList<Moved> places = job->wish.places(m_workspace.root());
    if (places.isEmpty())
        return;
    job->shown = m_workspace.library().going(places);
    const QPointer<DocumentSession> note = m_workspace.openNotes().active();
    const auto takesNote = [&note](const Moved &place) { return NotePaths::isWithin(note->file(), place.from); };
    if (note && job->leaves() && std::ranges::any_of(places, takesNote)) {
        QTimer::singleShot(patience, this, [this, note, running = std::weak_ptr(job)] {
            if (const auto job = running.lock(); note && job && job->shown)
                leaveEditor(job, *note);
        });
    }
    if (const QString &item = places.last().from; !job->leaves() && FileNode::contains(m_workspace.library().folders(), item))
        emit folderMoved(item);
}

/// People go on with the next note, unless the drive is silent: opening that would hold them up.
void FileJobs::leaveEditor(const std::shared_ptr<Running> &job, const DocumentSession &note)
{
    m_workspace.openNotes().hide(note);
    if (!job->whenClosed)
        return;
    askDrive([root = m_workspace.root()] { return isDriveAnswering(root); }, this, [this, running = std::weak_ptr(job)](bool answers) {
        const auto job = running.lock();
        if (answers && job && job->shown && job->whenClosed && !m_workspace.openNotes().active())
            std::exchange(job->whenClosed, {})();
    });
}

void FileJobs::begin(const std::shared_ptr<Running> &job)
{
    if (job->state == Running::State::Ended)
        return; // it is left to the next start
    job->state = Running::State::Saving;
    job->patience = QDeadlineTimer(longestSave);
    if (job->flipsStep) {
        Step &step = *job->step;
        step.isUndone = !step.isUndone;
        job->wish.moved = step.moved;
    }
    for (const Moved &move : std::as_const(job->wish.moved))
        job->wish.items.append(move.to);
    save(job);
}

void FileJobs::save(const std::shared_ptr<Running> &job)
{
    OpenNotes &notes = m_workspace.openNotes();
    if (job->leaves()) {
        notes.save(job->wish.items, [this, &notes, job] {
            if (job->state == Running::State::Saving && !waitsForDrive(job))
                notes.putAway(job->wish.items, [this, job] { filesAreSaved(job); });
        });
        return;
    }
    // All of them: where links will follow, it must be known whose file another program has changed.
    notes.saveAndLend(job->wish.items, [this, job](const std::shared_ptr<void> &loan) {
        if (job->state != Running::State::Saving || waitsForDrive(job))
            return;
        job->loan = loan;
        filesAreSaved(job);
    });
}

DocumentSession *FileJobs::unsavedNote(const Running &job) const
{
    const QList<DocumentSession *> open = m_workspace.openNotes().all();
    const auto isUnsaved = [&job](const DocumentSession *note) {
        const bool isDriveAtFault = note->saveFailed() && note->obstacle() && mayAnswerSoon(note->obstacle()->code);
        const bool isAwaited = note->isNew() ? isDriveAtFault || !note->saveFailed() : isDriveAtFault && job.leaves() && !job.patience.hasExpired();
        return isAwaited && job.wish.items.contains(note->file());
    };
    const auto note = std::ranges::find_if(open, isUnsaved);
    return note == open.end() ? nullptr : *note;
}

bool FileJobs::waitsForDrive(const std::shared_ptr<Running> &job)
{
    const QPointer<DocumentSession> note = unsavedNote(*job);
    if (!note)
        return false;
    QTimer::singleShot(1s, this, [this, job, note, wanted = note->file()] {
        if (job->state != Running::State::Saving)
            return; // somebody waited for it
        if (note)
            note->saveNow();
        for (QString &item : job->wish.items) {
            if (note && item == wanted)
                item = note->file(); // it may have got another name
        }
        save(job);
    });
    return true;
}

void FileJobs::filesAreSaved(const std::shared_ptr<Running> &job)
{
    if (job->state != Running::State::Saving)
        return; // somebody waited for it
    job->state = Running::State::Moving;
    std::optional<FileError> unsaved;
    if (job->leaves()) {
        job->untitled = m_workspace.openNotes().awaitingNames(job->wish.items);
        const auto loans = std::make_shared<OpenNotes::Loans>();
        job->loan = loans;
        job->wish.items.removeIf([&](const QString &item) {
            const auto unsafe = m_workspace.openNotes().close(item, loans.get());
            if (unsafe)
                unsaved = unsafe;
            return unsafe.has_value(); // its text is nowhere but in the editor: it stays, and so does its file
        });
    }
    const bool isTakenBack = !job->shown;
    if (job->whenClosed && !isTakenBack && job->mayOpen(m_workspace.openNotes()))
        job->whenClosed();
    if (job->flipsStep)
        job->wish.moved = job->step->moved;
    const auto work = [job, unsaved, root = m_workspace.root()] {
        const auto record = MoveRecord::begin(root);
        if (!job->wish.title.text.isEmpty())
            record->setTitle(job->wish.title);
        job->outcome = job->wish.carryOut(root, [&record](const QList<Moved> &moves) { record->add(moves); });
        FileMover::synchronise(job->outcome.moved);
        job->outcome.add({}, unsaved);
        job->record = record;
        job->isFolder = !job->outcome.moved.isEmpty() && QFileInfo(job->outcome.moved.last().to).isDir();
        if (!job->leaves())
            job->stayed = notesLeft(job->outcome.moved);
    };
    m_queue.async(work, this, [this, job] { end(job); });
}

void FileJobs::end(const std::shared_ptr<Running> &job)
{
    if (job->state != Running::State::Moving)
        return; // somebody waited for it
    job->state = Running::State::Ended;
    const QList<Moved> &moved = job->outcome.moved;
    tellEverybody(*job);
    job->loan.reset();
    job->record.reset(); // the links have it now
    if (job->step) {
        job->step->moved = moved;
        if (moved.isEmpty() && job->step == m_latest)
            m_workspace.forgetFileCommands(); // nothing to undo
    }
    m_jobs.removeOne(job);
    m_record.set(waiting());
    job->shown.reset();
    const auto takesBack = std::ranges::find_if(m_jobs, [&job](const auto &next) { return next->flipsStep && next->step == job->step; });
    if (takesBack != m_jobs.end())
        show(*takesBack);
    if (job->wish.kind != FileWish::Kind::Discard) {
        for (const QString &note : std::as_const(job->untitled))
            enqueue(std::make_shared<Running>(Running{.wish = {.kind = FileWish::Kind::FollowTitle, .items = {movedWith(moved, note)}}, .failure = job->failure}));
    }
    job->turn.reset(); // somebody may still hold the job
    if (moved.isEmpty() && !job->wish.title.text.isEmpty())
        m_workspace.library().notRetitled(job->wish.items.first(), job->wish.title.text);
    if (job->wish.kind == FileWish::Kind::Rename && job->wish.isFolder) {
        const QString folder = moved.isEmpty() ? job->wish.items.first() : moved.first().to;
        m_workspace.library().folderRenamed(folder, nameToCome(folder)); // somebody may have typed another one meanwhile
        if (moved.isEmpty())
            m_workspace.library().reloadFolders();
    }
    if (job->outcome.error && job->leaves())
        emit stayed();
    if (job->outcome.error)
        m_questions.tell(job->failure, *job->outcome.error);
}

void FileJobs::tellEverybody(const Running &job)
{
    const QList<Moved> &moved = job.outcome.moved;
    if (moved.isEmpty())
        return;
    if (job.step) {
        job.step->formerTexts->start(moved);
        job.record->setFormerTexts(job.step->formerTexts);
    }
    const Moved last = moved.last();
    if (!job.leaves()) {
        m_workspace.moved(moved, job.record, job.stayed);
        if (folderOf(last.from) != folderOf(last.to) && job.isFolder)
            emit folderMoved(last.to);
        return;
    }
    const bool isBack = job.step && job.step->isUndone;
    QStringList pinned = isBack ? job.step->pinned : m_workspace.pins().within(moved);
    for (QString &note : pinned)
        note = movedWith(moved, note);
    m_workspace.left(moved, job.record);
    if (job.step)
        job.step->pinned = pinned;
    if (!isBack)
        return;
    m_workspace.pins().set(pinned, true);
    const bool isAttachment = AttachmentFolders::contain(AttachmentFolders::withTrashed(m_workspace.root()), last.to);
    if (NotePaths::isNote(last.to) && !job.isFolder && !isAttachment && job.mayOpen(m_workspace.openNotes()))
        m_workspace.openNotes().open(last.to);
}

QString FileJobs::nameToCome(const QString &item) const
{
    for (auto running = m_jobs.crbegin(); running != m_jobs.crend(); ++running) {
        const FileWish &wish = (*running)->wish;
        if (const QString name = wish.nameToCome(); !name.isEmpty() && wish.items == QStringList{item})
            return name;
    }
    return {};
}

QList<FileWish> FileJobs::waiting() const
{
    QList<std::shared_ptr<Running>> jobs;
    for (auto job = m_jobs.crbegin(); job != m_jobs.crend(); ++job) {
        const auto after = std::ranges::find_if(jobs, [&job](const auto &other) { return other->flipsStep && other->step == (*job)->step; });
        if (after == jobs.end())
            jobs.prepend(*job);
        else
            jobs.erase(after); // it was taken back before it was done
    }
    QList<FileWish> wishes = m_left;
    for (const auto &job : std::as_const(jobs)) {
        wishes.append(job->wish);
        if (job->flipsStep)
            wishes.last().moved = job->step->moved;
    }
    return wishes;
}

void FileJobs::moved(const QList<Moved> &items)
{
    for (FileWish &wish : m_left)
        follow(wish, items);
    for (const auto &job : std::as_const(m_jobs)) {
        if (job->state < Running::State::Moving)
            follow(job->wish, items);
    }
    const bool isUnderWay = !m_jobs.isEmpty() && m_jobs.first()->state == Running::State::Moving;
    if (!m_latest || isUnderWay)
        return; // then the queue reads the step
    for (Moved &move : m_latest->moved) {
        const QString to = movedWith(items, move.to);
        // Where it came from, another item may have the name now. But its folder is the same one, and it keeps a new name.
        const bool isRenamed = folderOf(to) == folderOf(move.to) && FileNames::fileName(move.from) == FileNames::fileName(move.to);
        move.from = movedWith(items, folderOf(move.from)) + u'/' + FileNames::fileName(isRenamed ? to : move.from);
        move.to = to;
    }
    for (QString &note : m_latest->pinned)
        note = movedWith(items, note);
}

void FileJobs::finish()
{
    while (!m_jobs.isEmpty()) {
        const auto job = m_jobs.first();
        if (job->state != Running::State::Moving) { // else its files are lent
            if (!m_workspace.openNotes().links().finish())
                return leaveRest();
            m_workspace.openNotes().finishWork();
            if (unsavedNote(*job))
                return leaveRest();
            filesAreSaved(job);
        }
        m_queue.wait();
        const std::optional<FileError> &error = job->outcome.error;
        if (error && isDriveFailing(error->code) && job->outcome.moved.isEmpty())
            return leaveRest();
        end(job);
    }
}

void FileJobs::leaveRest()
{
    m_left = waiting();
    for (const auto &job : std::exchange(m_jobs, {})) {
        job->state = Running::State::Ended;
        job->loan.reset();
        job->shown.reset();
        job->turn.reset();
    }
    QTimer::singleShot(3s, this, &FileJobs::resume); // people may stay after all, with what can't be saved
}

/// At once, not when the files have moved: what the user does next counts as later.
void FileJobs::offerUndo(const std::shared_ptr<Step> &step)
{
    UndoManager &manager = m_workspace.undoManager();
    manager.registerUndo(&m_workspace, [this, step] { flip(step); });
    manager.setActionName(interfaceText(step->name));
}

void FileJobs::flip(const std::shared_ptr<Step> &step)
{
    const QString failure = m_workspace.undoManager().isUndoing() ? u"取り消せませんでした"_s : u"やり直せませんでした"_s;
    m_latest = step;
    offerUndo(step);
    // As if what still waits had never been asked for, or had.
    const auto waiting = std::ranges::find(m_jobs, step, [](const auto &job) { return job->step; });
    if (waiting != m_jobs.end() && !std::exchange((*waiting)->shown, nullptr))
        show(*waiting);
    enqueue(std::make_shared<Running>(Running{.wish = {.kind = FileWish::Kind::TakeBack}, .failure = failure, .step = step, .flipsStep = true}));
}
