#pragma once

#include "base/FileMover.h"

#include <QHash>

/// Looks up paths among things that have moved, maybe thousands: they themselves, or a folder around them.
class MovedPaths {
public:
    explicit MovedPaths(const QList<FileMover::Moved> &items = {})
    {
        for (const FileMover::Moved &item : items)
            add(item);
    }
    void add(const FileMover::Moved &item) { m_now.insert(item.from, item.to); }

    bool contains(const QString &path) const { return mover(path) > 0; }
    /// Where it lies now; nothing when it is gone.
    QString now(const QString &path) const
    {
        const qsizetype end = mover(path);
        if (end <= 0)
            return path;
        const QString to = m_now.value(path.first(end));
        return to.isEmpty() ? QString() : to + path.sliced(end);
    }

private:
    /// How much of the path is the thing that moved; nothing when it stayed.
    qsizetype mover(const QString &path) const
    {
        qsizetype end = path.size();
        while (end > 0 && !m_now.contains(path.first(end)))
            end = path.lastIndexOf(u'/', end - 1);
        return end;
    }

    QHash<QString, QString> m_now;
};
