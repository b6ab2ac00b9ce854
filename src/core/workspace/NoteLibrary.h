#pragma once

#include "base/FileMover.h"
#include "base/NextLook.h"
#include "base/SerialQueue.h"
#include "core/notes/FileNode.h"
#include "core/notes/NoteIndexer.h"
#include "core/workspace/ComingChanges.h"
#include "core/workspace/LibraryContents.h"

#include <QObject>
#include <QSet>

#include <functional>
#include <memory>

class NoteShelf;

/// All notes, folders and tags of the open workspace folder, and how many there are of each.
///
/// A signal comes only when the value really changed, always on the main thread. All work happens in the background.
class NoteLibrary : public QObject {
    Q_OBJECT
public:
    explicit NoteLibrary(QObject *parent = nullptr);
    ~NoteLibrary() override;

    /// The open folder; empty when there is none.
    const QString &root() const { return m_root; }
    const LibraryContents &contents() const { return m_contents; }
    const QList<NoteSummary> &notes() const { return m_contents.notes; }
    /// The note of a file; null when the library doesn't have it. Holds until the next change.
    const NoteSummary *note(const QString &path) const;
    /// The notes in the templates folder.
    const QList<NoteSummary> &templates() const { return m_contents.templates; }
    const QList<FileNode> &folders() const { return m_folders; }
    /// Folders in the archive and the trash that hold no note: nothing else leads to what lies in them.
    const QList<FileNode> &notelessFolders() const { return m_notelessFolders; }
    const QList<TagNode> &tags() const { return m_contents.tags; }
    /// Note files that can't be read, and folders that can't be listed now, with errno's reason.
    const QHash<QString, int> &unreadable() const { return m_contents.unreadable; }

    /// Notes that are not archived, trashed or templates.
    int activeCount() const { return m_contents.activeCount; }
    int taskCount() const { return m_contents.taskCount; }
    /// Notes that lie in no folder.
    int unfiledCount() const { return m_contents.directFolderCounts.value(QString()); }
    /// Of a folder inside the workspace, with the notes of its subfolders or without.
    int folderCount(const QString &folder, bool withSubfolders) const;
    int tagCount(const QString &tag) const { return m_contents.tagCounts.value(tag); }

    /// From opening a folder until its first scan has ended.
    bool isLoading() const { return m_isLoading; }

    // What the workspace and the open notes tell the library.

    /// Forgets everything and reads this folder.
    void open(const QString &root);
    /// Looks through the folder for what changed. During a scan it asks for one more.
    void refresh();
    /// These notes were created, changed, moved or deleted. `Reread::Always`: the program rewrote them and gave them their old date back.
    void reread(const QSet<QString> &files, NoteIndexer::Reread reread = NoteIndexer::Reread::Changed);
    /// The program is making this note: it is listed before a slow drive has it, or a look through the folder that has begun before
    /// ends.
    void noteIsComing(const QString &file, const QString &text);
    bool isNoteComing(const QString &file) const { return m_coming.making.contains(file); }
    /// Nobody makes it any more. Only for what never came: one that was made is listed until it is found, by its next name if need be.
    void noteIsNotComing(const QString &file, NoteIndexer::Reread reread = NoteIndexer::Reread::Changed);
    /// The program has made a folder, or couldn't rename one.
    void reloadFolders();
    /// The drive takes its time to make this folder: it is listed already, by the path that is answered. Empty when it can't be.
    QString folderIsComing(const QString &wanted);
    /// The drive has made what is listed by this path, perhaps with another number, or has refused to.
    void folderHasCome(const QString &listed, bool isMade);
    /// The folder is getting this name: the tree shows it already, and stays until the drive has given it. Empty when no other one
    /// is to come; then `moved` or `reloadFolders` tells what became of it.
    void folderRenamed(const QString &folder, const QString &name);
    QString comingFolderName(const QString &folder) const { return m_coming.names.value(folder); }
    /// Whether the drive has yet to make it, or to give it its name or place.
    bool isFolderComing(const QString &folder) const { return m_coming.concern(folder); }
    /// Notes and folders are on their way to these places; `to` is empty for what leaves the workspace. Lists show it as long as
    /// somebody holds the answer: by then `moved` has told what became of it, or nothing has.
    [[nodiscard]] std::shared_ptr<void> going(const QList<FileMover::Moved> &items);
    /// Whether one of them takes this file out of the list that it stands in.
    bool isLeaving(const QString &file) const { return m_coming.takeAway(file, m_root); }
    /// Notes and folders lie elsewhere now. Notes keep their ids. `to` is empty for what is no longer in the workspace.
    void moved(const QList<FileMover::Moved> &items);
    /// The note is getting this title: lists show it until its text says something new.
    void retitled(const QString &file, const QString &title);
    /// Nothing came of it. Another one may have been asked for since.
    void notRetitled(const QString &file, const QString &title);
    /// Somebody types: from now on this text counts, whatever the file holds.
    void edited(const QString &file, const QString &text);
    /// The text was written and gave the file this date. What was typed meanwhile still holds.
    void saved(const QString &file, const QString &text, FileTime modified);
    /// What is read of the file from now on counts again: all was saved, the note was closed, or took over what somebody else wrote.
    void finishedEditing(const QString &file);

signals:
    void notesChanged();
    void foldersChanged();
    void tagsChanged();
    /// Any of the counts, or the templates.
    void countsChanged();
    void loadingChanged();
    /// Another program has moved these, or else this one may have done it just now. The lists have them there already.
    void movedElsewhere(const QList<FileMover::Moved> &items, bool isByAnother = true);
    /// A look through the folder has found these notes, and some have come, gone or changed since the last one.
    void lookedThrough(const QList<NoteSummary> &notes);

private:
    /// All that reads the open folder. One that is left keeps nobody waiting, however slow its drive is.
    struct Readers {
        NoteIndexer indexer;
        SerialQueue folders{QStringLiteral("Folders")};   ///< waits for the drive, which the lists don't
        SerialQueue queue{QStringLiteral("NoteLibrary")}; ///< last: its work uses the indexer
    };
    /// What was typed last, as long as nothing else has changed since.
    struct Typing {
        QString file;
        int request = 0;
        SerialQueue::Work work;
    };

    SerialQueue::Work change(std::function<void(NoteShelf &)> change);
    void take(LibraryContents read, bool isComplete);
    void showMoved();
    void showNotes();
    void showFolders();
    void showFoldersOfNotes();
    /// Freeing ten thousand notes takes longer than the main thread has.
    template <typename Value> void letGo(Value value) { m_readers->queue.async([value = std::move(value)] {}); }
    void takeFolders(const QList<FileNode> &folders, int revision);
    void reloadNotelessFolders();
    /// Those in the archive and the trash.
    QStringList putAwayFolders() const;
    void finishScan(const NoteIndexer::Result &result, int begunAt);
    void tellOfMoves(const QList<FileMover::Moved> &items, int begunAt);
    /// What the drive refused: notes, or the whole folder.
    void lookAgain(const QSet<QString> &refused);

    QString m_root;
    ComingChanges m_coming;
    LibraryContents m_read;       ///< without what is coming
    LibraryContents m_contents;
    QList<FileNode> m_readFolders;
    QList<FileNode> m_folders;
    QList<FileNode> m_notelessFolders;
    bool m_isLoading = false;

    bool m_isScanning = false;
    bool m_isScanPending = false;
    int m_foldersRevision = 0; ///< a tree that was read before the program changed a folder is out of date
    int m_clock = 0;           ///< counts what happens to notes, to tell which scans know of it
    QList<FileMover::Moved> m_justMoved; ///< links are still looked up among the notes as they were before
    int m_movedAt = 0;         ///< by this clock: the program itself, anything

    std::shared_ptr<NoteShelf> m_shelf; ///< another one for each folder that is opened
    QSet<QString> m_refused; ///< by the drive, until the next look
    NextLook m_nextLook;
    Typing m_typing;
    std::shared_ptr<Readers> m_readers;
};
