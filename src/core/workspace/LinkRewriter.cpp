#include "core/workspace/LinkRewriter.h"

#include "base/FailingDrive.h"
#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/PathCheck.h"
#include "base/Threads.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/session/DocumentSession.h"
#include "core/session/PreservedCopy.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/NoteLibrary.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QFileInfo>
#include <QThread>
#include <QtConcurrent>

#include <algorithm>
#include <cerrno>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// For another program that moves things in the same folder.
constexpr auto patience = 60s;

/// In a conflict the file belongs to somebody else, and after a failed save nobody knows: it is rewritten as if it weren't open.
bool ownsItsFile(const DocumentSession &session) { return !session.conflict() && !session.saveFailed(); }

/// Above a note without a title, the editor shows one that its file gets with the first change by the user. Where nobody has
/// changed anything, the file follows as if it weren't open.
bool showsMoreThanItsFile(const DocumentSession &session)
{
    return !session.editedSinceOpen() && !session.isDirty() && session.text() != session.known().text;
}

bool mayPass(const FileError &error) { return error.code == ENOSPC || error.code == EDQUOT || isDriveFailing(error.code); }

/// What a moved note says may have followed already, when the work was begun by somebody who didn't finish it, or the note was saved
/// since: then its file is younger than the move.
MovedLinks::Follow linksLeft(const QString &note, const MoveRecord &record)
{
    QFile file(note);
    return file.open(QIODevice::ReadOnly) && FileDates::born(file.handle()) < record.begun() ? MovedLinks::Follow::AllLinks : MovedLinks::Follow::DeadLinks;
}

/// The moves, and with them those of copies that hold what couldn't be saved when the program ended. Such a copy was made where
/// the note lay by then, perhaps of a text that hadn't followed yet.
QList<FileMover::Moved> withCopies(QList<FileMover::Moved> moves, const MoveRecord &record)
{
    for (const auto &[from, to] : QList(moves)) {
        const QString folder = QFileInfo(from).path();
        if (!NotePaths::isNote(to) || folder == QFileInfo(to).path())
            continue;
        for (const QString &copy : PreservedCopy::allOf(to)) {
            const FileDescriptor file = FileContents::open(copy);
            if (file && FileDates::born(*file) >= record.begun())
                moves.append({folder + u'/' + QFileInfo(copy).fileName(), copy});
        }
    }
    return moves;
}

} // namespace

/// What was found out in the background about a text that is open.
struct LinkRewriter::OpenText {
    QString text;
    QString known = {}; ///< what its file said, if that isn't the session's
    MovedLinks::Follow left = MovedLinks::Follow::AllLinks;
    std::optional<QString> followed = {};
    bool isLeft = false; ///< its links should follow, and can't
};

struct LinkRewriter::Run {
    MovedLinks links;
    QList<FileMover::Moved> moves = {};
    std::shared_ptr<MoveRecord> record = {};
    std::shared_ptr<Past> past = {}; ///< for what undo brings back; none if somebody else moved things
    OpenTexts open = {}; ///< by their files; the main thread's
    QHash<std::pair<QString, QString>, std::optional<OpenText>> later = {}; ///< the same by file and text, for texts that came since
    QSet<QString> seenTo = {}; ///< notes that have followed, or will with their sessions
    QList<QPointer<DocumentSession>> known = {};   ///< the sessions whose texts have followed the move
    QHash<QString, NoteRewrite::Written> rewritten = {};
    QStringList left = {}; ///< notes whose links can't follow
    QStringList leftOpen = {}; ///< the same; the main thread's
    bool isUnfinished = false; ///< a file couldn't be written now

    bool isResumed() const { return !past; }
    void add(const QString &file, const Rewritten &done);
    /// Of a note that was opened meanwhile: when its file was rewritten after that, what was typed since has yet to follow.
    MovedLinks::Follow leftIn(const QString &file) const
    {
        return !isResumed() && rewritten.contains(file) ? MovedLinks::Follow::AllLinks : MovedLinks::Follow::DeadLinks;
    }

    /// Looks at the files that links lead to.
    OpenTexts lookedUp(OpenTexts texts) const
    {
        links.getReady();
        for (auto text = texts.begin(); text != texts.end(); ++text) {
            if (isResumed() && text->left == MovedLinks::Follow::AllLinks)
                text->left = linksLeft(text.key(), *record);
            text->followed = links.followed(text->text, text.key(), text->left);
            text->isLeft = links.leave(text->text, text.key());
            links.followed(text->known, text.key(), text->left);
        }
        return texts;
    }
};

/// The folder, unless another program has it, with the work that was left there.
struct LinkRewriter::Taken {
    std::optional<FolderLock> folder = {};
    QList<std::shared_ptr<Run>> left = {};
};

struct LinkRewriter::Rewritten {
    std::optional<NoteRewrite::Written> written = {};
    bool isLeft = false; ///< for good
    bool isPutOff = false;
};

void LinkRewriter::Run::add(const QString &file, const Rewritten &done)
{
    if (done.isLeft)
        left.append(file);
    isUnfinished |= done.isPutOff;
    if (done.written)
        rewritten.insert(file, *done.written);
}

LinkRewriter::LinkRewriter(NoteLibrary &library, std::function<QList<DocumentSession *>()> openNotes, QObject *parent)
    : QObject(parent)
    , m_library(library)
    , m_openNotes(std::move(openNotes))
    , m_changed(std::make_shared<QSet<QString>>())
{
    m_folderTimer.setSingleShot(true);
    connect(&m_nextTry, &QTimer::timeout, this, &LinkRewriter::resume);
    connect(&m_folderTimer, &QTimer::timeout, this, &LinkRewriter::next);
}

LinkRewriter::~LinkRewriter() = default;

void LinkRewriter::whenReady(std::function<void(const Turn &)> move)
{
    m_waiting.append(std::move(move));
    next();
}

void LinkRewriter::next()
{
    if (isMoving() || !m_prepared.isEmpty() || !m_runs.isEmpty() || isSaving())
        return;
    if (m_waiting.isEmpty()) {
        m_folder.reset();
        return;
    }
    if (!m_folder)
        return takeFolder();
    const Turn turn(nullptr, [self = QPointer(this)](void *) {
        if (self)
            QMetaObject::invokeMethod(self, &LinkRewriter::next, Qt::QueuedConnection);
    });
    m_turn = turn;
    m_waiting.takeFirst()(turn);
}

template <typename Work, typename Then> void LinkRewriter::ask(Work work, Then then)
{
    const auto run = [this](auto work) { m_queue.async(std::move(work)); };
    m_prepared.append(Answer(run, std::move(work), this, [this, then = std::move(then)](auto &&answer) {
        m_prepared.removeFirst();
        then(std::move(answer));
    }));
}

/// Hardly ever does anybody wait for this, but a slow drive takes its time.
template <typename Work, typename Then> void LinkRewriter::prepare(Work work, Then then)
{
    ask(std::move(work), std::move(then));
    while (!m_prepared.isEmpty() && m_prepared.first().isThere()) { } // one after the other
}

LinkRewriter::OpenTexts LinkRewriter::openTexts() const
{
    OpenTexts texts;
    for (const DocumentSession *session : m_openNotes())
        texts.insert(session->file(), {session->text(), ownsItsFile(*session) ? QString() : session->known().text});
    return texts;
}

void LinkRewriter::takeFolder()
{
    const auto take = [root = m_library.root(), notes = m_library.notes(), open = openTexts(), isOver = hasWaitedEnough()] {
        Taken taken{FolderLock::take(root)};
        if (!taken.folder && isOver)
            taken.folder.emplace();
        if (!taken.folder)
            return taken;
        const auto records = MoveRecord::leftBehind(root);
        QList<QList<FileMover::Moved>> moves; // from the last one back: what moved may have moved again
        for (auto record = records.rbegin(); record != records.rend(); ++record)
            moves.prepend((*record)->moves(moves));
        for (qsizetype i = 0; i < records.size(); ++i) {
            const auto known = withCopies(moves[i], *records[i]);
            if (known.isEmpty())
                continue;
            const auto run = std::make_shared<Run>(Run{MovedLinks(root, Journey(known), notes, records[i]->title()), known, records[i]});
            run->open = run->lookedUp(open);
            taken.left.append(run);
        }
        return taken;
    };
    prepare(take, [this](Taken taken) { folderTaken(std::move(taken)); });
}

/// The other program may be stopped in the middle, as on a computer that sleeps.
bool LinkRewriter::hasWaitedEnough() const { return m_sinceAsked.isValid() && std::chrono::milliseconds(m_sinceAsked.elapsed()) >= patience; }

void LinkRewriter::folderTaken(Taken taken)
{
    if (!taken.folder) {
        if (!m_sinceAsked.isValid())
            m_sinceAsked.start();
        m_folderTimer.start(20ms);
        if (!m_isBlocked && std::chrono::milliseconds(m_sinceAsked.elapsed()) > 5s) {
            m_isBlocked = true;
            emit waitsForOthers();
        }
        return;
    }
    m_folder = std::move(taken.folder);
    m_sinceAsked.invalidate();
    m_isBlocked = false;
    if (taken.left.isEmpty())
        m_nextTry.settled();
    for (const auto &run : std::as_const(taken.left))
        start(run);
    next();
}

bool LinkRewriter::isSaving() const
{
    return std::ranges::any_of(m_savings, [](const auto &saving) { return !saving.expired(); });
}

std::shared_ptr<void> LinkRewriter::saving(const Run &run)
{
    m_savings.removeIf([](const auto &saving) { return saving.expired(); });
    const std::shared_ptr<void> saving(nullptr, [self = QPointer(this), record = run.record](void *) mutable {
        record.reset(); // the list keeps this function for longer, and whoever finds the record would do the work again
        if (self)
            QMetaObject::invokeMethod(self, &LinkRewriter::next, Qt::QueuedConnection);
    });
    m_savings.append(saving);
    return saving;
}

void LinkRewriter::change(DocumentSession &session, const Change &change, const std::shared_ptr<Run> &run)
{
    if (session.known().encoding.isGuess) { // nobody has agreed to letters that come out wrong
        if (change(session.text()))
            run->leftOpen.append(session.file());
        return;
    }
    // The saving also ends when the note is closed before.
    NoteRewrite::openNote(session, change, later(session, *run), [this, &session, run, record = run->record, saving = saving(*run)] {
        if (!ownsItsFile(session)) // somebody else has written it, or it can't be written: nobody follows there but us
            followInFile(session, run, record, saving, [](const QString &) { return std::nullopt; });
    });
}

LinkRewriter::Change LinkRewriter::followed(DocumentSession &session, const std::shared_ptr<Run> &run, MovedLinks::Follow left)
{
    return [this, note = QPointer(&session), file = session.file(), run, left](const QString &text) {
        if (const auto open = run->open.constFind(file); open != run->open.cend() && open->text == text && open->left == left)
            return open->followed;
        if (const auto later = run->later.value({file, text}); later && later->left == left)
            return later->followed;
        const auto remembered = run->links.remembered(text, file, left);
        if (!remembered.isKnown && note)
            lookUp(*note, text, run);
        return remembered.isKnown ? remembered.followed : std::nullopt;
    };
}

void LinkRewriter::lookUp(DocumentSession &session, const QString &text, const std::shared_ptr<Run> &run)
{
    const std::pair question(session.file(), text);
    if (run->later.contains(question))
        return; // a failing drive would be asked for ever
    run->later.insert(question, {});
    const OpenTexts texts{{session.file(), {text, {}, MovedLinks::Follow::DeadLinks}}};
    ask([run, texts] { return run->lookedUp(texts); }, [this, note = QPointer(&session), question, run, saving = saving(*run)](const OpenTexts &open) {
        run->later[question] = open.value(question.first);
        if (note)
            catchUp(*note, run);
    });
}

void LinkRewriter::catchUp(DocumentSession &session, const std::shared_ptr<Run> &run, MovedLinks::Follow left)
{
    const Change followed = this->followed(session, run, left);
    if (ownsItsFile(session))
        return change(session, followed, run);
    session.changeUnsaved(followed, later(session, *run));
    if (session.conflict())
        save(session, *run); // into the copy
}

LinkRewriter::Change LinkRewriter::later(DocumentSession &session, const Run &run)
{
    if (run.isResumed())
        return {};
    return [self = QPointer(this), note = QPointer(&session), past = run.past](const QString &text) {
        return self && note ? self->broughtBack(*note, past, text) : std::nullopt;
    };
}

std::optional<QString> LinkRewriter::broughtBack(DocumentSession &session, const std::shared_ptr<Past> &first, const QString &text)
{
    const QString file = session.file();
    Journey journey;
    NewTitle title;
    for (const Past *past = first.get(); past; past = past->next.get()) {
        journey.add(past->moves);
        if (!past->title.text.isEmpty() && journey.now(past->moves.first().from) == file)
            title = past->title;
    }
    const auto look = [root = m_library.root(), notes = m_library.notes(), journey, title, first, file, text] {
        const auto run = std::make_shared<Run>(Run{.links = MovedLinks(root, journey, notes, title), .past = first});
        run->open = run->lookedUp({{file, {text}}});
        return run;
    };
    const auto followed = std::make_shared<std::optional<QString>>();
    const auto isLate = std::make_shared<bool>(false);
    ask(look, [this, note = QPointer(&session), file, text, followed, isLate](const std::shared_ptr<Run> &run) {
        if (!*isLate) {
            *followed = run->open.value(file).followed;
            return;
        }
        if (note)
            catchUp(*note, run, note->text() == text ? MovedLinks::Follow::AllLinks : MovedLinks::Follow::DeadLinks);
        next();
    });
    if (m_prepared.size() == 1) // others change texts, and this one is just being undone
        m_prepared.first().isThere();
    *isLate = true;
    return *followed;
}

void LinkRewriter::followInFile(DocumentSession &session, const std::shared_ptr<Run> &run, const std::shared_ptr<MoveRecord> &record,
                                const std::shared_ptr<void> &saving, const Change &left)
{
    const QString file = session.file();
    const auto work = [file, run, record] {
        return rewrite(file, *run, record.get(), record ? linksLeft(file, *record) : MovedLinks::Follow::AllLinks);
    };
    session.work(work, [this, &session, file, saving, left](const Rewritten &rewritten) {
        if (rewritten.written)
            NoteRewrite::takeIn(session, *rewritten.written, left);
        if (rewritten.isPutOff)
            m_nextTry.refused();
        else if (rewritten.isLeft)
            emit notesLeft({file});
        m_library.reread({file}, NoteIndexer::Reread::Always);
    });
}

void LinkRewriter::save(DocumentSession &session, const Run &run)
{
    session.saveNow();
    session.afterWork([saving = saving(run)] {});
}

void LinkRewriter::follow(const QList<FileMover::Moved> &moves, std::shared_ptr<MoveRecord> record)
{
    QList<FileMover::Moved> known = moves;
    known.removeIf([](const FileMover::Moved &move) { return move.to.isEmpty(); }); // gone for good
    if (known.isEmpty())
        return;
    const auto past = std::make_shared<Past>(Past{known, record ? record->title() : NewTitle()});
    if (m_latest)
        m_latest->next = past;
    m_latest = past;
    const auto run = std::make_shared<Run>(Run{MovedLinks({}, {}, {}), known, std::move(record), past});
    m_queue.async([run, root = m_library.root(), notes = m_library.notes(), title = past->title] {
        run->links = MovedLinks(root, Journey(run->moves), notes, title);
    });
    OpenTexts open = openTexts();
    if (!past->title.text.isEmpty()) {
        const QString &renamed = known.first().to;
        beginWith(renamed, run, open);
        open.remove(renamed);
    }
    prepare([run, open] { return run->lookedUp(open); }, [this, run](const OpenTexts &open) {
        run->open.insert(open);
        start(run);
    });
}

void LinkRewriter::beginWith(const QString &renamed, const std::shared_ptr<Run> &run, const OpenTexts &open)
{
    const auto work = [run, renamed, text = open.contains(renamed) ? OpenTexts{{renamed, open[renamed]}} : OpenTexts(), changed = m_changed] {
        if (!text.isEmpty())
            return run->lookedUp(text);
        run->add(renamed, rewrite(renamed, *run, run->record.get(), MovedLinks::Follow::AllLinks));
        run->seenTo.insert(renamed);
        changed->insert(renamed);
        return text;
    };
    ask(work, [this, run, renamed](const OpenTexts &open) {
        run->open.insert(open);
        if (open.isEmpty())
            m_library.reread({renamed}, NoteIndexer::Reread::Always);
        for (DocumentSession *session : m_openNotes()) {
            if (session->file() != renamed)
                continue;
            if (run->past->title.isFor(session->text(), NotePaths::baseName(run->moves.first().from)))
                run->past->title.former.reset(); // whatever undo brings back is older
            else
                emit titleStayed(*session);
            follow(*session, run);
        }
    });
}

void LinkRewriter::resume()
{
    whenReady([](const Turn &) {}); // whoever takes the folder begins with that
}

void LinkRewriter::start(const std::shared_ptr<Run> &run)
{
    m_runs.append(run);
    for (DocumentSession *session : m_openNotes())
        follow(*session, run);
    const auto work = [run, changed = m_changed, root = m_library.root(), library = m_library.contents()] {
        NoteFolderWalk::Unlisted unlisted;
        const QStringList files = concerned(*run, *changed, root, library, unlisted);
        if (std::ranges::any_of(unlisted, mayPass)) {
            run->isUnfinished = true;
            if (run->record)
                run->record->keep();
        }
        // Most of the time goes by while the disk takes in each file.
        const auto rewritten = QtConcurrent::blockingMapped<QList<Rewritten>>(&Threads::background(), files, [&run](const QString &file) {
            return rewrite(file, *run, run->record.get(), run->isResumed() ? linksLeft(file, *run->record) : MovedLinks::Follow::AllLinks);
        });
        for (qsizetype i = 0; i < files.size(); ++i) {
            run->add(files[i], rewritten[i]);
            if (rewritten[i].written)
                changed->insert(files[i]);
        }
    };
    m_queue.async(work, this, [this, run] { end(run); });
}

void LinkRewriter::follow(DocumentSession &session, const std::shared_ptr<Run> &run)
{
    const QString file = session.file();
    if (run->seenTo.contains(file))
        return; // what was opened meanwhile is settled in the end
    const OpenText open = run->open.value(file);
    const Change change = followed(session, run, open.left);
    run->known.append(&session);
    run->seenTo.insert(file);
    if (ownsItsFile(session) && showsMoreThanItsFile(session)) {
        followInFile(session, run, run->record, saving(*run), change);
    } else if (ownsItsFile(session)) {
        if (open.isLeft)
            run->left.append(file);
        this->change(session, change, run);
    } else {
        session.changeUnsaved(change, later(session, *run));
        followInFile(session, run, run->record, saving(*run), [](const QString &) { return std::nullopt; });
    }
}

/// The notes that may have a link to follow. The summaries save reading all others. `unlisted`: folders that may have more of them.
QStringList LinkRewriter::concerned(const Run &run, const QSet<QString> &changed, const QString &root, const LibraryContents &library,
                                    NoteFolderWalk::Unlisted &unlisted)
{
    QSet<QString> files;
    QList<NoteSummary> others; // they hold unless the file has changed since
    const QStringList attachments = AttachmentFolders::all(root);
    const auto collect = [&](const QString &file) {
        if (run.seenTo.contains(file))
            return;
        const auto position = library.positions.constFind(file);
        const NoteSummary *const note = position == library.positions.cend() || changed.contains(file) ? nullptr : &library.notes[*position];
        if (!note || run.links.concern(*note))
            files.insert(file);
        else
            others.append(*note);
    };
    const auto collectIn = [&](const QString &folder) {
        unlisted += NoteFolderWalk::forEachNote(folder, {attachments.begin(), attachments.end()}, collect);
    };
    if (run.links.concernOthers()) {
        collectIn(root);
        if (SystemFolders::isOwn(root, SystemFolders::trash))
            collectIn(SystemFolders::path(root, SystemFolders::trash));
    }
    for (const FileMover::Moved &move : run.moves) {
        if (QFileInfo(move.to).isDir())
            collectIn(move.to);
        else if (NotePaths::isNote(move.to))
            collect(move.to);
    }
    const auto hasChanged = [](const NoteSummary &note) { return FileDates::modified(note->path) != note->modified; };
    for (const NoteSummary &note : QtConcurrent::blockingFiltered(&NoteFolderWalk::manyLooks(), others, hasChanged))
        files.insert(note->path);
    return files.values();
}

LinkRewriter::Rewritten LinkRewriter::rewrite(const QString &file, const Run &run, MoveRecord *record, MovedLinks::Follow links)
{
    if (QFileInfo(file).isSymLink() && PathCheck::isInside(file, run.links.root()))
        return {}; // it is met where it lies
    bool isLeft = false;
    const auto written = NoteRewrite::closedNote(file, [&](const QString &text, bool isRepeated) {
        isLeft = run.links.leave(text, file);
        return run.links.followed(text, file, isRepeated ? MovedLinks::Follow::DeadLinks : links);
    });
    if (written)
        return {*written, isLeft};
    qWarning().noquote() << u"メモのリンクを更新できません: "_s + file + u' ' + written.error().text();
    const bool isPutOff = mayPass(written.error());
    if (record && isPutOff)
        record->keep();
    return {{}, !isPutOff, isPutOff};
}

void LinkRewriter::end(const std::shared_ptr<Run> &run)
{
    if (!m_runs.removeOne(run))
        return; // somebody waited for it
    const QList<QString> files = run->rewritten.keys();
    m_library.reread({files.begin(), files.end()}, NoteIndexer::Reread::Always);
    OpenTexts opened; // meanwhile
    for (const DocumentSession *session : m_openNotes()) {
        if (!run->known.contains(session))
            opened.insert(session->file(), {session->text(), {}, run->leftIn(session->file())});
    }
    if (opened.isEmpty())
        return settle(run);
    prepare([run, opened] { return run->lookedUp(opened); }, [this, run](const OpenTexts &open) {
        run->open.insert(open);
        settle(run);
    });
}

void LinkRewriter::settle(const std::shared_ptr<Run> &run)
{
    for (DocumentSession *session : m_openNotes())
        settle(*session, run);
    run->record.reset(); // open notes keep it until they are saved
    const QStringList left = run->left + run->leftOpen;
    if (run->isUnfinished)
        m_nextTry.refused(); // there may be room again; what is left then is told once
    else if (!left.isEmpty())
        emit notesLeft(left);
    next();
}

void LinkRewriter::settle(DocumentSession &session, const std::shared_ptr<Run> &run)
{
    if (run->known.contains(&session))
        return;
    const Change followed = this->followed(session, run, run->leftIn(session.file()));
    const auto rewritten = run->rewritten.constFind(session.file());
    if (rewritten != run->rewritten.cend() && NoteRewrite::takeIn(session, *rewritten, followed))
        save(session, *run);
    else if (ownsItsFile(session) && showsMoreThanItsFile(session))
        session.reloadIfChangedOnDisk(); // the file has followed; written from here, it would get a title
    else
        catchUp(session, run); // the file may have been made meanwhile, too, from a text that hadn't followed
}

void LinkRewriter::finish()
{
    QDeadlineTimer patience(10s);
    const auto isBusy = [this] { return !m_prepared.isEmpty() || !m_runs.isEmpty() || std::ranges::any_of(m_openNotes(), &DocumentSession::isAtWork); };
    do {
        while (!m_prepared.isEmpty() || !m_runs.isEmpty()) {
            m_queue.wait();
            if (!m_prepared.isEmpty())
                m_prepared.first().isThere();
            else
                end(m_runs.first());
        }
        for (DocumentSession *session : m_openNotes())
            session->finishWork();
        m_queue.wait(); // for files that turned out to be somebody else's
        m_savings.clear(); // one that still waits for somebody's input method has to do without
        next();
        if (!m_waiting.isEmpty() && !m_folder) {
            QThread::msleep(10);
            if (patience.hasExpired())
                m_folder.emplace(); // the other program may hang
        }
    } while (isBusy() || (!m_waiting.isEmpty() && !isMoving()));
}
