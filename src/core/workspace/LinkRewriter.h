#pragma once

#include "base/Answer.h"
#include "base/FolderLock.h"
#include "base/NextLook.h"
#include "base/SerialQueue.h"
#include "core/session/NoteEditorHandle.h"
#include "core/workspace/LinkRun.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QList>
#include <QObject>
#include <QPointer>
#include <QSet>
#include <QTimer>

#include <functional>
#include <memory>

class DocumentSession;
class MoveRecord;
class NoteLibrary;

/// Rewrites the links of all notes after something was moved or renamed, in the background.
///
/// The files of open notes belong to their sessions: there the links change in the text, at once. While links follow, nothing
/// else is moved, neither here nor by another running program: it would be looked for where it no longer is.
class LinkRewriter : public QObject {
    Q_OBJECT
public:
    /// `library` lives longer. `openNotes` answers the sessions that are open now.
    LinkRewriter(NoteLibrary &library, std::function<QList<DocumentSession *>()> openNotes, QObject *parent = nullptr);
    ~LinkRewriter() override;

    /// Whoever holds it may move things. Once nobody does, and all links have followed, the next one gets it.
    using Turn = std::shared_ptr<void>;
    /// Calls `move` once all links have followed whatever moved before: at once, or later.
    void whenReady(std::function<void(const Turn &turn)> move);
    /// Whether somebody holds it.
    bool isMoving() const { return !m_turn.expired(); }
    /// Calls `then` once nothing is being moved and all links have followed: mostly at once.
    void whenSettled(const std::function<void()> &then);
    /// The items have moved already, and open notes know it. `record` tells of them until all is done; it may be missing.
    void follow(const QList<FileMover::Moved> &moves, std::shared_ptr<MoveRecord> record);
    /// Finishes what was left undone in this workspace: the disk was full, or the program ended.
    void resume();
    /// Waits until all links are rewritten, those in open notes included. False when a drive takes too long for whoever wants to end the
    /// program: the records keep what is left to do.
    bool finish();

signals:
    /// This program has moved these; `to` is empty for what it deleted for good. The library still has the notes as they were named before.
    void follows(const QList<FileMover::Moved> &moves);
    /// Another program has been moving things in this folder for some seconds; soon nobody waits for it any more.
    void waitsForOthers();
    /// The links in these notes should have followed, but the files can't be written, or belong to somebody else.
    void notesLeft(const QStringList &files);
    /// A note was renamed, but somebody has typed another title since then.
    void titleStayed(DocumentSession &session);

private:
    struct Run;
    struct Taken;
    using Change = NoteEditorHandle::Change;
    struct Past;

    bool isAtWork() const;
    /// Until it has done what it was asked for. False when that takes longer: then records stay.
    bool waitForQueue(const QDeadlineTimer &patience);
    void next();
    /// The queue does the work; `then` gets the answer, after all that were asked for before.
    template <typename Work, typename Then> void ask(Work work, Then then);
    /// The same, but what is there at once is waited for.
    template <typename Work, typename Then> void prepare(Work work, Then then);
    OpenTexts openTexts() const;
    void takeFolder();
    bool hasWaitedEnough() const;
    void folderTaken(Taken taken);
    bool isSaving() const;
    /// As long as somebody holds this, an open note is being saved: the record stays, and nothing else is moved.
    std::shared_ptr<void> saving(const Run &run);
    void save(DocumentSession &session, const Run &run);
    /// Rewrites the file of an open note as if it weren't open, while its session does nothing else with it. `left`: what the text in
    /// the editor still needs, should it have changed by then.
    void followInFile(DocumentSession &session, const std::shared_ptr<Run> &run, const std::shared_ptr<MoveRecord> &record,
                      const std::shared_ptr<void> &saving, const Change &left);
    /// Changes an open note, and saves it.
    void change(DocumentSession &session, const Change &change, const std::shared_ptr<Run> &run);
    /// What becomes of an open text, without asking the drive: links that nobody has looked up yet follow a moment later.
    Change followed(DocumentSession &session, const std::shared_ptr<Run> &run, MovedLinks::Follow left);
    void lookUp(DocumentSession &session, const QString &text, const std::shared_ptr<Run> &run);
    /// Does what is left in an open note.
    void catchUp(DocumentSession &session, const std::shared_ptr<Run> &run, MovedLinks::Follow left = MovedLinks::Follow::DeadLinks);
    /// What undo brings back in an open note was written before these moves, and perhaps others later.
    Change later(DocumentSession &session, const Run &run);
    std::optional<QString> broughtBack(DocumentSession &session, const std::shared_ptr<Past> &first, const QString &text);
    /// The list shows what a renamed note says, and others may have many links that have to be looked up: it comes first.
    void beginWith(const QString &renamed, const std::shared_ptr<Run> &run, const OpenText &text);
    void start(const std::shared_ptr<Run> &run);
    void follow(DocumentSession &session, const std::shared_ptr<Run> &run);
    void end(const std::shared_ptr<Run> &run);
    void settle(const std::shared_ptr<Run> &run);
    /// For notes that were opened meanwhile.
    void settle(DocumentSession &session, const std::shared_ptr<Run> &run);

    NoteLibrary &m_library;
    const std::function<QList<DocumentSession *>()> m_openNotes;
    QList<Answer> m_prepared; ///< what has to be known before runs can start
    QList<std::shared_ptr<Run>> m_runs; ///< that haven't ended
    QList<std::weak_ptr<MoveRecord>> m_records; ///< of all that still follows
    bool m_isGivenUp = false; ///< somebody has waited long enough for it
    QList<std::weak_ptr<void>> m_savings; ///< of open notes, while they last
    QList<std::function<void(const Turn &)>> m_waiting;
    std::weak_ptr<void> m_turn;
    std::optional<FolderLock> m_folder; ///< for this one among all programs with it
    QTimer m_folderTimer;
    NextLook m_nextTry; ///< for links in files that couldn't be written
    QElapsedTimer m_sinceAsked; ///< for the folder, while another program has it
    bool m_isBlocked = false;   ///< and the user knows it
    /// What has moved, one after the other, for texts that undo brings back. Each lasts as long as somebody can undo what was
    /// written before.
    struct Past {
        QList<FileMover::Moved> moves;
        NewTitle title;
        std::shared_ptr<Past> next = {};
    };
    std::shared_ptr<Past> m_latest;
    /// Notes whose summaries may still tell of their links as they were. Only the queue touches them.
    std::shared_ptr<QSet<QString>> m_changed;
    SerialQueue m_queue{QStringLiteral("LinkRewriter")};
};
