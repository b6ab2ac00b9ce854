#pragma once

#include "base/FileError.h"
#include "base/FileTime.h"
#include "base/FileVersion.h"
#include "core/notes/NoteEncoding.h"
#include "core/session/FileWork.h"
#include "core/session/LostNote.h"
#include "core/session/NoteEditorFactory.h"
#include "core/session/NoteOutline.h"
#include "core/session/NoteSave.h"
#include "core/session/NoteTitle.h"
#include "core/session/PreservedCopy.h"
#include "core/session/UnsavedText.h"

#include <QDeadlineTimer>
#include <QObject>
#include <QPointer>
#include <QString>
#include <QTimer>

#include <functional>
#include <memory>
#include <optional>

/// A note's file as it was when it was last read or written here.
struct KnownFile {
    QString text;
    std::optional<FileTime> modified;
    /// Tells whether the file is worth reading again. None, or an older one than the text's, when somebody may have written
    /// meanwhile: then the next look reads it, and meets what is new.
    std::optional<FileVersion> version;
    NoteEncoding encoding = {};
    /// What the file may hold still, where the program itself should have changed it and perhaps couldn't.
    QStringList earlierTexts = {};
};

/// An open note file with its editor: it saves by itself, and no text is ever lost to a change from outside.
///
/// Lives on the main thread. But for opening, the file is read and written in the background; whoever moves, deletes or rewrites it
/// calls `finishWork` first, or does it in `afterWork`. A signal comes only when the value really changed.
class DocumentSession : public QObject {
    Q_OBJECT
public:
    /// Why nothing is written into the file until somebody decides. The text is kept elsewhere as long.
    enum class Conflict {
        ChangedElsewhere, ///< the file holds a text that this session has never seen
        Missing,          ///< the file is gone
        OldEncoding,      ///< nothing says in which encoding the file is written: as UTF-8 some letters may be others for good
    };

    /// For a drive that is silent while something is opened.
    static inline std::chrono::milliseconds patience = std::chrono::seconds(30);
    /// `showsFileNameTitle`: a note of the workspace, whose title line stands for its file's name.
    static FileResult<std::unique_ptr<DocumentSession>> open(const QString &file, bool showsFileNameTitle,
                                                             const NoteEditorFactory &factory);
    /// A note that has no file yet. That is made in the background, and may get another name.
    static std::unique_ptr<DocumentSession> create(const QString &file, const QString &text, const NoteEditorFactory &factory);
    /// Doesn't save: see `saveOrPreserve`.
    ~DocumentSession() override;
    /// All that live, of notes and other files.
    static const QList<DocumentSession *> &all();

    const QString &file() const { return m_file; }
    bool showsFileNameTitle() const { return m_showsFileNameTitle; }
    /// The note as it would be saved, without what an input method is still composing.
    QString text() const;
    NoteEditorHandle &editor() const { return *m_editor; }
    NoteOutline &outline() { return m_outline; }
    /// Filled by whoever opened the session.
    EditorSources &sources() { return m_sources; }
    EditorRequests &requests() { return m_requests; }

    // Saving.
    bool isDirty() const { return m_isDirty; }
    /// The last save failed; it is tried again every few seconds.
    bool saveFailed() const { return m_saveFailed && !m_conflict; }
    bool hasUnsavedProblem() const { return m_saveFailed || m_conflict; }
    /// Why the file can't be written: what the last save met, or before the first one what the file's rights say.
    const std::optional<FileError> &obstacle() const { return m_obstacle; }
    /// The disk has been silent for a while. The text is kept elsewhere as long.
    bool isHeldUp() const { return m_isHeldUp; }
    std::optional<Conflict> conflict() const { return m_conflict; }
    /// The version that the conflict is about; none when the file is gone.
    const std::optional<QByteArray> &theirs() const { return m_theirs; }
    const KnownFile &known() const { return m_known; }
    /// How often another version of the file has taken the place of this text.
    int versionsTaken() const { return m_versionsTaken; }
    bool editedSinceOpen() const { return m_editedSinceOpen; }
    /// The note was made just now: the program may name it, as if somebody had written in it.
    void setNew() { m_editedSinceOpen = true; }
    /// A note that lies near a new one, on the same disk.
    void setNearby(const std::optional<NearbyFile> &nearby) { m_nearby = nearby; }
    /// Begins to save what changed. `modified`: the date that the file shall bear then, unless the user goes on writing before.
    void saveNow(std::optional<FileTime> modified = {});
    /// Goes on with what was written here before and never saved, as if it were typed now.
    void resume(const QString &text);
    /// The user's choice in a conflict: the text here takes the place of `theirs`, as it was when he was asked, or makes the file
    /// anew. Any other version is a new conflict.
    void overwrite(const std::optional<QByteArray> &theirs);
    /// Its file is still to be made.
    bool isNew() const { return m_isNew; }
    /// Its file is being written, looked at, or lent.
    bool isAtWork() const { return m_work.isBusy(); }
    /// Waits for what has begun, and takes in its result. Whoever has borrowed the file isn't waited for.
    void finishWork();
    /// Calls `then` once nothing is done with the file: at once, or when the present work has ended, and what was asked for before.
    /// It may delete the session; what else waited is dropped then.
    void afterWork(std::function<void()> then) { m_work.after(std::move(then)); }
    /// Only while nothing is done with the file: as long as somebody holds the answer, the file is his to move, and nothing is saved.
    std::shared_ptr<void> lendFile() { return m_work.lend(); }
    /// Does something else with the file, in the background: nobody saves meanwhile. `then` gets the answer while the session lives.
    template <typename Work, typename Then> void work(Work work, Then then)
    {
        afterWork([this, work, then] { m_work.start(work, then); });
    }
    /// For a note that is about to be deleted: what isn't saved yet never will be. Ask for `file` only after this.
    void cancelPendingSave();

    /// Keeps what isn't saved safe at once, without asking the note's disk. False when that failed.
    bool keepSafe();
    /// After it, a text that isn't saved yet is kept elsewhere.
    static constexpr std::chrono::seconds silence{3};
    /// The same after that time, also when the main thread is held up until then: whoever isn't calls it off.
    SerialQueue::Work keepSafeLater();
    const UnsavedText &unsaved() const { return m_unsaved; }

    /// Tries to save, and else keeps the text where `preserveUnsaved` does, in the background. `then` may close the session.
    void putAway(const std::function<void()> &then);
    /// Nobody has written since that ended, so that `preserveUnsaved` waits for no disk.
    bool isPutAway() const;

    // Before the session goes. Both wait for the disk.
    /// Saves, with the links of files that are still being copied, or else keeps the text elsewhere. False when it is nowhere but
    /// here.
    bool saveOrPreserve();
    /// After a failed save or in a conflict, leaves the text in a copy beside the note, or else for the next start. False when
    /// that failed too.
    bool preserveUnsaved();
    /// Why the text is nowhere but here when that failed.
    FileError whyUnsafe() const { return m_obstacle.value_or(FileError{m_unsaved.finish(), m_file}); }

    // The file changed.
    /// Takes in what the file holds if it changed and nothing is unsaved here.
    void reloadIfChangedOnDisk();
    /// The program itself rewrote the file to this text; nothing happens while something is unsaved here. `modified` is the
    /// date that writing answered.
    void syncWithDisk(const QString &diskText, std::optional<FileTime> modified = {});
    /// The user's choice to give up the text here for the file's. It can be undone.
    void resolveConflictUsingDisk();
    using Change = NoteEditorHandle::Change;
    /// After the program changed something in the note's file: the same change for a text that isn't there yet. `again`: for
    /// whatever undo brings back.
    void changeUnsaved(const Change &change, const Change &again = {});
    /// The program itself rewrote what the file held when it was last read here. What isn't saved yet changes alike.
    void takeRewritten(const QString &diskText, FileTime modified, const Change &change);

    // Names and places.
    /// Whether the file's name says what the title says, so that it follows further changes of the title.
    bool followsTitle() const { return m_followsTitle; }
    void setFollowsTitle(bool follows) { m_followsTitle = follows; }
    bool isEditingTitle() const { return m_title.isBeingEdited(); }
    /// Gives a note that is still untitled the title that its first line suggests.
    void titleFromFirstLineIfUntitled();
    /// The workspace moved or renamed the file.
    void didMove(const QString &newFile);
    /// To find the file when it is missing.
    LostNote lost() const { return {m_file, m_place.reference, knownTexts(), m_isDirty}; }
    /// Goes on with a file that somebody else moved.
    void follow(const QString &newFile);

    /// When the file is gone at the time of saving, it is looked for below `root`. `follow` gets the place, and answers whether it
    /// went on there.
    struct Search {
        QString root;
        std::function<bool(const QString &file)> follow = {};
    };
    void setSearch(const Search &search) { m_search = search; }
    /// Answers when the note was made, for a file that doesn't say it.
    void setCreation(const std::function<std::optional<FileTime>()> &creation) { m_creation = creation; }
    std::optional<FileTime> creationDate() const { return m_creation ? m_creation() : std::nullopt; }
    /// Answers what the text here and another's, that the file holds now, say together. Nothing when somebody has to choose.
    using Join = std::function<std::optional<QString>(const QString &here, const QString &theirs)>;
    void setJoin(const Join &join) { m_join = join; }

signals:
    void fileChanged();
    void savingChanged();
    /// Or `obstacle`.
    void saveFailedChanged();
    void conflictChanged();
    /// The date in `known`.
    void lastModifiedChanged();

    /// The file of a new note was made. `wanted`: the name that it should have had.
    void created(const QString &wanted);
    /// It can't be made now; that is tried again.
    void notCreated(const FileError &error);
    /// The file was written. `replaced`: what it said before.
    void saved(const QString &replaced);
    /// The text is the file's again, though nobody wrote: it was read anew, what was typed is gone, or the program changed both.
    void broughtBack();
    /// The text changed; at most ten times a second while somebody types.
    void liveChanged();
    /// The user is done with the title: the file shall be saved and renamed.
    void titleCommitted();

private:
    DocumentSession(const QString &file, bool showsFileNameTitle, const KnownFile &known, const FilePlace &place,
                    const NoteEditorFactory &factory);
    void makeEditor(const QString &text);
    NoteEditorEvents editorEvents();

    void textChanged();
    bool hasUnsavedText() const;
    /// The file can't take the text yet: the last save met an obstacle, another version, or a word that is still being composed.
    bool isPutOff() const { return hasUnsavedProblem() || m_retryTimer.isActive(); }
    void startSaving(NoteSave save);
    void saveIfAsked();
    /// Before all else that waits.
    void saveNext();
    /// Of the text as it is now.
    NoteSave save() const;
    bool isWorthACopy() const;
    using Copy = std::optional<PreservedCopy::Copy>;
    /// Writes the text into a copy beside the note, if it may lie there: for any thread.
    std::function<Copy()> copyingBeside() const;
    bool isCopyThere() const;
    /// What the file may hold as long as nobody else has written it.
    QStringList knownTexts() const { return QStringList{m_known.text} + m_known.earlierTexts; }
    SerialQueue::Work keepCopy(std::chrono::milliseconds delay = {});
    /// After any change of the text or its place, while the file can't take it.
    void keepUnsaved();
    void saveEnded(const NoteSave &save, const NoteSave::Result &result);
    void written(const NoteSave &save, const NoteSave::Result &result);
    void failed(const FileError &error);
    void fileMissing();
    /// Whether another version in the file is no conflict: nobody has typed here, or only links have followed there.
    bool takeTheirs(const QByteArray &theirs);
    /// What both versions say together: where only links have followed there, or as `setJoin` says.
    std::optional<QString> joined(const QString &theirs) const;
    void nothingToSave();
    void stopTimers();
    void changeText(const Change &change, const Change &again = {});
    QString shown(const QString &diskText) const;
    struct Look;
    void looked(const Look &look);
    void takeIn(const KnownFile &file);
    void placeAt(const QString &newFile);
    void adoptFollowing();

    void setObstacle(const std::optional<FileError> &obstacle, bool saveFailed);
    void setConflict(std::optional<Conflict> conflict);
    void setLastModified(std::optional<FileTime> date);

    QString m_file;
    const bool m_showsFileNameTitle;
    const NoteEditorFactory m_factory;
    EditorSources m_sources;
    EditorRequests m_requests;
    std::unique_ptr<NoteEditorHandle> m_editor;
    NoteOutline m_outline;
    NoteTitle m_title;

    KnownFile m_known;
    QString m_savedText; ///< the known text as the editor shows it
    FilePlace m_place;
    Search m_search;
    std::function<std::optional<FileTime>()> m_creation;
    Join m_join;
    bool m_isNew = false; ///< its file is still to be made
    bool m_isDirty = false;
    bool m_saveFailed = false;
    std::optional<FileError> m_obstacle;
    bool m_isHeldUp = false;
    std::optional<Conflict> m_conflict;
    std::optional<QByteArray> m_theirs;
    UnsavedText m_unsaved;
    std::optional<NearbyFile> m_nearby;
    bool m_editedSinceOpen = false;
    bool m_followsTitle = true;

    bool m_isAskedAgain = false; ///< to save, while something was done with the file
    std::optional<FileTime> m_nextDate; ///< for the file, when it is saved next
    quint64 m_edits = 0;
    int m_versionsTaken = 0;
    quint64 m_savingEdits = 0;
    QString m_savingText;
    std::optional<quint64> m_putAway; ///< the edits until then
    Copy m_copy; ///< the last one beside the note
    QTimer m_saveTimer;
    QDeadlineTimer m_latestSave; ///< for the first letter that isn't saved
    QTimer m_retryTimer;
    QTimer m_silenceTimer; ///< since a text should have been saved
    QTimer m_liveTimer;
    FileWork m_work; ///< goes first, and ends before anything else goes
};
