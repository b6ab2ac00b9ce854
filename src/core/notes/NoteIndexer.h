#pragma once

#include "base/FileMover.h"
#include "core/notes/FileNode.h"
#include "core/notes/NoteSummary.h"

#include <QPointer>
#include <QSet>

#include <functional>
#include <memory>
#include <optional>

class MovedPaths;
class QObject;

/// Keeps the summaries of all notes of a workspace: in memory, and on disk for the next start.
///
/// All work happens in the background, one piece after the other. Callbacks come on the main thread, while `context` lives.
/// Of a file that didn't change since it was read, nothing is read again.
class NoteIndexer {
public:
    /// What to read of a workspace. Paths are absolute and clean.
    struct Scan {
        QString root;
        QSet<QString> excluding;     ///< folders without notes, those of attachments for instance
        QSet<QString> treeExcluding; ///< folders that the folder tree leaves out
        QList<FileNode> knownFolders; ///< stand for what can't be listed now
        QStringList alsoScanning;    ///< more folders with notes: names that begin with "." are never entered otherwise
    };
    struct Result {
        QList<NoteSummary> notes; ///< in no particular order
        bool changed = false;     ///< since the scan before
        /// Files that can't be read and never could, with 0, and folders that can't be listed now, with errno's reason: the notes
        /// known to be there stay.
        QHash<QString, int> unreadable;
        bool isComplete = true; ///< the drive refused nothing that it may give later
        int moves = 0; ///< of the calls of `move`, those that the notes know of
        QList<FileMover::Moved> moved; ///< by other programs
    };
    struct Callbacks {
        std::function<void(const QList<FileNode> &)> onFolders;        ///< first
        std::function<void(const QList<NoteSummary> &)> onAvailableNotes; ///< in batches; the last may come after `onDone`
        std::function<void(const Result &)> onDone;
    };
    /// The last write to disk.
    struct Save {
        int written = 0;
        int removed = 0;
        bool replacedAll = false;
        friend bool operator==(const Save &, const Save &) = default;
    };
    /// Whether a date that didn't change means a text that didn't.
    enum class Reread { Changed, Always };

    /// `store` is the index file. Without one it is the program's own, which doesn't keep workspaces in the temporary folder.
    explicit NoteIndexer(const QString &store = {});
    /// Waits for the work that runs, and drops the rest: the next start reads again what wasn't saved.
    ~NoteIndexer();
    Q_DISABLE_COPY_MOVE(NoteIndexer)

    /// The folder was left: what is being read of it ends soon, and nothing more is.
    void leave();

    void scan(const Scan &scan, QPointer<QObject> context, const Callbacks &callbacks);
    /// The program has just written the note, and knows what it says.
    void adopt(const NoteSummary &note, const QString &root);
    /// The program has moved these. The notes are known by their new names, whatever a failing drive says.
    void move(const MovedPaths &paths, const QString &root);
    /// What came of reading some notes again.
    struct Update {
        std::optional<QList<NoteSummary>> notes; ///< all of them, when something changed
        int moves = 0;         ///< as in `Result`
        QSet<QString> refused; ///< by the drive, which may give them later
        QList<FileMover::Moved> moved; ///< by other programs
    };
    /// Reads these notes again.
    /// `Reread::Always` is for files that the program rewrote and gave their old date back.
    void update(const QSet<QString> &paths, const QString &root, Reread reread, QPointer<QObject> context,
                std::function<void(const Update &)> onDone);

    // The same for tools and tests; the caller waits.
    /// Reads the folder without the index on disk, then writes that.
    QList<NoteSummary> scanAndWait(const QString &root, const QSet<QString> &excluding = {});
    /// Reads the index, then what changed in the folder. Writes nothing.
    QList<NoteSummary> scanFromStoreAndWait(const QString &root, const QSet<QString> &excluding = {});
    /// Reads the index only.
    QList<NoteSummary> loadAndWait(const QString &root);
    void updateAndWait(const QSet<QString> &paths, const QString &root, Reread reread = Reread::Changed);
    /// Writes what changed. `stoppingAfter` rows it breaks off as a crash would. Answers by how much the journal grew.
    qint64 saveAndWait(const QString &root, std::optional<int> stoppingAfter = {});
    /// Nothing when the last save had nothing to write.
    std::optional<Save> lastSave() const;

private:
    struct Index;
    std::unique_ptr<Index> m_index;
};
