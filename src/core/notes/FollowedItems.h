#pragma once

#include "core/notes/NoteIDs.h"

#include <QStringList>

/// Notes and folders that somebody has chosen in a menu or is dragging: they may get other names or folders until he has decided.
class FollowedItems {
public:
    explicit FollowedItems(const QStringList &items)
    {
        for (const QString &item : items)
            m_ids.append(NoteIDs::id(item));
    }

    QStringList now() const
    {
        QStringList items;
        for (const qint64 id : m_ids)
            items.append(NoteIDs::path(id));
        return items;
    }

private:
    QList<qint64> m_ids;
};
