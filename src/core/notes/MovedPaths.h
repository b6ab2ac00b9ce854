#pragma once

#include "base/FileMover.h"

#include <QHash>
#include <QSet>

/// Looks up paths among things that have moved, maybe thousands: they themselves, or a folder around them.
class MovedPaths {
public:
    explicit MovedPaths(const QList<FileMover::Moved> &items = {})
    {
        for (const FileMover::Moved &item : items)
            add(item);
    }
    /// To look up what is kept under composed names.
    static QList<FileMover::Moved> composed(QList<FileMover::Moved> items)
    {
        for (FileMover::Moved &item : items)
            item = {FileNames::composed(item.from), FileNames::composed(item.to)};
        return items;
    }
    void add(const FileMover::Moved &item)
    {
        m_now.insert(item.from, item.to);
        m_places.insert(item.to);
    }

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
    /// Whether something that lies there came with one of them.
    bool leadTo(const QString &path) const { return within(path, m_places) > 0; }

private:
    /// How much of the path is the thing that moved; nothing when it stayed.
    qsizetype mover(const QString &path) const { return within(path, m_now); }
    static qsizetype within(const QString &path, const auto &items)
    {
        qsizetype end = path.size();
        while (end > 0 && !items.contains(path.first(end)))
            end = path.lastIndexOf(u'/', end - 1);
        return end;
    }

    QHash<QString, QString> m_now;
    QSet<QString> m_places;
};
