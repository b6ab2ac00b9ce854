#pragma once

#include "base/FileError.h"
#include "base/FileTime.h"
#include "core/notes/NoteEditorFactory.h"
#include "core/notes/NoteOutline.h"

#include <QObject>
#include <QString>

#include <functional>
#include <memory>
#include <optional>

/// An open note file with its editor: it saves by itself, and no text is ever lost to a change from outside.
///
/// Lives on the main thread. Files are written in the background; whoever moves, deletes or rewrites the note's file calls
/// `finishSaving` first, or does it in `afterSaving`. A signal comes only when the value really changed.
class DocumentSession : public QObject {
    Q_OBJECT
public:
    /// Why nothing is written until somebody decides.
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
    /// Makes another editor if the settings ask for the other kind. Call it when the editor is about to be shown.
    void syncEditorEngine();
    NoteOutline &outline() { return m_outline; }
    /// Filled by whoever opened the session.
    EditorSources &sources() { return m_sources; }

    // Saving.
    bool isDirty() const;
    /// The last save failed; it is tried again every few seconds.
    bool saveFailed() const;
    std::optional<Conflict> conflict() const;
    /// The file's date when it was last read or written here.
    std::optional<FileTime> lastModified() const;
    bool editedSinceOpen() const;
    /// Begins to save what changed. `overwrite`: whatever the file holds, or a new file when it is gone.
    void saveNow(bool overwrite = false);
    bool isSaving() const;
    /// Waits for a save that has begun, and takes in its result.
    void finishSaving();
    /// Calls `then` once no save is under way: at once, or when the present one has ended.
    void afterSaving(std::function<void()> then);
    /// For a note that is about to be deleted: what isn't saved yet never will be.
    void cancelPendingSave();

    // Before the session goes. Both wait for the disk.
    /// Saves, or else keeps a copy beside the note. False when the text is nowhere but here.
    bool saveOrPreserve();
    /// After a failed save or in a conflict, writes the text into a copy beside the note. False when that failed too.
    bool preserveUnsaved();

    // The file changed.
    /// Reads the file again if it changed and nothing is unsaved here.
    void reloadIfChangedOnDisk();
    /// The program itself rewrote the file to this text; nothing happens while something is unsaved here.
    void syncWithDisk(const QString &diskText);
    /// Puts the file's text into the editor, whatever stands there.
    void replaceWithDiskText(const QString &diskText);
    /// The user's choice to give up the text here for the file's.
    void resolveConflictUsingDisk();

    // Names and places.
    /// Whether the file's name says what the title says, so that it follows further changes of the title.
    bool followsTitle() const;
    void setFollowsTitle(bool follows);
    bool isEditingTitle() const;
    /// Gives a note that is still untitled the title that its first line suggests.
    void titleFromFirstLineIfUntitled();
    /// The workspace moved or renamed the file.
    void didMove(const QString &newFile);
    /// Where the missing file lies now, if it is still below `root`.
    std::optional<QString> movedFile(const QString &root) const;
    /// Goes on with a file that somebody else moved.
    void follow(const QString &newFile);
    /// After an attachment was renamed: its links in text that isn't on disk yet.
    void rewriteUnsavedAttachmentLinks(const QString &from, const QString &to);

    /// Asked when the file is gone at the time of saving: true when it was found and `follow` was called.
    std::function<bool(DocumentSession &)> onFileMissing;

signals:
    void fileChanged();
    /// `editor()` is another one now.
    void editorChanged();
    void dirtyChanged();
    void savingChanged();
    void saveFailedChanged();
    void conflictChanged();
    void lastModifiedChanged();

    /// The file was written.
    void saved();
    /// The text changed; at most ten times a second while somebody types.
    void liveChanged();
    /// The user is done with the title: the file shall be saved and renamed.
    void titleCommitted();

private:
    DocumentSession(const QString &file, bool showsFileNameTitle);

    QString m_file;
    const bool m_showsFileNameTitle;
    EditorSources m_sources;
    std::unique_ptr<NoteEditorHandle> m_editor;
    NoteOutline m_outline;
};
