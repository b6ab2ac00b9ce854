#include "core/notes/FoundMoves.h"

#include "base/FileNames.h"
#include "base/MountedDisks.h"
#include "core/notes/NoteIDs.h"
#include "core/notes/NotePaths.h"

#include <QMultiHash>

#include <algorithm>
#include <cerrno>

namespace {

/// Neither changes when a file gets another name.
using Contents = std::pair<qint64, qint64>;
Contents contents(const FileDates::Stamp &stamp) { return {stamp.modified.nanoseconds, stamp.size}; }

/// Which of these the file was: the one with its name, or the only one.
QString origin(const QStringList &candidates, const QString &file)
{
    const auto named = std::ranges::find(candidates, FileNames::fileName(file), &FileNames::fileName);
    return named != candidates.end() ? *named : candidates.size() == 1 ? candidates.first() : QString();
}

} // namespace

QList<FileMover::Moved> FoundMoves::among(const QList<NoteSummary> &gone, const QList<Come> &come)
{
    QMultiHash<Contents, QString> places;
    for (const NoteSummary &note : gone) {
        if (note->id == NoteIDs::id(note->path)) // else it has taken that along
            places.insert(contents(note->stamp), note->path);
    }
    QList<FileMover::Moved> moves;
    for (const Come &note : come) {
        const QString from = origin(places.values(contents(note.stamp)), note.path);
        if (from.isEmpty())
            continue;
        places.remove(contents(note.stamp), from);
        const auto isTold = [&](const FileMover::Moved &move) { return NotePaths::moved(from, move.from, move.to) == note.path; };
        if (std::ranges::none_of(moves, isTold))
            moves.append(widest({from, note.path}));
    }
    return moves;
}

bool FoundMoves::isGone(const QString &path)
{
    return !FileNames::isTaken(path) && (errno == ENOENT || errno == ENOTDIR) && !MountedDisks::isAway(path);
}

FileMover::Moved FoundMoves::widest(const FileMover::Moved &item)
{
    FileMover::Moved moved = item;
    while (FileNames::fileName(moved.from) == FileNames::fileName(moved.to) && isGone(FileNames::folderOf(moved.from)))
        moved = {FileNames::folderOf(moved.from), FileNames::folderOf(moved.to)};
    return moved;
}
