#pragma once

#include "core/notes/NoteSummary.h"
#include "core/notes/Sqlite.h"

#include <QHash>
#include <QMutex>

class SearchableTextReader;

/// The index of a workspace on disk: what lists show of each note, and apart from it the texts that searches read.
///
/// It only saves work. A file that is damaged, of another version or of another workspace gives nothing, and the next save
/// replaces its content; every row carries a checksum. Safe from every thread.
class NoteIndexStore {
public:
    /// Of the rules that make a summary, and of the file's tables. Raise it when either changes: every stored row is old then.
    static constexpr int rulesVersion = 19;

    struct Stored {
        QList<NoteSummary> notes;
        std::shared_ptr<SearchableTextReader> texts; ///< theirs, read when the first of them is asked for
    };
    enum class Outcome {
        Written,
        Foreign, ///< another process has put another workspace there: only a save of everything helps
        Damaged, ///< likewise; a save of everything makes a new file by itself
        Busy,    ///< another process holds the file
        Failed,
    };
    struct Change {
        QString root;
        bool replacesAll = false;
        QList<NoteSummary> notes;
        QStringList removed;
        /// Breaks off after so many notes, as a crash would.
        std::optional<int> stoppingAfter = {};
    };

    /// Creates what is missing and replaces what is damaged. Nothing when another process holds the file, or when no file can
    /// be made there.
    static std::unique_ptr<NoteIndexStore> open(const QString &file);
    static void discard(const QString &file);

    /// All notes of this workspace, or nothing.
    std::optional<Stored> notes(const QString &root);
    /// When notes there were made, by their paths: kept when another workspace takes the place, since not every file can say it.
    using Dates = QHash<QString, FileTime>;
    Dates dates(const QString &root);
    /// One transaction: all of it, or nothing. Waits a moment for other processes.
    Outcome apply(const Change &change);
    /// Brings the journal into the database.
    void checkpoint();

private:
    NoteIndexStore(const QString &file, std::unique_ptr<Sqlite::Database> database);
    bool isFor(const QString &root) { return isFor(*m_database, root); }
    static bool isFor(Sqlite::Database &database, const QString &root);
    Outcome attempt(const Change &change);
    bool reopen();
    Outcome failure() const;
    bool write(const Change &change, bool &stopped);
    bool writeNotes(const Change &change, bool &stopped);
    Dates dates();
    void write(const Dates &others);
    bool remove(const QStringList &paths);

    const QString m_file;
    std::unique_ptr<Sqlite::Database> m_database;
    QMutex m_lock;
};
