/*
 * Works out, applies and stores the difference between two JSON objects, entry by entry. What
 * `between` answers can be kept for the next start with `keep`, fetched with `left` and put onto
 * newer entries with `applied`, which leaves all entries that the difference doesn't name.
 */
#include "core/notes/WaitingEntries.h"

#include "core/notes/StateFile.h"

#include <QFile>

QJsonObject WaitingEntries::between(const QJsonObject &before, const QJsonObject &after)
{
    QJsonObject waiting;
    for (auto entry = before.begin(); entry != before.end(); ++entry) {
        if (!after.contains(entry.key()))
            waiting.insert(entry.key(), QJsonValue::Null);
    }
    for (auto entry = after.begin(); entry != after.end(); ++entry) {
        // A new entry has an undefined value before, so it differs too: from {a: 1, b: 2} to {b:
        // 3, c: 4} gives {a: null, b: 3, c: 4}.
        if (before.value(entry.key()) != *entry)
            waiting.insert(entry.key(), *entry);
    }
    return waiting;
}

QJsonObject WaitingEntries::applied(const QJsonObject &waiting, QJsonObject entries)
{
    for (auto entry = waiting.begin(); entry != waiting.end(); ++entry) {
        if (entry->isNull())
            entries.remove(entry.key());
        else
            entries.insert(entry.key(), *entry);
    }
    return entries;
}

void WaitingEntries::keep(const QJsonObject &waiting, const QString &name, const QString &root)
{
    // Removing the file makes `left` answer an empty object.
    if (waiting.isEmpty())
        QFile::remove(StateFile::path(root, name));
    else
        StateFile::write(StateFile::path(root, name), QJsonDocument(waiting));
}

QJsonObject WaitingEntries::left(const QString &name, const QString &root) { return StateFile::read(StateFile::path(root, name)).object(); }
