#pragma once

#include "core/notes/NoteIDs.h"

#include <QStringList>

/// Notes and folders that somebody has chosen in a menu or is dragging: they may get other names or folders until he has decided.
class FollowedItems {
public:
    explicit FollowedItems(const QStringList &items)
    {
        for (const QString &item : items)
            m_items.append({item, NoteIDs::id(item)});
    }

    QStringList now() const
    {
        QStringList items;
        for (const auto &[path, id] : m_items) {
            const QString place = NoteIDs::id(path) == id ? path : NoteIDs::path(id); // `path` looks at all notes
            items.append(place.isEmpty() ? path : place); // of what is gone, people are told
        }
        return items;
    }

private:
    QList<std::pair<QString, qint64>> m_items;
};
