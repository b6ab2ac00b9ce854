#include "core/workspace/LinkRewriter.h"

#include "core/markdown/FileNamer.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/NoteLibrary.h"

#include <QSemaphore>
#include <QThread>

#include <algorithm>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// For another program that moves things in the same folder.
constexpr auto patience = 60s;

/// In a conflict the file belongs to somebody else, and after a failed save nobody knows: it is rewritten as if it weren't open.
bool ownsItsFile(const DocumentSession &session) { return !session.hasUnsavedProblem(); }

/// Above a note without a title, the editor shows one that its file gets with the first change by the user. Where nobody has
/// changed anything, the file follows as if it weren't open.
bool showsMoreThanItsFile(const DocumentSession &session)
{
    return !session.editedSinceOpen() && !session.isDirty() && session.text() != session.known().text;
}

} // namespace

/// With what only the main thread knows of it.
struct LinkRewriter::Run : LinkRun {
    std::shared_ptr<Past> past = {}; ///< for what undo brings back; none if somebody else moved things
    OpenTexts open = {}; ///< by their files
    QHash<std::pair<QString, QString>, std::optional<OpenText>> later = {}; ///< the same by file and text, for texts that came since
    QList<QPointer<DocumentSession>> known = {}; ///< the sessions whose texts have followed the move
    QStringList leftOpen = {}; ///< notes whose links can't follow

    /// Of a note that was opened meanwhile: when its file was rewritten after that, what was typed since has yet to follow.
    MovedLinks::Follow leftIn(const QString &file) const
    {
        return !isResumed && rewritten.contains(file) ? MovedLinks::Follow::AllLinks : MovedLinks::Follow::DeadLinks;
    }
};

/// The folder, unless another program has it, with the work that was left there.
struct LinkRewriter::Taken {
    std::optional<FolderLock> folder = {};
    QList<std::shared_ptr<Run>> left = {};
    bool isPutOff = false; ///< the drive can't tell now what is left
};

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

void LinkRewriter::whenSettled(const std::function<void()> &then)
{
    if (isAtWork() || !m_waiting.isEmpty())
        whenReady([then](const Turn &) { then(); });
    else
        then();
}

bool LinkRewriter::isAtWork() const { return isMoving() || !m_prepared.isEmpty() || !m_runs.isEmpty() || isSaving(); }

void LinkRewriter::next()
{
    if (isAtWork())
        return;
    if (m_waiting.isEmpty()) {
        if (m_folder) // giving it back may take a slow drive a while
            m_queue.async([folder = std::make_shared<FolderLock>(*std::exchange(m_folder, {}))]() mutable { folder.reset(); });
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

OpenTexts LinkRewriter::openTexts() const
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
        auto left = LinkRun::leftBehind(root, notes);
        taken.isPutOff = !left;
        for (qsizetype i = 0; left && i < left->size(); ++i) {
            const auto run = std::make_shared<Run>(Run{std::move((*left)[i])});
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
    if (taken.isPutOff)
        m_nextTry.refused();
    else if (taken.left.isEmpty())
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
    if (run.isResumed)
        return {};
    return [self = QPointer(this), note = QPointer(&session), past = run.past](const QString &text) {
        return self && note ? self->broughtBack(*note, past, text) : std::nullopt;
    };
}

std::optional<QString> LinkRewriter::broughtBack(DocumentSession &session, const std::shared_ptr<Past> &first, const QString &text)
{
    const QString file = session.file();
    Journey journey;
    QHash<QString, NewTitle> titles; // by where their notes lay first
    for (const Past *past = first.get(); past; past = past->next.get()) {
        journey.add(past->moves);
        if (!past->title.text.isEmpty())
            titles.insert(journey.then(past->moves.first().to), past->title);
    }
    const NewTitle title = titles.value(journey.then(file));
    const auto look = [root = m_library.root(), notes = m_library.notes(), journey, title, first, file, text] {
        const auto run = std::make_shared<Run>(Run{{MovedLinks(root, journey, notes, title)}, first});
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
        return run->rewriteAgain(file, record.get());
    };
    session.work(work, [this, &session, file, saving, left](const LinkRun::Rewritten &rewritten) {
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
    emit follows(moves);
    QList<FileMover::Moved> known = moves;
    known.removeIf([](const FileMover::Moved &move) { return move.to.isEmpty(); }); // gone for good
    if (known.isEmpty())
        return;
    const auto past = std::make_shared<Past>(Past{known, record ? record->title() : NewTitle()});
    if (m_latest)
        m_latest->next = past;
    m_latest = past;
    const auto formerTexts = record ? record->formerTexts() : nullptr;
    m_records.removeIf([](const auto &other) { return other.expired(); });
    m_records.append(record);
    const auto run = std::make_shared<Run>(Run{{MovedLinks({}, {}, {}), known, std::move(record)}, past});
    m_queue.async([run, root = m_library.root(), notes = m_library.notes(), title = past->title, formerTexts] {
        run->links = MovedLinks(root, Journey(run->moves), notes, title, formerTexts);
    });
    OpenTexts open = openTexts();
    if (const QString &renamed = known.first().to; !past->title.text.isEmpty() && open.contains(renamed))
        beginWith(renamed, run, open.take(renamed));
    prepare([run, open] { return run->lookedUp(open); }, [this, run](const OpenTexts &open) {
        run->open.insert(open);
        start(run);
    });
}

void LinkRewriter::beginWith(const QString &renamed, const std::shared_ptr<Run> &run, const OpenText &text)
{
    ask([run, texts = OpenTexts{{renamed, text}}] { return run->lookedUp(texts); }, [this, run, renamed](const OpenTexts &open) {
        run->open.insert(open);
        for (DocumentSession *session : m_openNotes()) {
            if (session->file() != renamed)
                continue;
            if (run->past->title.isFor(session->text(), NotePaths::baseName(run->moves.first().from)))
                run->past->title.former.reset(); // whatever undo brings back is older
            else
                emit titleStayed(*session);
            follow(*session, run);
            // The next title that somebody types names the file again, also before this one is saved.
            const bool isTitled = !FileNamer::desiredBaseName(session->text(), NotePaths::baseName(renamed));
            session->setFollowsTitle(isTitled || session->followsTitle());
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
    run->library = m_library.contents();
    for (DocumentSession *session : m_openNotes())
        follow(*session, run);
    const auto work = [run, changed = m_changed, root = m_library.root()] {
        run->rewriteClosedNotes(root, *changed);
        const QList<QString> rewritten = run->rewritten.keys();
        *changed += QSet<QString>(rewritten.begin(), rewritten.end());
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

void LinkRewriter::end(const std::shared_ptr<Run> &run)
{
    if (!m_runs.removeOne(run))
        return; // somebody waited for it
    const QList<QString> files = run->rewritten.keys();
    m_library.reread({files.begin(), files.end()});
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
    if (run->isUnfinished) {
        m_nextTry.refused(); // there may be room again; what is left then is told once
    } else if (!left.isEmpty()) {
        if (run->past && left.contains(run->moves.first().to))
            m_library.notRetitled(run->moves.first().to, run->past->title.text); // the note can't say it
        emit notesLeft(left);
    }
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

bool LinkRewriter::waitForQueue(const QDeadlineTimer &patience)
{
    const auto done = std::make_shared<QSemaphore>();
    m_queue.async([done] { done->release(); });
    if (done->tryAcquire(1, int(patience.remainingTime())))
        return true;
    for (const auto &record : std::as_const(m_records)) {
        if (const auto left = record.lock())
            left->keep();
    }
    return false;
}

bool LinkRewriter::finish()
{
    const QDeadlineTimer patience(std::exchange(m_isGivenUp, true) ? 1s : 10s);
    const auto isBusy = [this] { return !m_prepared.isEmpty() || !m_runs.isEmpty() || std::ranges::any_of(m_openNotes(), &DocumentSession::isAtWork); };
    do {
        while (!m_prepared.isEmpty() || !m_runs.isEmpty()) {
            if (!waitForQueue(patience))
                return false;
            if (!m_prepared.isEmpty())
                m_prepared.first().isThere();
            else
                end(m_runs.first());
        }
        for (DocumentSession *session : m_openNotes())
            session->finishWork();
        if (!waitForQueue(patience)) // for files that turned out to be somebody else's
            return false;
        m_savings.clear(); // one that still waits for somebody's input method has to do without
        next();
        if (!m_waiting.isEmpty() && !m_folder) {
            QThread::msleep(10);
            if (patience.hasExpired())
                m_folder.emplace(); // the other program may hang
        }
    } while (isBusy() || (!m_waiting.isEmpty() && !isMoving()));
    m_isGivenUp = false;
    return true;
}
