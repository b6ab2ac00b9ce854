/*
 * Gets the text of open notes to disk, or into a copy when that fails, so that they can be moved,
 * renamed or closed. Two ways lead there. The private `save` starts all writes and calls back when
 * they have ended; `putAway` repeats it until nobody writes on, and `settle` adds file names and
 * links on top. `rescueAll` and `saveOrPreserveAll` finish the work before they return, for when
 * there is no later. `save` doesn't wait for notes with an unsaved problem, or one failing drive
 * would hold up the rest.
 */
#include "core/workspace/OpenNotes.h"

#include "core/markdown/FileNamer.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/NoteLibrary.h"
#include "core/workspace/NoteList.h"

#include <QTimer>

#include <algorithm>
#include <chrono>

using namespace std::chrono_literals;

namespace {

/// Does the work once nobody holds the result, also when that is since a session went. Not at once: notes may just be closed.
std::shared_ptr<void> later(OpenNotes *notes, const std::function<void()> &work)
{
    // The pointer is null, but a `shared_ptr` still runs its deleter when the last owner lets go.
    // Pending callbacks each hold a copy, so `work` is passed on once the last of them is dropped,
    // whether it ran or was destroyed unrun. Testing the pointer itself tells nothing.
    return {nullptr, [notes = QPointer(notes), work](void *) { SerialQueue::onMainThread(notes.data(), work); }};
}

/// Without waiting for a drive when that was done before.
bool isKept(DocumentSession &session) { return session.isPutAway() ? session.preserveUnsaved() : session.saveOrPreserve(); }

} // namespace

void OpenNotes::saveAndName(DocumentSession &session)
{
    session.saveNow();
    // The name follows in a callback after the save, so the file isn't renamed in the middle of
    // the write just begun.
    session.afterWork([this, &session] { m_titles.follow(session, true); });
}

void OpenNotes::saveAll()
{
    for (DocumentSession *session : all())
        saveAndName(*session);
}

void OpenNotes::titleFromFirstLines()
{
    for (const auto &session : m_sessions) {
        if (session->editedSinceOpen())
            session->titleFromFirstLineIfUntitled();
    }
}

QStringList OpenNotes::awaitingNames(const QStringList &places) const
{
    QStringList files;
    for (const DocumentSession *session : within(places)) {
        // A note that was merely opened isn't reported, even if its title and file name differ.
        if (session->editedSinceOpen() && session->followsTitle() && FileNamer::desiredBaseName(session->text(), NotePaths::baseName(session->file())))
            files.append(session->file());
    }
    return files;
}

QList<DocumentSession *> OpenNotes::withUnsavedProblem() const
{
    QList<DocumentSession *> sessions = all();
    sessions.removeIf([](const DocumentSession *session) { return !session->hasUnsavedProblem(); });
    return sessions;
}

bool OpenNotes::keepSafe()
{
    bool isSafe = true;
    // `&=` doesn't stop at the first failure as `&&` would: the remaining notes must still be kept
    // safe.
    for (const auto &session : m_sessions)
        isSafe &= session->keepSafe();
    return isSafe;
}

bool OpenNotes::rescueAll()
{
    // Comes before any save, since a save may hang or fail on the notes' drive.
    const bool isSafe = keepSafe();
    for (const auto &session : m_sessions) {
        // Nothing outside may react to these saves, by renaming files or rewriting links for
        // example.
        const QSignalBlocker nobodyHears(*session);
        session->setSearch({});
        session->saveNow();
        session->finishWork();
    }
    // A note that couldn't be kept safe does no harm if its save then went through, so a failed
    // `keepSafe` counts only while a problem remains.
    return isSafe || withUnsavedProblem().isEmpty();
}

QStringList OpenNotes::saveOrPreserveAll()
{
    // A guarded copy, because discarding may delete the session; the pointer is then null and
    // there is nothing left to finish.
    if (const QPointer<DocumentSession> untouched = m_untouched) {
        discardIfUntouched(*untouched);
        if (untouched)
            untouched->finishWork();
    }
    m_links.finish(); // it may change what is to be saved
    for (const auto &session : m_sessions) {
        if (!session->isPutAway())
            session->saveNow(); // all at the same time
    }
    QStringList lost;
    // The writes are already under way, so waiting for them one by one here takes about as long as
    // the slowest, not the sum of all.
    for (DocumentSession *session : all()) {
        if (!isKept(*session))
            lost.append(session->file());
        else if (!m_titles.isPutOff(*session)) // else its drive still fails, and the next start sees to the name
            m_titles.follow(*session, true);
    }
    // Following the titles may have renamed files just now, and the links to them have to be
    // rewritten before the folder is left.
    m_links.finish();
    return lost;
}

void OpenNotes::closeAll()
{
    // `m_active` is a plain pointer into `m_sessions` and would dangle if the sessions were
    // cleared first.
    setActive(nullptr);
    m_around.list.selectNote({});
    m_sessions.clear();
    m_isClosingOldest = false;
    emit unsavedProblemsChanged();
    m_history.clear();
}

void OpenNotes::saved(DocumentSession &session)
{
    m_titles.follow(session, false);
    updateTitle(); // also when not the user has written it anew
    if (!session.isDirty())
        m_around.library.finishedEditing(session.file());
    // The library gets the text known to be in the file together with that file's time, not what
    // the editor holds by now. Without a time it is told nothing.
    if (const auto modified = session.known().modified)
        m_around.library.saved(session.file(), session.known().text, *modified);
}

/// What is typed meanwhile is saved later: on a slow drive, somebody who writes on would hold up everything else.
void OpenNotes::save(const QList<DocumentSession *> &sessions, const std::function<void(DocumentSession &)> &saved, const std::function<void()> &then)
{
    QList<DocumentSession *> saving;
    for (DocumentSession *session : sessions) {
        if (session->hasUnsavedProblem()) { // that may last
            // `saved` still runs for this note, but it holds no part in `ended`, so it may come
            // after `then`.
            session->afterWork([saved, session] { saved(*session); });
            continue;
        }
        session->saveNow();
        if (session->isAtWork())
            saving.append(session);
        else
            saved(*session);
    }
    // With nothing to wait for, `then` runs before this method returns; otherwise it runs later.
    // Callers must cope with both. Example: of three notes, one is in conflict, one unchanged and
    // one being written: `then` waits for the third alone.
    if (saving.isEmpty())
        return then();
    const auto ended = later(this, then);
    for (DocumentSession *session : std::as_const(saving))
        session->afterWork([saved, session, ended] { saved(*session); });
}

void OpenNotes::save(const QStringList &places, const std::function<void()> &then)
{
    save(within(places), [](DocumentSession &) {}, then);
}

void OpenNotes::saveAndLend(const QStringList &places, const std::function<void(const std::shared_ptr<void> &loan)> &then)
{
    const auto loans = std::make_shared<QList<std::shared_ptr<void>>>();
    const auto lend = [this, places, loans](DocumentSession &session) {
        // Checked when the save has ended, not when it began, as a note may have moved in or out
        // of these places meanwhile.
        if (within(places).contains(&session))
            loans->append(session.lendFile());
    };
    // The list itself is the loan: holding it holds every file lent in it, also one that a problem
    // note adds after `then` was called.
    save(all(), lend, [then, loans] { then(loans); });
}

void OpenNotes::putAway(const QStringList &places, const std::function<void()> &then)
{
    // Each pass starts over from a fresh save and a fresh list of sessions, because both may
    // change while it waits. `then` is called only by a pass that finds no note still being
    // written and none left to put away.
    save(places, [this, places, then] {
        for (DocumentSession *session : within(places)) {
            if (!session->hasUnsavedProblem() && (session->isDirty() || session->isAtWork())) {
                // Somebody writes on. Another version may have to wait until a word is composed.
                const auto delay = session->editor().isComposingText() ? 1s : 0s;
                return QTimer::singleShot(delay, this, [this, places, then] { putAway(places, then); });
            }
            if (!session->hasUnsavedProblem() || session->isPutAway() || session->editor().awaitsFiles())
                continue;
            // One note at a time. The callback is empty on purpose: dropping it releases `ended`,
            // which begins the next pass even if the session went away meanwhile.
            session->putAway([ended = later(this, [this, places, then] { putAway(places, then); })] {});
            return;
        }
        then();
    });
}

void OpenNotes::settle(const std::function<void()> &then)
{
    putAway({m_around.library.root()}, [this, then] {
        for (DocumentSession *session : all()) {
            if (!session->hasUnsavedProblem() && !m_titles.isPutOff(*session))
                m_titles.follow(*session, true);
        }
        // Renaming and rewriting links take time in which somebody may type again, so the state is
        // checked once more, and everything is repeated if needed.
        const auto end = [this, then] {
            if (isBeingWritten())
                QTimer::singleShot(50ms, this, [this, then] { settle(then); }); // who composes gives the drive nothing to wait for
            else
                then();
        };
        m_links.whenSettled([this, end] { QTimer::singleShot(0, this, end); }); // by then, nobody has the links' turn
    });
}

bool OpenNotes::isBeingWritten() const
{
    return std::ranges::any_of(m_sessions, [](const auto &session) {
        // Notes with an unsaved problem don't count: they may stay changed for good, and `settle`
        // would never end.
        return !session->hasUnsavedProblem() && (session->isDirty() || session->isAtWork() || session->editor().isComposingText());
    });
}

void OpenNotes::finishWork()
{
    for (DocumentSession *session : all())
        session->finishWork();
}

std::optional<FileError> OpenNotes::close(const QString &place, Loans *loans)
{
    std::optional<FileError> unsafe;
    for (DocumentSession *session : within({place})) {
        // Asked before `isKept`, which may save and so change the answer.
        const bool isSaved = !session->hasUnsavedProblem() && !session->isDirty() && !session->isAtWork();
        if (loans && isSaved && session->editor().awaitsFiles()) {
            if (session == m_active)
                setActive(nullptr);
            // The note stays in `m_sessions` to receive its files, while the loan keeps it from
            // writing to a file that is about to go.
            loans->append(session->lendFile());
            continue;
        }
        if (!isKept(*session)) {
            // The other notes are still closed. If several must stay open, the answer is the
            // reason of the last one.
            unsafe = session->whyUnsafe();
            continue;
        }
        close(*session);
    }
    return unsafe;
}

void OpenNotes::closeSecond(const QString &note)
{
    QList<DocumentSession *> open = all();
    open.removeIf([&note](const DocumentSession *session) { return session->file() != note; });
    if (open.size() < 2)
        return;
    // The note in the editor survives; if neither is there, the older one goes.
    DocumentSession *const second = open.first() == m_active ? open.last() : open.first();
    // Whoever tells of a move goes on with its session.
    QTimer::singleShot(0, second, [this, second] {
        second->putAway([this, second] {
            // Asked again, since the user may have brought this session into the editor while it
            // was being put away.
            if (second != m_active && isKept(*second))
                close(*second);
        });
    });
}
