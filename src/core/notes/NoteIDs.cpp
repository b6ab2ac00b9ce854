#include "core/notes/NoteIDs.h"

#include "core/notes/MovedPaths.h"

#include <QHash>
#include <QMutex>

namespace {

QMutex lock;
QHash<QString, qint64> ids;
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
    ids.insert(carried);
}
