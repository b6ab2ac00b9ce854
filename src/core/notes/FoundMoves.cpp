/*
 * Pairs notes that have disappeared with notes that have turned up, so that each pair can be told
 * as a move. One way compares only the time of change and the size, and widens what it finds to
 * whole folders. The other compares words in four passes, which ask for more likeness in the words
 * where name or folder vouch for less, and yields single files. Both check further candidates
 * against the moves found so far, and leave out a gone note whose id is no longer at its path.
 */
#include "core/notes/FoundMoves.h"

#include "base/FileNames.h"
#include "base/MountedDisks.h"
#include "core/notes/MovedPaths.h"
#include "core/notes/NoteIDs.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SameNotes.h"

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
    // The name keeps its slash, so "/plan.md" doesn't fit "/myplan.md"; the path must have one.
    // Several candidates without that name give an empty answer, as nothing tells them apart.
    const QString name = file.sliced(file.lastIndexOf(u'/'));
    const auto named = std::ranges::find_if(candidates, [&name](const QString &path) { return path.endsWith(name); });
    if (named != candidates.end())
        return candidates.takeAt(named - candidates.begin());
    return candidates.size() == 1 ? candidates.takeFirst() : QString();
}

// The notes that share a key in one pass. Pairs name them by their positions in these lists, so
// the lists of words must keep the same order.
struct Group {
    QList<NoteSummary> gone, come;
};
/// So many come and go with whole folders, and aren't looked at one by one.
constexpr qsizetype crowd = 200;

QList<NoteWords> words(const QList<NoteSummary> &notes)
{
    QList<NoteWords> words;
    std::ranges::transform(notes, std::back_inserter(words), &NoteWords::of);
    return words;
}

/// As the notes of two days do: one is made like the other.
bool differInDate(const QString &file, const QString &other)
{
    const QString one = NotePaths::baseName(file), two = NotePaths::baseName(other);
    // Without digits, "2024-05-01" and "2024-05-02" both become "--", so they differ in date.
    // "Plan" and "Plan2" don't, as the first has no digits to lose.
    const auto undated = [](QString name) { return name.removeIf([](QChar unit) { return unit.isDigit(); }); };
    return one != two && undated(one) == undated(two) && undated(one) != one && undated(two) != two;
}

/// Those that can only be each other, by their positions.
SameNotes::Pairs pairs(const QList<NoteWords> &gone, const QList<NoteWords> &come, const std::function<bool(const NoteWords &gone, const NoteWords &come)> &isIt)
{
    QHash<qsizetype, QList<qsizetype>> origins;
    for (qsizetype note = 0; note < gone.size(); ++note) {
        QList<qsizetype> places;
        for (qsizetype place = 0; place < come.size() && !gone[note].isEmpty(); ++place) {
            if (isIt(gone[note], come[place]))
                places.append(place);
        }
        // A note that fits several places leaves -1 at each, which spoils them for other notes,
        // too. If note 0 fits places 0 and 1, and note 1 only place 1, place 0 gets {-1} and place
        // 1 {-1, 1}: no pair at all.
        for (const qsizetype place : std::as_const(places))
            origins[place].append(places.size() == 1 ? note : -1);
    }
    SameNotes::Pairs pairs;
    for (const auto &[place, from] : origins.asKeyValueRange()) {
        if (from.size() == 1 && from.first() >= 0)
            pairs.append({from.first(), place});
    }
    return pairs;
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
        // Once the first file of a renamed folder has told the folder's move, the others are
        // already where that leads, and would only repeat it.
        if (from.isEmpty() || told.now(from) == note.path)
            continue;
        moves.append(widest({from, note.path}));
        told.add(moves.last());
    }
    return moves;
}

QList<FileMover::Moved> FoundMoves::changed(const QList<NoteSummary> &gone, const QList<NoteSummary> &come, const QSet<QString> &news, const QList<NoteSummary> &others)
{
    constexpr qint64 young = 300'000'000'000; // as long, it gets its title, and has no date to lose
    const auto isLikeMany = [&, newest = FileTime::now().nanoseconds - young](const NoteSummary &note, const NoteWords &words) {
        return note->created.nanoseconds < newest && saysOnlyWhatTemplatesSay(words, others, note->created);
    };
    QList<FileMover::Moved> moves;
    MovedPaths found;
    // One pass. The groups are built anew without what earlier passes have found, so the order of
    // the calls below decides which likeness wins.
    const auto find = [&](const auto &key, const auto &pairs) {
        QHash<QString, Group> groups;
        for (const NoteSummary &note : gone) {
            if (!found.contains(note->path) && note->id == NoteIDs::id(note->path))
                groups[key(note)].gone.append(note);
        }
        for (const NoteSummary &note : come) {
            if (!found.leadTo(note->path))
                groups[key(note)].come.append(note);
        }
        for (const Group &group : std::as_const(groups)) {
            // Each gone note may be compared with each that came: 200 on both sides already make
            // 40,000 comparisons.
            if (group.gone.isEmpty() || group.come.isEmpty() || group.gone.size() > crowd || group.come.size() > crowd)
                continue;
            const QList<NoteWords> before = words(group.gone), now = words(group.come);
            for (const auto &[from, to] : pairs(group, before, now)) {
                // With the same words, another date in the name is still a move; only when the
                // words differ as well are these two notes.
                const bool isAnother = before[from] != now[to] && differInDate(group.gone[from]->path, group.come[to]->path);
                if (isAnother || isLikeMany(group.gone[from], before[from]))
                    continue;
                moves.append({group.gone[from]->path, group.come[to]->path});
                found.add(moves.last());
            }
        }
    };
    const auto saying = [](const auto &isIt) { return [isIt](const Group &, const QList<NoteWords> &gone, const QList<NoteWords> &come) { return pairs(gone, come, isIt); }; };
    const auto anywhere = [](const NoteSummary &) { return QString(); };
    find([](const NoteSummary &note) { return FileNames::key(FileNames::fileName(note->path)); },
         saying([](const NoteWords &gone, const NoteWords &come) { return gone.begin(come) || gone.isWrittenOnIn(come); }));
    // Another name in the same folder: here the words must be equal.
    find([](const NoteSummary &note) { return note->folder; }, saying(std::equal_to<NoteWords>()));
    // Neither name nor folder vouches for these, so notes of few words are left out.
    find(anywhere, saying([](const NoteWords &gone, const NoteWords &come) { return gone.size() > NoteWords::few && gone.isWrittenOnIn(come); }));
    find(anywhere, [&](const Group &group, const QList<NoteWords> &gone, const QList<NoteWords> &come) {
        const auto isNew = [&](const SameNotes::Pair &pair) { return news.contains(group.gone[pair.first]->path) || news.contains(group.come[pair.second]->path); };
        return SameNotes::find(gone, come, isNew, others);
    });
    return moves;
}

bool FoundMoves::isGone(const QString &path)
{
    // `errno` must be read right after `isTaken`, before `isAway` can change it. ENOTDIR means
    // that a file stands where the path needs a folder; after other errors, such as a denied
    // access, the item doesn't count as gone.
    return !FileNames::isTaken(path) && (errno == ENOENT || errno == ENOTDIR) && !MountedDisks::isAway(path);
}

FileMover::Moved FoundMoves::widest(const FileMover::Moved &item)
{
    // From "/a/Old/x.md" to "/b/New/x.md" the file names agree, and if "/a/Old" is gone, this
    // becomes "/a/Old" to "/b/New". There the names differ, and it ends. A folder that still
    // exists ends it, too, as only some of its files have left.
    FileMover::Moved moved = item;
    while (FileNames::fileName(moved.from) == FileNames::fileName(moved.to) && isGone(FileNames::folderOf(moved.from)))
        moved = {FileNames::folderOf(moved.from), FileNames::folderOf(moved.to)};
    return moved;
}
