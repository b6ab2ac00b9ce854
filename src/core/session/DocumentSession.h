#pragma once

#include "base/FileError.h"
#include "base/FileReference.h"
#include "base/FileTime.h"
#include "base/FileVersion.h"
#include "core/session/NoteEditorFactory.h"
#include "core/session/NoteOutline.h"
#include "core/session/NoteSaver.h"
#include "core/session/NoteTitle.h"
#include "core/session/PreservedCopy.h"

#include <QDeadlineTimer>
#include <QObject>
#include <QString>
#include <QTimer>

#include <functional>
#include <memory>
#include <optional>

struct NoteFile;

/// A note's file as it was when it was last read or written here.
struct KnownFile {
    QString text;
    std::optional<FileTime> modified;
    /// Tells whether the file is worth reading again. None, or an older one than the text's, when somebody may have written
    /// meanwhile: then the next look reads it, and meets what is new.
    std::optional<FileVersion> version;
};

/// An open note file with its editor: it saves by itself, and no text is ever lost to a change from outside.
///
/// Lives on the main thread. Files are written in the background; whoever moves, deletes or rewrites the note's file calls
/// `finishSaving` first, or does it in `afterSaving`. A signal comes only when the value really changed.
class DocumentSession : public QObject {
    Q_OBJECT
public:
    /// Why nothing is written into the file until somebody decides. The text is kept in a copy as long.
    enum class Conflict {
        ChangedElsewhere, ///< the file holds a text that this session has never seen
        Missing,          ///< the file is gone
    };

    /// `showsFileNameTitle`: a note of the workspace, whose title line stands for its file's name.
    static FileResult<std::unique_ptr<DocumentSession>> open(const QString &file, bool showsFileNameTitle,
                                                             const NoteEditorFactory &factory);
    /// Doesn't save: see `saveOrPreserve`.
    ~DocumentSession() override;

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
    bool saveFailed() const { return m_saveFailed; }
    std::optional<Conflict> conflict() const { return m_conflict; }
    /// Where the text is kept meanwhile; empty when it isn't.
    const QString &copy() const { return m_copy.file(); }
    const KnownFile &known() const { return m_known; }
    bool editedSinceOpen() const { return m_editedSinceOpen; }
    /// Begins to save what changed. `overwrite`: in place of the version that the file holds now, or as a new file when it is
    /// gone. What comes later is a new conflict.
    void saveNow(bool overwrite = false);
    bool isSaving() const { return m_saver.isRunning(); }
    /// Waits for a save that has begun, and takes in its result.
    void finishSaving();
    /// Calls `then` once no save is under way: at once, or when the present one has ended. It may delete the session; what
    /// else waited is dropped then.
    void afterSaving(std::function<void()> then);
    /// For a note that is about to be deleted: what isn't saved yet never will be. Ask for `file` only after this.
    void cancelPendingSave();

    // Before the session goes. Both wait for the disk.
    /// Saves, or else keeps a copy beside the note. False when the text is nowhere but here.
    bool saveOrPreserve();
    /// After a failed save or in a conflict, writes the text into a copy. False when that failed too.
    bool preserveUnsaved(PreservedCopy::Place place = PreservedCopy::Place::BesideNote);

    // The file changed.
    /// Reads the file again if it changed and nothing is unsaved here.
    void reloadIfChangedOnDisk();
    /// The program itself rewrote the file to this text; nothing happens while something is unsaved here. `modified` is the
    /// date that writing answered.
    void syncWithDisk(const QString &diskText, std::optional<FileTime> modified = {});
    /// The user's choice to give up the text here for the file's.
    void resolveConflictUsingDisk();
    /// Answers nothing when it finds nothing to change.
    using Change = std::function<std::optional<QString>(const QString &text)>;
    /// After the program changed something in the note's file: the same change for a text that isn't there yet.
    void changeUnsaved(const Change &change);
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
    const std::optional<FileReference> &reference() const { return m_reference; }
    /// Where the missing file lies now, if it is still below `root`.
    std::optional<QString> movedFile(const QString &root) const;
    /// Goes on with a file that somebody else moved.
    void follow(const QString &newFile);

    /// Asked when the file is gone at the time of saving: true when it was found and `follow` was called.
    std::function<bool(DocumentSession &)> onFileMissing;

signals:
    void fileChanged();
    void dirtyChanged();
    void savingChanged();
    void saveFailedChanged();
    void conflictChanged();
    /// The date in `known`.
    void lastModifiedChanged();

    /// The file was written.
    void saved();
    /// The text is the file's again, though nothing was written: it was read anew, or what was typed is gone.
    void broughtBack();
    /// The text changed; at most ten times a second while somebody types.
    void liveChanged();
    /// The user is done with the title: the file shall be saved and renamed.
    void titleCommitted();

private:
    DocumentSession(const QString &file, bool showsFileNameTitle, const NoteFile &note, const std::optional<FileVersion> &version,
                    const NoteEditorFactory &factory);
    void makeEditor(const QString &text);
    NoteEditorEvents editorEvents();

    void textChanged();
    bool hasUnsavedText() const;
    void saveEnded(const NoteSave &save, const NoteSave::Result &result);
    void written(const NoteSave &save, const NoteSave::Result &result);
    void failed(const FileError &error);
    void fileMissing();
    void nothingToSave();
    void stopTimers();
    void changeText(const Change &change);
    void takeIn(const KnownFile &file);
    void adoptFollowing();

    void setDirty(bool dirty);
    void setSaveFailed(bool failed);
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
    std::optional<FileReference> m_reference;
    bool m_isDirty = false;
    bool m_saveFailed = false;
    std::optional<Conflict> m_conflict;
    PreservedCopy m_copy;
    bool m_editedSinceOpen = false;
    bool m_followsTitle = true;

    bool m_isAskedAgain = false; ///< to save, while a save was running
    bool m_bringsBack = false;   ///< then, too: to make a missing file anew
    quint64 m_edits = 0;
    quint64 m_savingEdits = 0;
    QList<std::function<void()>> m_afterSaving;
    QTimer m_saveTimer;
    QDeadlineTimer m_latestSave; ///< for the first letter that isn't saved
    QTimer m_retryTimer;
    QTimer m_liveTimer;
    NoteSaver m_saver; ///< goes first, and ends its work before anything else goes
};
