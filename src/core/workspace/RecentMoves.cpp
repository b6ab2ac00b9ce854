/*
 * Remembers each batch of moves with the notes it took along, so that a path or link from before
 * can be traced to where things lie now. `add` needs the contents as they were before the moves,
 * and first brings earlier entries up to date. Moves are listed oldest first, and a move's number
 * is its index there: `note` and `namedIn` give numbers that `since` takes, good only until `add`
 * or `isEmpty` drops old moves. `written` and `read` carry the list over to the next start.
 */
#include "core/workspace/RecentMoves.h"

#include "base/AppFolders.h"
#include "base/FileNames.h"
#include "base/MountedDisks.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/Mentions.h"
#include "core/notes/MovedPaths.h"
#include "core/notes/NotePaths.h"
#include "core/workspace/LibraryContents.h"

#include <QJsonObject>

#include <algorithm>
#include <ranges>

using namespace Qt::StringLiterals;

namespace {

/// They may be whole folders.
constexpr qsizetype mostMoves = 100;
/// Hardly any computer has heard of a younger note by its first name, and the next new one gets that.
constexpr qint64 young = 60'000'000'000;
/// Of texts that are written down, in letters. What doesn't fit is forgotten at the end.
constexpr qsizetype room = 1'000'000;

/// A link may leave out the ending of a note.
QString key(const QString &name) { return FileNames::key(NotePaths::isNote(name) ? NotePaths::baseName(name) : name); }

/// All names in the ways of its links.
QSet<QString> namesIn(const QString &text)
{
    QSet<QString> names;
    for (const Mention &mention : Mentions::all(text)) {
        const QStringView address = QStringView(text).sliced(mention.address.location, mention.address.length);
        // Folders on the way count too: "plans/trip.md" gives the keys of "plans" and "trip", so a
        // renamed folder is found as well.
        for (const QString &name : LinkPath::decoded(LinkPath::path(address)).value_or(QString()).split(u'/'))
            names.insert(key(name));
    }
    return names;
}

} // namespace

RecentMoves::Move::Move(FileTime moved, const QList<FileMover::Moved> &items)
    : moved(moved)
    , items(items)
{
    for (const FileMover::Moved &item : items)
        names.insert(key(FileNames::fileName(item.from)));
}

void RecentMoves::add(const QList<FileMover::Moved> &moves, const LibraryContents &notes)
{
    const MovedPaths moved(moves);
    const auto isOver = [&moved](const std::pair<const QString &, Known &> &note) {
        // The test also updates the entry: if a note went from A to B and now B goes to C, the
        // entry for A says C.
        note.second.place = moved.now(note.second.place);
        return note.second.place.isEmpty() || moved.leadTo(note.first); // it is deleted, or another one has its place now
    };
    // Comes before the early return below, since a batch of nothing but deletions must still end
    // earlier entries.
    for (Move &earlier : m_moves)
        earlier.notes.removeIf(isOver);
    QList<FileMover::Moved> items = moves;
    items.removeIf([](const FileMover::Moved &item) { return item.to.isEmpty() || item.to == item.from; }); // undo may find it back already
    if (items.isEmpty())
        return;
    Move move(FileTime::now(), items);
    for (const QString &vault : MountedDisks::vaults(MountedDisks::Vaults::All)) {
        if (!NotePaths::isWithin(AppFolders::state(), vault)) // else nothing lies open there
            m_vaults.insert(vault);
    }
    const auto keep = [&](const NoteSummary &note) {
        // A note made 30 seconds before the move is left out, one made 90 seconds before is kept.
        // The move itself is listed either way.
        if (note->created.nanoseconds < move.moved.nanoseconds - young)
            move.notes.insert(note->path, {note, moved.now(note->path)});
    };
    for (const FileMover::Moved &item : std::as_const(move.items)) {
        // `item.from` is either a known note or, if it has no note's name, perhaps a folder: then
        // all notes in it are kept, each under its own old path.
        if (const auto position = notes.positions.constFind(item.from); position != notes.positions.cend())
            keep(notes.notes[*position]);
        else if (!NotePaths::isNote(item.from))
            std::ranges::for_each(notes.notes, [&](const NoteSummary &note) { NotePaths::isWithin(note->path, item.from) ? keep(note) : void(); });
    }
    if (m_moves.size() >= mostMoves)
        m_moves.removeFirst();
    m_moves.append(move);
}

bool RecentMoves::forget(const QString &file)
{
    qsizetype forgotten = 0;
    // Only the notes' entries go. The moves keep their items and names, so `namedIn` and `since`
    // still take them into account.
    for (Move &move : m_moves)
        forgotten += move.notes.removeIf([&file](const std::pair<const QString &, Known &> &note) { return NotePaths::isWithin(note.first, file); });
    return forgotten > 0;
}

bool RecentMoves::isEmpty()
{
    // Not just a question: moves older than a day are dropped here, which shifts the numbers of
    // the rest.
    m_moves.removeIf([oldest = FileTime::now().nanoseconds - memory](const Move &move) { return move.moved.nanoseconds < oldest; });
    return m_moves.isEmpty();
}

QSet<QString> RecentMoves::places() const
{
    QSet<QString> places;
    for (const Move &move : m_moves)
        places.unite({move.notes.keyBegin(), move.notes.keyEnd()});
    return places;
}

Journey RecentMoves::since(qsizetype move) const
{
    Journey journey;
    // Oldest first, so that a later move can start from where an earlier one ended. A number equal
    // to the size gives an empty journey.
    for (; move < m_moves.size(); ++move)
        journey.add(m_moves[move].items);
    return journey;
}

std::optional<RecentMoves::Note> RecentMoves::note(const QString &file) const
{
    // Several notes may have left the same path one after another; the latest counts.
    for (qsizetype move = m_moves.size() - 1; move >= 0; --move) {
        if (const auto note = m_moves[move].notes.constFind(file); note != m_moves[move].notes.cend())
            return Note{note->place, note->then, m_moves[move].moved, move};
    }
    return {};
}

QList<qsizetype> RecentMoves::namedIn(const QString &text) const
{
    const QSet<QString> names = namesIn(text);
    QList<qsizetype> moves;
    for (qsizetype move = m_moves.size() - 1; move >= 0; --move) {
        if (m_moves[move].names.intersects(names))
            moves.append(move);
    }
    return moves;
}

QJsonArray RecentMoves::written() const
{
    const auto isEncrypted = [this](const QString &place) { return std::ranges::any_of(m_vaults, [&](const QString &vault) { return NotePaths::isWithin(place, vault); }); };
    QJsonArray moves;
    qsizetype size = 0;
    // Newest first, so that the latest texts get the room; prepending restores the order that the
    // numbers depend on.
    for (const Move &move : m_moves | std::views::reverse) {
        QJsonArray items, notes;
        for (const FileMover::Moved &item : move.items)
            items.append(QJsonArray{item.from, item.to});
        for (auto note = move.notes.cbegin(); note != move.notes.cend(); ++note) {
            const QString text = note->then->texts.content().note();
            // Skips this text but goes on: with 900,000 letters used, one of 200,000 is left out
            // and a later one of 50,000 still fits. Both places are checked, since a note may have
            // moved into or out of an encrypted folder.
            if (size + text.size() > room || isEncrypted(note.key()) || isEncrypted(note->place))
                continue;
            size += text.size();
            notes.append(QJsonArray{note.key(), text, QString::number(note->then->created.nanoseconds), note->place});
        }
        // Times are strings because a double holds whole numbers exactly only up to 2^53, which
        // nanoseconds pass after about 104 days.
        moves.prepend(QJsonObject{{u"moved"_s, QString::number(move.moved.nanoseconds)}, {u"items"_s, items}, {u"notes"_s, notes}});
    }
    return moves;
}

RecentMoves RecentMoves::read(const QJsonArray &written, const QString &root)
{
    // What can't be read as a number becomes 0, and a move with that time is dropped by the next
    // `isEmpty`.
    const auto time = [](const QJsonValue &value) { return FileTime{value.toString().toLongLong()}; };
    RecentMoves moves;
    for (const QJsonValue &value : written) {
        QList<FileMover::Moved> items;
        for (const QJsonValue &item : value["items"_L1].toArray())
            items.append({item[0].toString(), item[1].toString()});
        Move move(time(value["moved"_L1]), items);
        // Only the time of creation was written, so it serves for both times here.
        for (const QJsonValue &note : value["notes"_L1].toArray())
            move.notes.insert(note[0].toString(), {NoteSummary::make(note[0].toString(), note[1].toString(), time(note[2]), time(note[2]), root), note[3].toString()});
        moves.m_moves.append(move);
    }
    return moves;
}
