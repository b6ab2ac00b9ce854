#include "core/workspace/FileJobs.h"

#include "base/FileNames.h"
#include "base/InterfaceText.h"
#include "base/Spelling.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NoteMover.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/Workspace.h"

#include <QFileInfo>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;
using FileMover::Moved;
using FileNames::folderOf;

namespace {

QString movedWith(const QList<Moved> &moves, const QString &path)
{
    for (const Moved &move : moves) {
        if (NotePaths::isWithin(path, move.from))
            return NotePaths::moved(path, move.from, move.to);
    }
    return path;
}

/// What was written while it was copied to another disk stays where it was.
QStringList notesLeft(const QList<Moved> &moves)
{
    QStringList notes;
    for (const auto &[from, to] : moves) {
        if (!Spelling::isLeft(from, to))
            continue;
        if (NotePaths::isNote(from))
            notes.append(from);
        NoteFolderWalk::forEachNote(from, {}, [&notes](const QString &note) { notes.append(note); });
    }
    return notes;
}

} // namespace

void FileJobs::Outcome::add(const QList<Moved> &more, const std::optional<FileError> &failure)
{
    moved += more;
    if (!error)
        error = failure;
}

void FileJobs::Outcome::addItem(const QString &item, const FileResult<QString> &place)
{
    if (place)
        add({{item, *place}}, {});
    else
        add({}, place.error());
}

/// What one job did to the files.
struct FileJobs::Step {
    QString name;
    bool leaves;
    QList<Moved> moved = {};  ///< exactly what went last time, either way
    QStringList pinned = {}; ///< notes that had a pin, where they lie now
    bool isUndone = false;
};

struct FileJobs::Running {
    Job job;
    std::shared_ptr<Step> step;
    bool flipsStep = false;
    enum class State { Waiting, Saving, Moving, Ended } state = State::Waiting;
    Outcome outcome = {}; ///< the queue's until it is done
    bool isFolder = false; ///< what moved last
    QStringList stayed = {}; ///< notes where things have moved from
    std::shared_ptr<MoveRecord> record = {};
    LinkRewriter::Turn turn = {};
    std::shared_ptr<void> loan = {}; ///< of open notes' files
};

FileJobs::FileJobs(Workspace &workspace, WorkspaceQuestions &questions)
    : m_workspace(workspace)
    , m_questions(questions)
{
}

FileJobs::~FileJobs() = default;

void FileJobs::start(const Job &job)
{
    // Nobody shall begin a new note in a folder that a slow drive is still about to take away.
    const auto &place = m_workspace.list().place();
    const auto holdsPlace = [&place](const QString &item) { return NotePaths::isWithin(place->value, item); };
    if (job.leaves && place && place->kind == SidebarItem::Kind::Folder && std::ranges::any_of(job.items, holdsPlace))
        m_workspace.list().setPlace(SidebarItem{});
    if (!job.undoName.isEmpty()) {
        m_latest = std::make_shared<Step>(Step{job.undoName, job.leaves});
        offerUndo(m_latest);
    }
    enqueue(std::make_shared<Running>(Running{job, job.undoName.isEmpty() ? nullptr : m_latest}));
}

void FileJobs::offerUndo(const QString &name, const QList<Moved> &arrived)
{
    // It is as good as brought back from there.
    m_latest = std::make_shared<Step>(Step{.name = name, .leaves = true, .moved = arrived, .isUndone = true});
    offerUndo(m_latest);
}

void FileJobs::enqueue(const std::shared_ptr<Running> &job)
{
    m_jobs.append(job);
    m_workspace.openNotes().links().whenReady([this, job](const LinkRewriter::Turn &turn) {
        job->turn = turn;
        begin(job);
    });
}

void FileJobs::begin(const std::shared_ptr<Running> &job)
{
    job->state = Running::State::Saving;
    if (job->flipsStep) {
        Step &step = *job->step;
        step.isUndone = !step.isUndone;
        for (const Moved &move : std::as_const(step.moved))
            job->job.items.append(move.to);
    }
    if (job->job.leaves) {
        m_workspace.openNotes().putAway(job->job.items, [this, job] { filesAreSaved(job); });
        return;
    }
    // All of them: where links will follow, it must be known whose file another program has changed.
    m_workspace.openNotes().saveAndLend(job->job.items, [this, job](const std::shared_ptr<void> &loan) {
        if (job->state == Running::State::Saving)
            job->loan = loan;
        filesAreSaved(job);
    });
}

void FileJobs::filesAreSaved(const std::shared_ptr<Running> &job)
{
    if (job->state != Running::State::Saving)
        return; // somebody waited for it
    job->state = Running::State::Moving;
    std::optional<FileError> unsaved;
    if (job->job.leaves) {
        job->job.items.removeIf([&](const QString &item) {
            if (m_workspace.openNotes().close(item))
                return false;
            // Its text is nowhere but in the editor: it stays, and so does its file.
            unsaved = FileError{ENOSPC, item};
            return true;
        });
    }
    if (job->job.whenClosed)
        job->job.whenClosed();
    const auto work = [job, unsaved, root = m_workspace.root()] {
        const auto record = MoveRecord::begin(root);
        if (!job->job.title.text.isEmpty())
            record->setTitle(job->job.title);
        const auto announce = [&record](const Moved &move) { record->add(move); };
        job->outcome = job->job.work(job->job.items, announce);
        job->outcome.add({}, unsaved);
        job->record = record;
        job->isFolder = !job->outcome.moved.isEmpty() && QFileInfo(job->outcome.moved.last().to).isDir();
        if (!job->job.leaves)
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
    job->turn.reset(); // somebody may still hold the job
    if (moved.isEmpty() && !job->job.title.text.isEmpty())
        m_workspace.library().retitled(job->job.items.first(), {});
    if (!job->job.folderName.isEmpty()) {
        const QString folder = moved.isEmpty() ? job->job.items.first() : moved.first().to;
        m_workspace.library().folderRenamed(folder, nameToCome(folder)); // somebody may have typed another one meanwhile
        if (moved.isEmpty())
            m_workspace.library().reloadFolders();
    }
    if (job->outcome.error)
        m_questions.tell(job->job.failure, *job->outcome.error);
}

void FileJobs::tellEverybody(const Running &job)
{
    const QList<Moved> &moved = job.outcome.moved;
    if (moved.isEmpty())
        return;
    const Moved last = moved.last();
    if (!job.job.leaves) {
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
    if (NotePaths::isNote(last.to) && !job.isFolder && !isAttachment)
        m_workspace.openNotes().open(last.to);
}

QString FileJobs::nameToCome(const QString &item) const
{
    for (auto running = m_jobs.crbegin(); running != m_jobs.crend(); ++running) {
        const Job &job = (*running)->job;
        const QString &name = job.folderName.isEmpty() ? job.title.text : job.folderName;
        if (!name.isEmpty() && job.items == QStringList{item})
            return name;
    }
    return {};
}

void FileJobs::moved(const QList<Moved> &items)
{
    for (const auto &job : std::as_const(m_jobs)) {
        if (job->state >= Running::State::Moving)
            continue;
        for (QString &item : job->job.items) // a new note may get the name that its title asks for just now
            item = movedWith(items, item);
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
            m_workspace.openNotes().links().finish();
            m_workspace.openNotes().finishWork();
            filesAreSaved(job);
        }
        m_queue.wait();
        end(job);
    }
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
    const SystemFolders::Mirrors mirrors = SystemFolders::mirrors(m_workspace.root());
    const auto work = [step, mirrors](const QStringList &, const FileMover::Announce &announce) {
        // What is to be thrown away and has gone already is no failure.
        QList<Moved> moving = step->moved;
        moving.removeIf([&](const Moved &move) { return NotePaths::isWithin(move.from, mirrors.trash) && !FileNames::isTaken(move.to); });
        const NoteMover::Result result = NoteMover::moveBack(moving, mirrors.both(), announce);
        return Outcome{result.moved, result.error};
    };
    enqueue(std::make_shared<Running>(Running{{.work = work, .failure = failure, .leaves = step->leaves}, step, true}));
}
