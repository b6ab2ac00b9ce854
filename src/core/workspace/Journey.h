#pragma once

#include "base/FileMover.h"

#include <QHash>
#include <QList>
#include <QMap>

/// What has moved since some moment, one thing after the other: where everything lies now, and where it lay.
class Journey {
public:
    Journey() = default;
    explicit Journey(const QList<FileMover::Moved> &items) { add(items); }

    void add(const QList<FileMover::Moved> &items);
    /// Whatever moved by itself, from its first place to its last.
    QList<FileMover::Moved> items() const;

    /// Where the thing lies now that lay there, or in a folder there.
    QString now(const QString &path) const;
    /// The same for a path from other computers, which may differ in case and composition.
    QString nowInAnyCase(const QString &path) const;
    /// Where the thing lay that lies there now.
    QString then(const QString &path) const;

private:
    void add(const FileMover::Moved &item);

    QHash<QString, QString> m_now;
    QMap<QString, QString> m_then; ///< in order, so that what lies in a folder is found at once
    QHash<QString, QString> m_names; ///< keys of the first places, with their names
};
