#pragma once

#include "base/SerialQueue.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/FileJobs.h"

#include <QObject>
#include <QStringList>

#include <functional>

class DocumentSession;
class Workspace;
class WorkspaceQuestions;

/// What the user does with notes and folders as files: move, archive, throw away, take back, rename.
///
/// Every call returns at once. The files move in the background, one operation after the other, and then the workspace tells
/// all that knew them. What one call did is one step to undo, and nothing is ever replaced. What fails is told, and the other
/// items of the call still go their way.
class FileOperations : public QObject {
    Q_OBJECT
public:
    /// Both live longer.
    FileOperations(Workspace &workspace, WorkspaceQuestions &questions);
    ~FileOperations() override;

    /// Asks the drive only about what nobody knows.
    bool isFolder(const QString &item) const;

    /// Notes and folders into another folder. What can't go there stays where it is.
    void move(const QStringList &items, const QString &folder);
    /// Gets what `move` is given from outside the workspace. May stay unset.
    std::function<void(const QStringList &items, const QString &folder)> importItems;
    /// These came in from outside: undoing throws them into the trash.
    void offerUndoOfImport(const QStringList &items);

    /// Into the archive. After several notes, the next one of the list is opened.
    void archive(const QStringList &items);
    /// From the archive or the trash to where they were, with the same afterwards.
    void restore(const QStringList &items);
    /// What the command says that restores them.
    QString restoreTitle(const QStringList &items) const;

    /// Into the workspace's trash. What lies there already goes to the desktop's trash, after a question; so does what lies in an encrypted
    /// folder, which has one of its own.
    void trash(const QString &item);
    /// The same for notes of the list: the next one is opened.
    void trashNotes(const QStringList &notes);
    /// Asks first when notes would go with it, or files that notes elsewhere use, or may.
    void trashFolder(const QString &folder);
    void emptyTrash();

    /// Files that belong to notes, into the workspace's trash; asks first when notes use them, or may. `whenAgreed` is called
    /// before they go, if they do.
    void trashAttachments(const QStringList &files, std::function<void()> whenAgreed = {});
    /// To the desktop's trash, after a question.
    void discardAttachments(const QStringList &files, std::function<void()> whenAgreed = {});
    void emptyAttachmentTrash();

    using Undo = FileJobs::Undo;
    /// `name` has no extension: notes and other files keep theirs. `title` is what the first heading of a note says from now on,
    /// when that isn't the name. Only folders get their old name back by undoing.
    void rename(const QString &item, const QString &name, const QString &title = {}, Undo undo = Undo::Possible);
    /// What a note or folder will be called once all that was begun is done; empty when nothing gives it another name.
    QString nameToCome(const QString &item) const { return m_jobs.nameToCome(item); }
    /// In the first heading of a note, if it has one. The note keeps its date.
    void setTitle(const QString &note, const QString &title);

    /// Something moved, perhaps by other means: steps that can be undone follow.
    void moved(const QList<FileMover::Moved> &items) { m_jobs.moved(items); }
    /// Begins to look after the files of this workspace, and goes on there with what was left, once its notes are known.
    void open(const QString &root) { m_jobs.open(root); }
    void resume() { m_jobs.resume(); }
    /// The latter waits as long as somebody holds this.
    std::shared_ptr<void> holdBack() { return m_jobs.holdBack(); }
    /// Writes down what the drive has yet to do.
    void keepSafe() { m_jobs.keepSafe(); }
    /// Waits until all is done that was asked for. For when the program ends or the folder is left.
    void finish();

signals:
    /// The sidebar shall unfold the way to this folder and scroll there.
    void folderMoved(const QString &folder);
    /// Notes that were closed couldn't leave their place: what they had unsaved is still to be put into them.
    void stayed();

private:
    DocumentSession *session(const QString &note) const;
    /// For what the note says now.
    NewTitle newTitle(const QString &note, const QString &text) const;
    /// Moves items to the same place below another folder, where they are no open notes.
    void relocate(const QStringList &items, const QString &base, std::function<void()> whenClosed = {});
    void discard(const QStringList &items, std::function<void()> whenClosed = {});
    /// Before `act`; without a "yes" nothing happens.
    void confirm(const QString &message, const QString &detail, const QString &button, bool isDestructive, std::function<void()> act);
    /// Says why nothing was done.
    void refuse(const QString &message, const QString &reason);
    void confirmDiscarding(const QString &item, std::function<void()> whenClosed = {});

    bool isInTrash(const QString &item) const;
    /// Whether throwing it away takes it out of the workspace.
    bool goesForGood(const QString &item) const;
    SystemFolders::Mirrors mirrors() const;
    /// Opens the note that takes the place of these in the list, once they are gone.
    std::function<void()> openingNoteAfter(const QStringList &notes);

    Workspace &m_workspace;
    WorkspaceQuestions &m_questions;
    FileJobs m_jobs;
    SerialQueue m_queue{QStringLiteral("FileOperations")};
};
