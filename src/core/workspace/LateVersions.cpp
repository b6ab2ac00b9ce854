/*
 * Remembers recent moves under the current root and uses them to put right notes and links that
 * come in with old places. Hints about changed notes enter through look(): second versions go to
 * settle() after two delays, and the whole set goes to find(), which has it sorted into a Late
 * away from the main thread. After another delay mend() handles that, and both ways lead to
 * unite() and becameOne(). Jobs work on copies of the lists, and their answers change the members.
 * Since time passes between the steps, later ones look up sessions and moves again.
 */
#include "core/workspace/LateVersions.h"

#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/Rename.h"
#include "base/RightOfWay.h"
#include "core/markdown/LinkVersions.h"
#include "core/notes/CloudConflicts.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NotePaths.h"
#include "core/notes/StateFile.h"
#include "core/notes/SystemFolders.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/NoteLibrary.h"
#include "core/workspace/NoteRewrite.h"
#include "core/workspace/OpenNotes.h"
#include "core/workspace/SecondVersion.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QTimer>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString movesName = u"-moves"_s;

/// Makes links lead again, from whatever time they are.
class Links {
public:
    Links(const RecentMoves &moves, const QString &root, const QList<NoteSummary> &notes) : m_moves(moves), m_root(root), m_notes(notes) {}

    /// Nothing when the text stays as it is.
    std::optional<QString> mended(const QString &text, const QString &note)
    {
        std::optional<QString> mended;
        // Moves are followed one by one, each on the text that the one before has made. The
        // MovedLinks for a move are built when a text first names it and then serve all further
        // notes of this object.
        for (const qsizetype move : m_moves.namedIn(text)) {
            auto links = m_since.find(move);
            if (links == m_since.end())
                links = m_since.insert(move, std::make_shared<MovedLinks>(m_root, m_moves.since(move), m_notes));
            if (const auto followed = (*links)->brought(mended.value_or(text), note, note, MovedLinks::Follow::DeadLinks))
                mended = followed;
        }
        // Where another program moves something, links seem dead until they have followed. Its record is there before, and goes after that;
        // but what was looked up meanwhile is remembered here.
        if (!mended || (m_putOff.isEmpty() && !MoveRecord::isAnyLeft(m_root)))
            return mended;
        // After the first note is put off, so is each later one whose links would change, even if
        // the record has gone by then. With A put off, B gets nothing either, and mend() takes
        // both from putOff() for another try with new Links.
        m_putOff.insert(note);
        return {};
    }
    const QSet<QString> &putOff() const { return m_putOff; }

private:
    const RecentMoves m_moves;
    const QString m_root;
    const QList<NoteSummary> m_notes;
    QHash<qsizetype, std::shared_ptr<MovedLinks>> m_since;
    QSet<QString> m_putOff;
};

/// Whatever folder people work in now, nothing of their notes lies here for long.
void removeOldMoves()
{
    const QDir folder = QFileInfo(StateFile::path({}, movesName)).dir();
    for (const QString &name : folder.entryList({u'*' + movesName}, QDir::Files)) {
        const auto written = FileDates::modified(folder.filePath(name));
        // A file whose date can't be read stays.
        if (written && written->nanoseconds < FileTime::now().nanoseconds - RecentMoves::memory)
            QFile::remove(folder.filePath(name));
    }
}

} // namespace

LateVersions::LateVersions(NoteLibrary &library, OpenNotes &openNotes)
    : m_library(library)
    , m_openNotes(openNotes)
{
    m_queue.async(removeOldMoves);
    connect(&openNotes.links(), &LinkRewriter::follows, this, [this](const QList<FileMover::Moved> &moves) {
        // The answer of open() replaces m_moves, so a move added before it would be lost; until
        // then the addition waits behind an empty job in the same queue. Notes are captured now,
        // as they are at the time of the move, and the root is compared because the folder may
        // have changed while waiting.
        const auto add = [this, moves, root = m_root, notes = m_library.contents()] {
            if (root != m_root)
                return;
            m_moves.add(moves, notes);
            // What had come back there has been moved away again, so typing at that path later
            // means a new note.
            for (const FileMover::Moved &item : moves)
                m_returned.remove(item.from);
            keep();
        };
        m_isRead ? add() : void(m_queue.async([] {}, this, add)); // after what moved before the program ended last time
    });
    connect(&library, &NoteLibrary::loadingChanged, this, [this] { m_library.isLoading() ? open() : lookAround(); });
    connect(&library, &NoteLibrary::lookedThrough, this, &LateVersions::lookAmong); // of what comes with a new folder, nobody tells one by one
}

void LateVersions::open()
{
    // Loading the same folder again must not throw away what is remembered about it.
    if (m_root == m_library.root())
        return;
    m_root = m_library.root();
    m_moves = {};
    m_returned.clear();
    m_isRead = false;
    const auto read = [root = m_root] { return RecentMoves::read(StateFile::read(StateFile::path(root, movesName)).array(), root); };
    m_queue.async(read, this, [this, root = m_root](const RecentMoves &moves) {
        if (root != m_root)
            return;
        m_moves = moves;
        m_isRead = true;
        keep();
        // Loading and reading end in either order. If reading is last, the look at the end of
        // loading had no moves to go by and is repeated here; if loading is last, its signal does
        // it.
        if (!m_library.isLoading())
            lookAround();
    });
}

void LateVersions::keep()
{
    // The list is copied into the job, so later moves can't change it while it is written, and the
    // queue keeps the writes in order. An empty list leaves no file behind.
    m_queue.async([file = StateFile::path(m_root, movesName), moves = m_moves]() mutable {
        if (moves.isEmpty())
            QFile::remove(file);
        else
            StateFile::write(file, QJsonDocument(moves.written()));
    });
}

void LateVersions::othersMoved(const QList<FileMover::Moved> &items)
{
    // Counting visits every item, which is the point: forget() has an effect, and a search that
    // stops at the first hit would leave the others remembered.
    if (std::ranges::count_if(items, [this](const FileMover::Moved &item) { return m_moves.forget(item.to); }) > 0)
        keep();
}

void LateVersions::lookAround()
{
    look(m_moves.places());
    lookAmong(m_library.notes());
}

void LateVersions::lookAmong(const QList<NoteSummary> &notes)
{
    QSet<QString> versions;
    for (const NoteSummary &note : notes) {
        if (CloudConflicts::noteOf(note->path))
            versions.insert(note->path);
    }
    look(versions);
}

QString LateVersions::place(const QString &note) const
{
    const auto moved = m_moves.note(note);
    return moved ? moved->place : QString();
}

void LateVersions::look(QSet<QString> notes)
{
    // The set is emptied before anything runs, so a note that is put off again waits for the next
    // call instead of being lost.
    notes += std::exchange(m_putOff, {});
    // A pair is stored under the file that came back, but a change on either side is a reason to
    // try again. If old/A.md stayed apart from new/A.md, news of new/A.md adds old/A.md here.
    for (const auto &[file, pair] : m_apart.asKeyValueRange()) {
        if (notes.contains(pair.place))
            notes.insert(file);
    }
    for (const QString &version : std::as_const(notes)) {
        const auto note = CloudConflicts::noteOf(version);
        // Each second version gets two tries: with the default times, one after 3 seconds that may
        // not guess and one after 40 seconds that may. If the first has settled it, settle() has
        // to cope with a version that is no longer there.
        for (const auto wait : note ? QList{arrival, patience} : QList<std::chrono::milliseconds>())
            QTimer::singleShot(wait, this, [=, this] { m_openNotes.links().whenSettled([=, this] { settle(version, *note, wait == patience); }); });
    }
    if (!notes.isEmpty())
        m_openNotes.links().whenSettled([this, notes] { find(notes); }); // the drive may tell of a move before those who did it
}

void LateVersions::find(QSet<QString> notes)
{
    if (m_moves.isEmpty())
        return;
    const auto found = [this](const Late &late) {
        if (late.isEmpty())
            return;
        if (std::ranges::count_if(late.wanted, [this](const QString &note) { return m_moves.forget(note); }) > 0)
            keep();
        // Noted at once, though mended only after the delay. If the drive tells of a note twice
        // within that time, the first mend() takes it out of the set and the second passes over
        // it.
        m_linking += late.linking;
        for (const QString &file : late.returned.keys()) {
            if (!session(file)) // else somebody may just have made another note there
                m_returned.insert(file);
        }
        QTimer::singleShot(arrival, this, [this, late] {
            // Nothing is held up meanwhile: whoever wants to end the program waits for what moves. Only files that are as they were are written.
            m_openNotes.links().whenSettled([this, late] { mend(late); });
        });
    };
    // Every open note is checked for being a new one, but only those asked about are read. These
    // are taken out of the set and read as work of their session; the rest goes to the queue.
    for (DocumentSession *session : m_openNotes.all()) {
        const QString note = session->file();
        forgetIfNew(*session);
        if (notes.remove(note)) // while it isn't being saved, it is known what was written here
            session->afterWork([this, session, note, found] { session->work(finding({note}), found); });
    }
    m_queue.async(finding(notes), this, found);
}

/// Somebody has made another note where one of ours had been.
void LateVersions::forgetIfNew(const DocumentSession &session)
{
    // forget() stands last because it changes the list: it may run only for a note that was edited
    // here and that no other computer brought back.
    if (session.editedSinceOpen() && !m_returned.contains(session.file()) && m_moves.forget(session.file()))
        keep();
}

std::function<LateVersions::Late()> LateVersions::finding(const QSet<QString> &notes) const
{
    // Copies of all that is needed, taken when the function is made, let it run in the queue or in
    // a session's work without touching members.
    return [notes, moves = m_moves, apart = m_apart, written = m_openNotes.written()] {
        Late late;
        for (const QString &note : notes) {
            giveWay();
            const auto stamp = FileDates::stamp(note);
            const auto moved = stamp ? moves.note(note) : std::nullopt;
            if (moved && FileNames::isTaken(moved->place)) {
                // Both files are as they were when uniting them led to nothing, so another try
                // would end the same way. A new stamp on either one makes the pairs differ, and
                // the note is looked at again.
                if (apart.value(note) == Pair{moved->place, stamp, FileDates::stamp(moved->place)})
                    continue;
                const auto here = written.in(moved->place);
                if (ReturnedNote{note, *moved, here ? here->source : QString()}.isWanted())
                    late.wanted.insert(note); // whoever writes on there goes on with it there
                else
                    late.returned.insert(note, *stamp);
                // No search for old links here: a returned note gets its links mended while it is
                // united.
                continue;
            }
            const auto file = stamp ? NoteFile::read(note) : std::nullopt;
            if (!file)
                continue;
            // What people write here may well name what isn't there yet.
            const auto here = written.find(file->text);
            if (!(here && here->isTyped) && !moves.namedIn(file->text).isEmpty())
                late.linking.insert(note);
        }
        return late;
    };
}

void LateVersions::mend(const Late &late)
{
    const auto isHere = [this](const QString &note) { return NotePaths::isWithin(note, m_library.root()); }; // else the folder was left meanwhile
    for (const auto &[file, stamp] : late.returned.asKeyValueRange()) {
        if (const DocumentSession *const open = session(file))
            forgetIfNew(*open);
        // The list may have changed during the delay, also through forgetIfNew() just above, so
        // the move is looked up anew.
        const auto known = m_moves.note(file); // unless another one was moved there
        if (!known || !isHere(file))
            continue;
        const auto written = m_openNotes.written().in(known->place);
        const ReturnedNote note{file, *known, written ? written->source : QString(), m_library.templates()};
        // The links are built inside the job, and only from the moves since this note's own. The
        // stamp from finding() goes along, so that unite() leaves a file alone that has changed
        // since.
        unite(file, known->place, [note, moves = m_moves, root = m_library.root(), all = m_library.notes()] { return note.unite(MovedLinks(root, moves.since(note.known.move), all)); }, stamp);
    }
    QHash<QString, std::optional<FileTime>> closed; // with the dates when they were made
    QStringList open;
    for (const QString &note : late.linking) {
        if (!m_linking.remove(note))
            continue; // done, and what somebody has written in it since stays
        const NoteSummary *const known = m_library.note(note);
        if (session(note))
            open.append(note);
        else if (isHere(note))
            closed.insert(note, known ? std::optional((*known)->created) : std::nullopt);
    }
    struct Mended {
        QHash<QString, std::pair<QString, QString>> texts = {}; ///< of open notes, as the files say, and mended
        QSet<QString> putOff = {};
    };
    // One Links serves closed and open notes alike, so a note put off among the closed ones also
    // holds back the open ones. Closed notes are written here; for open ones only the texts before
    // and after are brought back, as their sessions belong to the main thread.
    const auto work = [closed, open, moves = m_moves, root = m_library.root(), all = m_library.notes()] {
        Links links(moves, root, all);
        for (const auto &[note, created] : closed.asKeyValueRange()) {
            const auto written = NoteRewrite::closedNote(note, [&](const QString &text, bool) { return links.mended(text, note); }, created);
            if (!written)
                qWarning().noquote() << "Can't mend links:" << note << written.error().text();
        }
        Mended result;
        for (const QString &note : open) {
            const auto file = NoteFile::read(note);
            if (const auto mended = file ? links.mended(file->text, note) : std::nullopt)
                result.texts.insert(note, {file->text, *mended});
        }
        result.putOff = links.putOff();
        return result;
    };
    m_queue.async(work, this, [this](const Mended &mended) {
        m_putOff += mended.putOff;
        for (const auto &[note, text] : mended.texts.asKeyValueRange()) {
            DocumentSession *const session = this->session(note);
            if (!session)
                continue;
            // The shown text may have gone on since the file was read, so the mended text can't
            // simply replace it. The text as read serves as the common base, and an unchanged
            // result counts as no change.
            const auto change = [text = text](const QString &shown) {
                const auto mended = LinkVersions::merged(shown, text.first, text.second);
                return mended == shown ? std::nullopt : mended;
            };
            // What the drive has brought is taken in first, and the change waits for that work, so
            // that it applies to the newer text.
            session->reloadIfChangedOnDisk();
            session->afterWork([this, session, note, change] {
                m_linking.remove(note); // it was found again meanwhile, as it was
                NoteRewrite::openNote(*session, change, {}, [] {});
            });
        }
    });
}

DocumentSession *LateVersions::session(const QString &note) const
{
    const QList<DocumentSession *> open = m_openNotes.all();
    const auto session = std::ranges::find(open, note, &DocumentSession::file);
    return session == open.end() ? nullptr : *session;
}

void LateVersions::settle(const QString &version, const QString &note, bool mayGuess)
{
    // A version of old/A.md belongs to new/A.md if the note was moved there, but to old/A.md if
    // the library has a note at that path again.
    const auto moved = m_library.note(note) ? std::nullopt : m_moves.note(note); // unless there is another one by now
    const QString place = moved ? moved->place : note;
    const NoteSummary *const known = m_library.note(place);
    const DocumentSession *const open = session(version);
    if (!NotePaths::isWithin(version, m_library.root()) || (open && open->editedSinceOpen())) // somebody goes on with it
        return;
    if (SystemFolders::contains(SystemFolders::trash, NotePaths::relative(place, m_library.root()))) { // this version may be all that somebody kept
        // The version isn't joined with the note in the trash; it takes the free name where that
        // note was. If the name is taken after all, renaming fails and the version stays as it is.
        if (moved)
            unite(version, note, [version, note] { return renameWithoutReplacing(version, note) == 0 ? std::optional(note) : std::nullopt; });
        return;
    }
    if (!known)
        return;
    // The job may outlive this object, so it uses `this` only on the main thread and under the
    // guard of `here`. Links that are put off count as unchanged, and a null text means there is
    // nothing to tell the open notes.
    unite(version, place, [second = SecondVersion{version, place, (*known)->created, m_openNotes.written(), mayGuess}, this, here = QPointer<QObject>(this), moves = m_moves, root = m_library.root(), all = m_library.notes()] {
        Links links(moves, root, all);
        const auto [isOne, text, from] = second.unite([&](const QString &text) { return links.mended(text, second.note).value_or(text); });
        if (!text.isNull())
            SerialQueue::onMainThread(here, [this, note = second.note, text = text, from = from] { m_openNotes.joined(note, text, from); });
        return isOne ? std::optional(second.note) : std::nullopt;
    });
}

void LateVersions::unite(const QString &file, const QString &place, const std::function<std::optional<QString>()> &work, const std::optional<FileDates::Stamp> &seen)
{
    const auto isWritten = [](const DocumentSession *open) { return open && (open->isDirty() || open->hasUnsavedProblem() || open->editor().isComposingText()); };
    DocumentSession *const here = session(file), *const there = session(place);
    // While somebody writes in either note, nothing is touched and the file waits for the next
    // look(). If both are open, the one at the place must also be idle, because its file is lent
    // out below.
    if (isWritten(here) || isWritten(there) || (here && there && there->isAtWork())) {
        m_putOff.insert(file);
        return;
    }
    struct Attempt {
        Pair pair;
        std::optional<QString> now;
        QString text = {}; ///< there, unless the other one was a copy: of those, `settle` tells
    };
    const auto attempt = [file, place, work, seen] {
        // Stamps are taken before the work, so a write during it makes them differ from the files
        // later. If the file isn't the one seen, the empty answer holds no stamps and thus isn't
        // remembered in m_apart either.
        const Pair pair{place, FileDates::stamp(file), FileDates::stamp(place)};
        if (seen && pair.file != seen)
            return Attempt{}; // another one may just have been moved there
        const auto now = work();
        const auto note = now && !CloudConflicts::noteOf(file) ? NoteFile::read(*now) : std::nullopt;
        return Attempt{pair, now, note ? note->text : QString()};
    };
    // With both open, the work runs in the session of the file, so the other one has to be kept
    // from saving. The outer pointer lets `then` give the loan back at once, however many copies
    // of the function are still around.
    const auto loan = std::make_shared<std::shared_ptr<void>>(here && there ? there->lendFile() : nullptr); // nobody saves there meanwhile
    const auto then = [this, file, place, loan](const Attempt &attempt) {
        loan->reset();
        m_apart.remove(file);
        if (const auto written = m_openNotes.written().in(place); written && !attempt.text.isNull() && attempt.text != written->text)
            m_openNotes.joined(*attempt.now, attempt.text, written->text);
        // The result may lie at either path; the other one is gone. With file old/A.md and place
        // new/A.md, a result of old/A.md means that new/A.md has gone.
        if (attempt.now)
            becameOne(*attempt.now == file ? place : file, *attempt.now);
        else if (attempt.pair.file && attempt.pair.note && !CloudConflicts::noteOf(file)) // else the drive may have failed, or somebody has to choose
            m_apart.insert(file, attempt.pair);
        m_library.reread({file, place});
    };
    if (DocumentSession *const open = here ? here : there)
        open->work(attempt, [this, then, file, place](const Attempt &attempt) {
            then(attempt);
            // Sessions are looked up again after `then`, because becameOne() may have changed
            // which file they belong to.
            for (const QString &note : {file, place}) {
                if (DocumentSession *const open = session(note))
                    open->reloadIfChangedOnDisk();
            }
        });
    else
        m_queue.async(attempt, this, then);
}

void LateVersions::becameOne(const QString &gone, const QString &now)
{
    m_returned.remove(gone);
    // A remembered move away from this path would make the note look like one that had come back.
    if (m_moves.forget(now)) // what had this place before
        keep();
    m_openNotes.moved(gone, now, {});
    if (CloudConflicts::noteOf(gone)) {
        emit m_openNotes.noteMoved(gone, now); // the list shows which one is open
        return;
    }
    if (SystemFolders::isPutAway(gone, m_root))
        return;
    emit m_library.movedElsewhere({{gone, now}}); // pins and links may have followed to there
    // This also emits `follows`, so the constructor's handler adds the step to m_moves, and later
    // arrivals at the gone path are led on from there.
    m_openNotes.links().follow({{gone, now}}, {});
}
