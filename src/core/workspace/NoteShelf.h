#pragma once

#include "core/notes/MovedPaths.h"
#include "core/workspace/LibraryContents.h"

#include <QHash>
#include <QMap>
#include <QSet>

#include <atomic>
#include <optional>

/// What the library's queue works on, without a look at the drive. The main thread only gets copies of its contents.
class NoteShelf {
public:
    explicit NoteShelf(const QString &root) : m_root(root) {}

    LibraryContents contents;
    bool isComplete = false;       ///< the first scan has ended
    bool hasNews = false;          ///< the main thread doesn't have these contents yet
    std::atomic<int> requests = 0; ///< changes asked for; whoever works on the last of them publishes
    QSet<QString> coming;          ///< notes that stay listed though nobody can read them yet
    int moveRequest = 0; ///< the last one that tells of a move; the main thread's

    /// Notes that the first scan has found.
    void add(const QList<NoteSummary> &notes);
    /// In place of what is listed by their paths.
    void put(const QList<NoteSummary> &notes);
    void remove(const QSet<QString> &files);
    /// `begunAt`: when the notes were asked for. What was typed since holds, and what isn't saved. `moves`: of the calls of `move`,
    /// those that the notes know of.
    void replace(const QList<NoteSummary> &notes, int begunAt, int moves);
    void edit(const QString &file, const QString &text, FileTime now);
    /// What there is to know of a note that was written. A long text is read once, not for the list and the index each.
    NoteSummary written(const QString &file, const QString &text, FileTime modified);
    /// The program may have changed the text itself. What somebody is typing holds.
    void take(const NoteSummary &note, const QString &text);
    void finishEdit(const QString &file, int now);
    void move(const MovedPaths &paths);
    void setUnreadable(const QHash<QString, int> &files);

    void settle();

private:
    struct Edit {
        NoteSummary note;
        QString text; ///< the editor has the same
        std::optional<int> finishedAt; ///< what was read before doesn't know of it yet
    };
    /// A known note keeps the date of its creation. Its drive isn't asked: the list would wait for that.
    NoteSummary made(const QString &file, const QString &text, FileTime modified);
    /// What the index has told, by the places where it lies now.
    QList<NoteSummary> asMoved(QList<NoteSummary> notes) const;
    /// And the index may not know of it yet.
    bool hasJustMoved(const QString &note) const;
    void set(const QList<NoteSummary> &notes);

    const QString m_root;
    QHash<QString, Edit> m_edits; ///< notes whose text the index doesn't have yet
    int m_moveCount = 0;
    QMap<int, MovedPaths> m_moves; ///< by number; those that the index may not know of yet
    bool m_isDerived = true;
};
