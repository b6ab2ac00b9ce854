#pragma once

#include "core/notes/FoundMoves.h"
#include "core/notes/NoteSummary.h"

#include <QDeadlineTimer>
#include <QHash>

#include <optional>

class MovedPaths;

/// Knows notes again that other programs move, or write where they lay before this one moved them.
///
/// Sync programs make the new file first, and take a minute to delete the old one. So what has come and gone is remembered for a while.
/// `notes` are all that are known, by their paths.
class MovesElsewhere {
public:
    using Notes = QHash<QString, NoteSummary>;
    /// When a known note was made that lies there now.
    struct Date {
        QString path;
        FileTime created;
    };
    struct Found {
        QList<FileMover::Moved> moves = {};
        QList<Date> dates = {};
    };

    /// Those whose files are as they were, before anybody reads them. They keep their ids.
    Found among(const QList<NoteSummary> &gone, const QList<FoundMoves::Come> &come, const Notes &notes);
    /// Those that are only known by what they say, perhaps in a folder that moved. `news`: all that have gone, come or changed.
    Found changed(const QSet<QString> &news, const Notes &notes);

    /// The program has moved these. Adds those of which the drive has told first.
    void leave(QList<NoteSummary> &moved, const MovedPaths &paths);
    /// Until it hears that a note has moved, another computer may write it where it lay: there, too, it is as old as it is.
    Found returned(const QList<FoundMoves::Come> &come, const Notes &notes) const;

    /// When a note was made that is gone.
    std::optional<FileTime> created(const QString &path) const;

private:
    Found follow(const QList<FileMover::Moved> &moves, const QList<NoteSummary> &gone, const QList<FoundMoves::Come> &come, const Notes &notes);

    template <typename Note>
    using Lately = std::pair<QDeadlineTimer, Note>;
    QList<Lately<NoteSummary>> m_gone; ///< of which nobody knows where they are
    QList<Lately<FoundMoves::Come>> m_come;
    QHash<QString, Lately<NoteSummary>> m_left; ///< notes that the program has moved, by their old paths
};
