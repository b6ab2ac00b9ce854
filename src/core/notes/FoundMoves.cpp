#include "core/notes/FoundMoves.h"

#include "base/FileNames.h"
#include "base/MountedDisks.h"
#include "core/notes/NoteIDs.h"
#include "core/notes/NoteWords.h"

#include <QHash>

#include <algorithm>
#include <cerrno>
#include <functional>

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

struct Group {
    QList<NoteSummary> gone, come;
};
/// So many come and go with whole folders, and aren't looked at one by one.
constexpr qsizetype crowd = 200;

/// With fewer words, one note is like many others; and a long one has those of many.
constexpr qsizetype few = 10;
bool isWrittenOn(const NoteWords &gone, const NoteWords &come) { return gone.areIn(come) && (come.size() <= 2 * gone.size() || gone.areTogetherIn(come)); }

/// Those that can only be each other.
QList<FileMover::Moved> pairs(const Group &group, const std::function<bool(const NoteWords &gone, const NoteWords &come)> &isIt)
{
    if (group.gone.isEmpty() || group.come.isEmpty() || group.gone.size() > crowd || group.come.size() > crowd)
        return {};
    QList<NoteWords> come;
    for (const NoteSummary &note : group.come)
        come.append(NoteWords::of(note));
    QHash<qsizetype, QStringList> origins;
    for (const NoteSummary &note : group.gone) {
        const NoteWords gone = NoteWords::of(note);
        QList<qsizetype> places;
        for (qsizetype place = 0; place < come.size() && !gone.isEmpty(); ++place) {
            if (isIt(gone, come[place]))
                places.append(place);
        }
        for (const qsizetype place : std::as_const(places))
            origins[place].append(places.size() == 1 ? note->path : QString());
    }
    QList<FileMover::Moved> moves;
    for (const auto &[place, from] : origins.asKeyValueRange()) {
        if (from.size() == 1 && !from.first().isEmpty())
            moves.append({from.first(), group.come[place]->path});
    }
    return moves;
}

} // namespace

QList<FileMover::Moved> FoundMoves::among(const QList<NoteSummary> &gone, const QList<Come> &come)
{
    QHash<Contents, QStringList> places;
    for (const NoteSummary &note : gone) {
        if (note->id == NoteIDs::id(note->path)) // else it has taken that along
            places[contents(note->stamp)].append(note->path);
    }
    QList<FileMover::Moved> moves;
    MovedPaths told;
    for (const Come &note : come) {
        const auto candidates = places.find(contents(note.stamp));
        const QString from = candidates == places.end() ? QString() : takeOrigin(*candidates, note.path);
        if (from.isEmpty() || told.now(from) == note.path)
            continue;
        moves.append(widest({from, note.path}));
        told.add(moves.last());
    }
    return moves;
}

QList<FileMover::Moved> FoundMoves::changed(const QList<NoteSummary> &gone, const QList<NoteSummary> &come, const MovedPaths &told)
{
    QList<FileMover::Moved> moves;
    MovedPaths found;
    const auto find = [&](const auto &key, const auto &isIt) {
        QHash<QString, Group> groups;
        for (const NoteSummary &note : gone) {
            if (!told.contains(note->path) && !found.contains(note->path) && note->id == NoteIDs::id(note->path))
                groups[key(note)].gone.append(note);
        }
        for (const NoteSummary &note : come) {
            if (!told.leadTo(note->path) && !found.leadTo(note->path))
                groups[key(note)].come.append(note);
        }
        for (const Group &group : std::as_const(groups)) {
            for (const FileMover::Moved &move : pairs(group, isIt)) {
                moves.append(move);
                found.add(move);
            }
        }
    };
    find([](const NoteSummary &note) { return FileNames::key(FileNames::fileName(note->path)); },
         [](const NoteWords &gone, const NoteWords &come) { return gone.begin(come) || isWrittenOn(gone, come); });
    find([](const NoteSummary &note) { return note->folder; }, std::equal_to<NoteWords>());
    find([](const NoteSummary &) { return QString(); }, [](const NoteWords &gone, const NoteWords &come) { return gone.size() > few && isWrittenOn(gone, come); });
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
