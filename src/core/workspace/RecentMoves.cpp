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
        for (const QString &name : LinkPath::decoded(LinkPath::path(address)).value_or(QString()).split(u'/'))
            names.insert(key(name));
    }
    return names;
}

} // namespace

void RecentMoves::add(const QList<FileMover::Moved> &moves, const LibraryContents &notes)
{
    const MovedPaths moved(moves);
    for (Move &earlier : m_moves) // others have these places now
        earlier.notes.removeIf([&moved](const std::pair<const QString &, NoteSummary &> &note) { return moved.leadTo(note.first); });
    Move move{FileTime::now(), moves, {}};
    if (move.items.removeIf([](const FileMover::Moved &item) { return item.to.isEmpty(); }) > 0)
        forgetDeleted(moved);
    if (move.items.isEmpty())
        return;
    for (const QString &vault : MountedDisks::vaults(MountedDisks::Vaults::All)) {
        if (!NotePaths::isWithin(AppFolders::state(), vault)) // else nothing lies open there
            m_vaults.insert(vault);
    }
    const auto keep = [&move](const NoteSummary &note) {
        if (note->created.nanoseconds < move.moved.nanoseconds - young)
            move.notes.insert(note->path, note);
    };
    for (const FileMover::Moved &item : std::as_const(move.items)) {
        if (const auto position = notes.positions.constFind(item.from); position != notes.positions.cend())
            keep(notes.notes[*position]);
        else if (!NotePaths::isNote(item.from))
            std::ranges::for_each(notes.notes, [&](const NoteSummary &note) { NotePaths::isWithin(note->path, item.from) ? keep(note) : void(); });
    }
    if (m_moves.size() >= mostMoves)
        m_moves.removeFirst();
    m_moves.append(move);
}

void RecentMoves::forgetDeleted(const MovedPaths &moved)
{
    for (qsizetype move = 0; move < m_moves.size(); ++move) {
        if (!m_moves.at(move).notes.isEmpty())
            m_moves[move].notes.removeIf([&, journey = since(move)](const std::pair<const QString &, NoteSummary &> &note) { return moved.now(journey.now(note.first)).isEmpty(); });
    }
}

bool RecentMoves::forget(const QString &file)
{
    qsizetype forgotten = 0;
    for (Move &move : m_moves)
        forgotten += move.notes.removeIf([&file](const std::pair<const QString &, NoteSummary &> &note) { return NotePaths::isWithin(note.first, file); });
    return forgotten > 0;
}

bool RecentMoves::isEmpty()
{
    m_moves.removeIf([oldest = FileTime::now().nanoseconds - memory](const Move &move) { return move.moved.nanoseconds < oldest; });
    return m_moves.isEmpty();
}

void RecentMoves::append(const RecentMoves &later)
{
    m_moves += later.m_moves;
    m_vaults += later.m_vaults;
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
    for (; move < m_moves.size(); ++move)
        journey.add(m_moves[move].items);
    return journey;
}

std::optional<RecentMoves::Note> RecentMoves::note(const QString &file) const
{
    for (qsizetype move = m_moves.size() - 1; move >= 0; --move) {
        const auto note = m_moves[move].notes.constFind(file);
        if (note == m_moves[move].notes.cend())
            continue;
        const Journey journey = since(move);
        const QString place = journey.now(file);
        return place == file ? std::nullopt : std::optional(Note{place, *note, m_moves[move].moved, journey});
    }
    return {};
}

QList<qsizetype> RecentMoves::namedIn(const QString &text) const
{
    const QSet<QString> names = namesIn(text);
    QList<qsizetype> moves;
    for (qsizetype move = m_moves.size() - 1; move >= 0; --move) {
        const auto isNamed = [&](const FileMover::Moved &item) {
            return names.contains(key(FileNames::fileName(item.from))) && since(move).now(item.from) != item.from;
        };
        if (std::ranges::any_of(m_moves[move].items, isNamed))
            moves.append(move);
    }
    return moves;
}

QJsonArray RecentMoves::written() const
{
    const auto isEncrypted = [this](const QString &place) { return std::ranges::any_of(m_vaults, [&](const QString &vault) { return NotePaths::isWithin(place, vault); }); };
    QJsonArray moves;
    qsizetype size = 0;
    for (qsizetype number = m_moves.size() - 1; number >= 0; --number) {
        const Move &move = m_moves[number];
        const Journey journey = m_vaults.isEmpty() ? Journey() : since(number);
        QJsonArray items, notes;
        for (const FileMover::Moved &item : move.items)
            items.append(QJsonArray{item.from, item.to});
        for (auto note = move.notes.cbegin(); note != move.notes.cend(); ++note) {
            const QString text = (*note)->texts.content().note();
            if (size + text.size() > room || isEncrypted(note.key()) || isEncrypted(journey.now(note.key())))
                continue;
            size += text.size();
            notes.append(QJsonArray{note.key(), text, QString::number((*note)->created.nanoseconds)});
        }
        moves.prepend(QJsonObject{{u"moved"_s, QString::number(move.moved.nanoseconds)}, {u"items"_s, items}, {u"notes"_s, notes}});
    }
    return moves;
}

RecentMoves RecentMoves::read(const QJsonArray &written, const QString &root)
{
    const auto time = [](const QJsonValue &value) { return FileTime{value.toString().toLongLong()}; };
    RecentMoves moves;
    for (const QJsonValue &value : written) {
        Move move{time(value["moved"_L1]), {}, {}};
        for (const QJsonValue &item : value["items"_L1].toArray())
            move.items.append({item[0].toString(), item[1].toString()});
        for (const QJsonValue &note : value["notes"_L1].toArray())
            move.notes.insert(note[0].toString(), NoteSummary::make(note[0].toString(), note[1].toString(), time(note[2]), time(note[2]), root));
        moves.m_moves.append(move);
    }
    return moves;
}
