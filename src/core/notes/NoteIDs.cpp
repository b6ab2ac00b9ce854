#include "core/notes/NoteIDs.h"

#include "core/notes/MovedPaths.h"

#include <QHash>
#include <QMutex>

namespace {

QMutex lock;
QHash<QString, qint64> ids;
QHash<qint64, qint64> formerIDs; ///< of notes that got two, and which they kept
qint64 lastID = 0;

} // namespace

qint64 NoteIDs::id(const QString &path)
{
    const QMutexLocker locked(&lock);
    qint64 &id = ids[path];
    if (id == 0)
        id = ++lastID;
    return id;
}

QString NoteIDs::path(qint64 id)
{
    const QMutexLocker locked(&lock);
    while (formerIDs.contains(id))
        id = formerIDs.value(id);
    return ids.key(id);
}

void NoteIDs::carry(const QList<FileMover::Moved> &items)
{
    const MovedPaths paths(items);
    const QMutexLocker locked(&lock);
    // The next note with the old name is another one, so the old name must not keep the id.
    QHash<QString, qint64> carried;
    ids.removeIf([&](const std::pair<const QString &, qint64 &> &note) {
        const QString now = paths.now(note.first);
        if (now != note.first && !now.isEmpty())
            carried.insert(now, note.second);
        return now != note.first;
    });
    for (const auto &[path, id] : carried.asKeyValueRange()) {
        qint64 &kept = ids[path];
        const qint64 other = std::exchange(kept, kept == 0 ? id : std::min(kept, id));
        // Somebody has asked for the note by both names before this was known.
        if (other != 0 && other != id)
            formerIDs.insert(std::max(other, id), kept);
    }
}
