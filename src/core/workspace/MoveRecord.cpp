/*
 * Keeps a journal of moves: one file of JSON lines for each record, in a folder that all
 * workspaces share. A record starts with its root, and each batch of moves is appended and
 * synchronised before add() returns. When the object dies, its destructor either removes the file
 * or lets the work stay; what has no file then goes into a list that lasts as long as the program.
 * leftBehind() makes records from both sources again, and steps() asks the drive which of the
 * noted moves have really happened. One mutex guards the list and the index of files.
 */
#include "core/workspace/MoveRecord.h"

#include "base/AppFolders.h"
#include "base/FailingDrive.h"
#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/FolderSync.h"
#include "base/MountedDisks.h"
#include "core/notes/NotePaths.h"
#include "core/workspace/NearbyNote.h"

#include <QDir>
#include <QFile>
#include <QHash>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QMap>
#include <QMutex>
#include <QUuid>

#include <algorithm>
#include <fcntl.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

QString folder() { return AppFolders::state() + u"/moves"_s; }

/// One disk that is back is reason enough to go on: others may never come.
bool areAllAway(const QStringList &disks) { return !disks.isEmpty() && std::ranges::all_of(disks, MountedDisks::isAway); }

/// What is left to do.
struct Work {
    QString root;
    QList<FileMover::Moved> moves = {};
    NewTitle title = {};
    // Empty means that nothing is waited for. Otherwise the work waits only while every one of
    // these disks is away.
    QStringList awaited = {};
    std::optional<NearbyFile> nearby = {};
};
/// While there is no room to write it down.
struct Remembered : Work {
    FileTime begun;
};
// Shared by all threads. The methods here don't lock: their callers hold the mutex, which can't be
// locked twice by one thread.
struct Memory {
    QMutex mutex;
    QList<Remembered> left;
    QHash<QString, QString> onDisk; ///< the workspaces of all records that were written or read here, by their paths

    bool isAnyLeft(const QString &root) const
    {
        return std::ranges::any_of(left, [&root](const Remembered &one) { return one.root == root && !areAllAway(one.awaited); });
    }
    // Paths compare as text, which is their order in time, as the names begin with the time padded
    // to 20 digits: 5 becomes "…05" and sorts before "…12". A record without a path comes after
    // all that have files.
    bool isAnyBefore(const QString &path, const QString &root) const
    {
        const QStringList all = onDisk.keys(root);
        return isAnyLeft(root) || std::ranges::any_of(all, [&path](const QString &other) { return path.isEmpty() || other < path; });
    }
};
Memory &memory()
{
    static auto &memory = *new Memory; // never destroyed: links may still follow when the program ends
    return memory;
}

// Null and an empty text are different: setTitle() writes null where there was no former title,
// and that comes back as nothing.
std::optional<QString> formerIn(const QJsonObject &line)
{
    const QJsonValue former = line.value("former"_L1);
    return former.isString() ? std::optional(former.toString()) : std::nullopt;
}

/// The workspace may have been mounted elsewhere since it was begun.
void setRoot(Work &work, const QString &root)
{
    // Reads the old root at each call, so work.root may only change once all paths have been
    // converted.
    const auto place = [&](const QString &path) { return NotePaths::moved(path, work.root, root); };
    for (FileMover::Moved &move : work.moves)
        move = {place(move.from), place(move.to)};
    if (work.nearby)
        work.nearby->path = place(work.nearby->path);
    // These disks were noted for the old place; from there on the work counts as ready.
    work.awaited.clear();
    work.root = root;
}

// Later lines win over earlier ones, only moves add up. A line that can't be parsed gives an empty
// object and is passed over. The order matters: a root line converts just the moves that stand
// before it.
Work read(QFile &record)
{
    Work work;
    while (!record.atEnd()) {
        const QJsonObject line = QJsonDocument::fromJson(record.readLine()).object();
        if (line.contains("root"_L1))
            setRoot(work, line.value("root"_L1).toString());
        else if (line.contains("awaits"_L1))
            work.awaited = line.value("awaits"_L1).toVariant().toStringList();
        else if (line.contains("near"_L1))
            work.nearby = {line.value("near"_L1).toString(), {line.value("modified"_L1).toString().toLongLong()}};
        else if (line.contains("title"_L1))
            work.title = {line.value("title"_L1).toString(), formerIn(line)};
        else if (line.contains("from"_L1))
            work.moves.append({line.value("from"_L1).toString(), line.value("to"_L1).toString()});
    }
    return work;
}

/// Where something went on to.
QString placeAfter(const MoveRecord::Moves &later, QString path)
{
    // Each list stands for one record, the oldest first, and at most one of its moves applies.
    // With a→b in the first and b→c in the second, a/x.md becomes b/x.md and then c/x.md.
    for (const auto &moves : later) {
        const auto next = std::ranges::find_if(moves, [&path](const FileMover::Moved &move) { return NotePaths::isWithin(path, move.from); });
        if (next != moves.end())
            path = NotePaths::moved(path, next->from, next->to);
    }
    return path;
}

} // namespace

// The date is taken from m_file, since the parameter has been moved from by then; m_file has to
// stay declared before m_begun.
MoveRecord::MoveRecord(const QString &root, const QString &path, FileDescriptor file)
    : m_root(root)
    , m_path(path)
    , m_file(std::move(file))
    , m_begun(m_file ? FileDates::born(*m_file) : FileTime::now())
{
    const QMutexLocker locker(&memory().mutex);
    if (m_file)
        memory().onDisk.insert(path, root);
}

MoveRecord::~MoveRecord()
{
    // Before the lock, as write() takes the same mutex when it fails. In that case the file is
    // gone, and the work is remembered below instead.
    if (!m_isKept && !m_isLeft && !m_awaited.isEmpty())
        write({QJsonObject{{u"awaits"_s, QJsonArray::fromStringList(m_awaited)}}});
    const QMutexLocker locker(&memory().mutex);
    const bool isWaiting = !m_isKept && !m_awaited.isEmpty();
    // Whoever finishes earlier work has to know where things have gone on to.
    const bool stays = m_isKept || m_isLeft || isWaiting || (!m_moves.isEmpty() && memory().isAnyBefore(m_path, m_root));
    // A record with a file needs no entry here. Disks are only handed on if it is waiting, so that
    // one that was kept counts as ready at the next chance.
    if (stays && !m_file)
        memory().left.append({{m_root, m_moves, m_title, isWaiting ? m_awaited : QStringList()}, m_begun});
    // A waiting record keeps its file but leaves the index, so later ones needn't stay for its
    // sake: tellEarlier() can add to it where things have gone.
    if (!stays)
        removeFile();
    else if (isWaiting)
        memory().onDisk.remove(m_path);
}

void MoveRecord::await(const QStringList &disks)
{
    const QMutexLocker locker(&memory().mutex); // whoever rewrites an open note may say so, too
    m_awaited = disks;
}

bool MoveRecord::isWaiting() const { return areAllAway(m_awaited); }

bool MoveRecord::isAway() const
{
    return std::ranges::any_of(m_moves, [](const FileMover::Moved &move) { return MountedDisks::isAway(move.from) || MountedDisks::isAway(move.to); });
}

// The mutex must be held. Without m_file, later writes do nothing, and the destructor puts what
// has to stay into the list.
void MoveRecord::removeFile()
{
    if (!m_file)
        return;
    QFile::remove(m_path);
    m_file = FileDescriptor();
    memory().onDisk.remove(m_path);
}

void MoveRecord::write(const QList<QJsonObject> &lines)
{
    if (!m_file)
        return;
    QByteArray bytes;
    for (const QJsonObject &line : lines)
        bytes += QJsonDocument(line).toJson(QJsonDocument::Compact) + '\n';
    // A short write counts as a failure, just like -1. The moves are still in m_moves, so the
    // object can go on without its file. Callers must not hold the mutex.
    if (::write(*m_file, bytes.constData(), size_t(bytes.size())) == bytes.size())
        return;
    const QMutexLocker locker(&memory().mutex);
    removeFile(); // half a record would be half the work
}

std::shared_ptr<MoveRecord> MoveRecord::begin(const QString &root)
{
    QDir().mkpath(folder());
    // Their names put them in order: file systems may give several the same date.
    const QString path = folder() + u"/%1-"_s.arg(FileTime::now().nanoseconds, 20, 10, QChar(u'0')) + QUuid::createUuid().toString(QUuid::WithoutBraces);
    // If this fails, the record works without a file. Appending matters for the same flags in
    // leftBehind(), where reading has moved the position.
    FileDescriptor file(::open(QFile::encodeName(path).constData(), O_CREAT | O_EXCL | O_RDWR | O_APPEND | O_CLOEXEC, 0600));
    std::shared_ptr<MoveRecord> record(new MoveRecord(root, path, std::move(file)));
    record->write({QJsonObject{{u"root"_s, root}}});
    return record;
}

bool MoveRecord::isAnyLeft(const QString &root)
{
    {
        const QMutexLocker locker(&memory().mutex);
        if (memory().isAnyLeft(root))
            return true;
    }
    const QStringList names = QDir(folder()).entryList(QDir::Files);
    return std::ranges::any_of(names, [&root](const QString &name) {
        QFile file(folder() + u'/' + name);
        const Work work = file.open(QIODevice::ReadOnly) ? read(file) : Work();
        return work.root == root && !areAllAway(work.awaited);
    });
}

void MoveRecord::findFormer(const QString &root)
{
    for (const QString &name : QDir(folder()).entryList(QDir::Files)) {
        QFile file(folder() + u'/' + name);
        const Work work = file.open(QIODevice::ReadWrite) ? read(file) : Work();
        // The note is looked for at the same place below the new root as it had below the old one.
        if (!work.nearby || work.root == root || !isAt(NotePaths::moved(work.nearby->path, work.root, root), *work.nearby))
            continue;
        // read() has gone through to the end, so this line lands behind all others and converts
        // them at the next reading.
        if (!FileNames::isTaken(work.nearby->path)) // else this is a copy
            file.write(QJsonDocument(QJsonObject{{u"root"_s, root}}).toJson(QJsonDocument::Compact) + '\n');
    }
}

void MoveRecord::tellEarlier(const QList<FileMover::Moved> &moves) const
{
    for (const auto &record : leftBehind(m_root).value_or(QList<std::shared_ptr<MoveRecord>>())) {
        // Before anything is skipped: otherwise the destructor could remove the file, or drop what
        // leftBehind() has taken out of the list.
        record->leave();
        if (record->m_awaited.isEmpty() || record->m_path >= m_path) // the disk may have come back just now
            continue;
        // The last place of each item, in a copy, because add() below extends m_moves. If a→b was
        // noted and b→c happens now, a→c is added.
        QMap<QString, QString> places;
        for (const auto &[from, to] : std::as_const(record->m_moves))
            places.insert(from, to);
        for (const auto &[from, to] : places.asKeyValueRange()) {
            if (const QString place = placeAfter({moves}, to); place != to)
                record->add({from, place}); // counts in place of the one before
        }
    }
}

// Whoever drops one of these records without keep() or leave() declares its work done, and its
// file may be removed.
std::optional<QList<std::shared_ptr<MoveRecord>>> MoveRecord::leftBehind(const QString &root)
{
    QList<std::shared_ptr<MoveRecord>> records;
    for (const QString &name : QDir(folder()).entryList(QDir::Files, QDir::Name)) {
        const QString path = folder() + u'/' + name;
        FileDescriptor file(::open(QFile::encodeName(path).constData(), O_RDWR | O_APPEND | O_CLOEXEC));
        // The records made so far are kept, or their destructors could delete work that nobody has
        // done. With other errors only this file is passed over.
        if (!file && isDriveFailing(errno)) {
            std::ranges::for_each(records, &MoveRecord::keep);
            return {};
        }
        QFile text;
        if (!file || !text.open(*file, QIODevice::ReadOnly))
            continue;
        const Work work = read(text);
        if (work.root != root)
            continue;
        std::shared_ptr<MoveRecord> record(new MoveRecord(root, path, std::move(file)));
        record->m_moves = work.moves;
        record->m_title = work.title;
        record->m_awaited = work.awaited;
        records.append(record);
    }
    QList<Remembered> remembered;
    {
        // Copied and removed under one lock, so that two callers can't get the same work. The lock
        // ends before the loop, as the constructor takes it again.
        const QMutexLocker locker(&memory().mutex);
        remembered = memory().left;
        memory().left.removeIf([&root](const Remembered &left) { return left.root == root; });
    }
    for (const Remembered &left : std::as_const(remembered)) {
        if (left.root != root)
            continue;
        std::shared_ptr<MoveRecord> record(new MoveRecord(root, {}, FileDescriptor()));
        record->m_begun = left.begun;
        record->m_moves = left.moves;
        record->m_title = left.title;
        record->m_awaited = left.awaited;
        records.append(record);
    }
    return records;
}

void MoveRecord::add(const QList<FileMover::Moved> &moves)
{
    QList<QJsonObject> lines;
    for (const FileMover::Moved &move : moves) {
        // Only a repeated destination is skipped. a→b followed by a→c leaves both in m_moves, and
        // steps() drops the first.
        if (m_places.value(move.from) == move.to)
            continue;
        m_places.insert(move.from, move.to);
        m_moves.append(move);
        lines.append({{u"from"_s, move.from}, {u"to"_s, move.to}});
    }
    if (lines.isEmpty())
        return;
    write(lines);
    synchronise();
}

void MoveRecord::synchronise()
{
    if (!m_file)
        return;
    ::fsync(*m_file);
    // Synchronising a file doesn't secure its name in the folder; once for each record is enough.
    if (!std::exchange(m_isNameSafe, true)) {
        for (const QString &around : {folder(), FileNames::folderOf(folder())}) // the first record has a new folder
            synchroniseFolder(around);
    }
}

// Not synchronised here; the next add() with something new does that for the whole file.
void MoveRecord::setTitle(const NewTitle &title)
{
    m_title = title;
    write({QJsonObject{{u"title"_s, title.text}, {u"former"_s, title.former ? QJsonValue(*title.former) : QJsonValue()}}});
}

void MoveRecord::setNearby(const NearbyFile &note)
{
    // Goes into the file alone, so a record without one doesn't remember it. The time is written
    // as text because a double is exact only up to 2^53.
    write({QJsonObject{{u"near"_s, note.path}, {u"modified"_s, QString::number(note.modified.nanoseconds)}}});
}

std::optional<MoveRecord::Moves> MoveRecord::moves(const QList<std::shared_ptr<MoveRecord>> &records)
{
    auto moves = steps(records);
    // From the oldest on, so the later steps are still as they were: a→b and b→c become a→c and
    // b→c.
    for (qsizetype i = 0; moves && i < moves->size(); ++i) {
        for (FileMover::Moved &move : (*moves)[i])
            move.to = placeAfter(moves->sliced(i + 1), move.to);
    }
    return moves;
}

QStringList MoveRecord::placesNow(const QStringList &paths, const QString &root)
{
    // If the records can't be read, the paths come back unchanged, still one for each that was
    // given.
    const auto records = leftBehind(root).value_or(QList<std::shared_ptr<MoveRecord>>());
    std::ranges::for_each(records, &MoveRecord::leave);
    const Moves steps = MoveRecord::steps(records).value_or(Moves());
    QStringList places;
    for (const QString &path : paths)
        places.append(placeAfter(steps, path));
    return places;
}

std::optional<MoveRecord::Moves> MoveRecord::steps(const QList<std::shared_ptr<MoveRecord>> &records)
{
    Moves steps;
    // From the newest back, since an older move can only be checked by where its target went
    // later. Prepending restores the order.
    for (auto record = records.rbegin(); record != records.rend(); ++record) {
        const auto known = (*record)->steps(steps);
        if (!known)
            return {};
        steps.prepend(*known);
    }
    return steps;
}

std::optional<QList<FileMover::Moved>> MoveRecord::steps(const Moves &later) const
{
    QList<FileMover::Moved> steps;
    bool isKnown = true;
    const auto isTaken = [&isKnown](const QString &file) {
        const bool isThere = FileNames::isTaken(file);
        // errno has to be looked at right after the question. One failing answer makes the whole
        // result unknown, as a missing file would otherwise pass for a move that didn't happen.
        isKnown &= isThere || !isDriveFailing(errno);
        return isThere;
    };
    for (const FileMover::Moved &move : m_moves) {
        // A name that was taken at the last moment stands before the one that the item got, and a folder before what is in it, when
        // it met another one.
        steps.removeIf([&move](const FileMover::Moved &earlier) { return NotePaths::isWithin(move.from, earlier.from); });
        // A move has happened if its target is there and its source is free. For a→b with a later
        // b→c, that means c exists and a doesn't.
        if (isTaken(placeAfter(later, move.to)) && !isTaken(move.from))
            steps.append(move);
    }
    return isKnown ? std::optional(steps) : std::nullopt;
}
