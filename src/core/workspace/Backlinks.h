#pragma once

#include "base/FileTime.h"
#include "base/SerialQueue.h"
#include "core/markdown/WikiLinks.h"

#include <QList>
#include <QObject>

class Workspace;

/// The notes that link to the open one, with the line that does. Whoever shows them makes one of these: as long as nobody
/// does, nothing is looked for.
class Backlinks : public QObject {
    Q_OBJECT
public:
    explicit Backlinks(Workspace &workspace, QObject *parent = nullptr);

    /// By title.
    const QList<Backlink> &items() const { return m_items; }

signals:
    void changed();

private:
    /// A note whose index names a link to the open one.
    struct Source {
        QString path;
        QString title;
        FileTime modified;
        friend bool operator==(const Source &, const Source &) = default;
    };
    static QList<Backlink> read(const QList<Source> &sources, const QString &note);
    void refresh();
    void take(const QList<Backlink> &items);

    Workspace &m_workspace;
    QList<Backlink> m_items;
    QString m_note;
    QList<Source> m_sources; ///< what `m_items` were read from
    int m_generation = 0;
    SerialQueue m_queue{QStringLiteral("Backlinks")};
};
