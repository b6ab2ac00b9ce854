#include "core/notes/NoteIDs.h"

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

void NoteIDs::carry(const QString &from, const QString &to)
{
    const QMutexLocker locked(&lock);
    // The next note with the old name is another one, so the old name must not keep the id.
    if (const qint64 id = from == to ? 0 : ids.take(from))
        ids.insert(to, id);
}
