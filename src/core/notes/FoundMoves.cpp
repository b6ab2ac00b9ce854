#include "core/notes/FoundMoves.h"

#include "base/FileNames.h"
#include "base/MountedDisks.h"
#include "core/notes/NoteIDs.h"

#include <QHash>

#include <algorithm>
#include <cerrno>

namespace {

/// Neither changes when a file gets another name.
using Contents = std::pair<qint64, qint64>;
Contents contents(const FileDates::Stamp &stamp) { return {stamp.modified.nanoseconds, stamp.size}; }

/// Which of these the file was: the one with its name, or the only one. It can't be another one as well.
QString takeOrigin(QStringList &candidates, const QString &file)
{
    const QString name = file.sliced(file.lastIndexOf(u'/'));
    const auto named = std::ranges::find_if(candidates, [&name](const QString &path) { return path.endsWith(name); });
    if (named != candidates.end())
        return candidates.takeAt(named - candidates.begin());
    return candidates.size() == 1 ? candidates.takeFirst() : QString();
}

/// The one that has just followed a move: its links say something else since, and its date is a little later. A drive may count by
/// two seconds.
QString followed(const QHash<QString, QList<NoteSummary>> &named, const FoundMoves::Come &come, const MovedPaths &told)
{
    constexpr qint64 latest = 4'000'000'000;
    QList<NoteSummary> candidates = named.value(FileNames::key(FileNames::fileName(come.path)));
    candidates.removeIf([&](const NoteSummary &note) {
        const qint64 later = come.stamp.modified.nanoseconds - note->stamp.modified.nanoseconds;
        return later < 0 || later > latest || (note->linkKeys.isEmpty() && note->attachmentNames.isEmpty()) || told.contains(note->path);
    });
    return candidates.size() == 1 ? candidates.first()->path : QString();
}

} // namespace

QList<FileMover::Moved> FoundMoves::among(const QList<NoteSummary> &gone, const QList<Come> &come)
{
    QHash<Contents, QStringList> places;
    QHash<QString, QList<NoteSummary>> named;
    for (const NoteSummary &note : gone) {
        if (note->id != NoteIDs::id(note->path))
            continue; // it has taken that along
        places[contents(note->stamp)].append(note->path);
        named[FileNames::key(FileNames::fileName(note->path))].append(note);
    }
    QList<FileMover::Moved> moves;
    MovedPaths told;
    for (const Come &note : come) {
        const auto candidates = places.find(contents(note.stamp));
        QString from = candidates == places.end() ? QString() : takeOrigin(*candidates, note.path);
        if (from.isEmpty())
            from = followed(named, note, told);
        if (from.isEmpty() || told.now(from) == note.path)
            continue;
        moves.append(widest({from, note.path}));
        told.add(moves.last());
    }
    return moves;
}

QList<FileMover::Moved> FoundMoves::retitled(const QList<NoteSummary> &gone, const QList<NoteSummary> &come, const MovedPaths &told)
{
    QList<FileMover::Moved> moves;
    QSet<QString> taken;
    for (const NoteSummary &old : gone) {
        if (told.contains(old->path) || old->snippet.isEmpty() || old->id != NoteIDs::id(old->path))
            continue;
        const auto isIt = [&](const NoteSummary &note) {
            const bool isNamed = FileNames::fileName(note->path) == FileNames::fileName(old->path);
            const bool isSame = note->snippet.bytes() == old->snippet.bytes() && (isNamed || note->folder == old->folder);
            const auto wentOn = [&] { return QString(note->snippet).startsWith(QString(old->snippet)); }; // a short note, with a few words more
            return (isSame || (isNamed && wentOn())) && !told.leadTo(note->path) && !taken.contains(note->path);
        };
        const auto found = std::ranges::find_if(come, isIt);
        if (found == come.end() || std::ranges::count_if(come, isIt) != 1)
            continue;
        moves.append({old->path, (*found)->path});
        taken.insert((*found)->path);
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
