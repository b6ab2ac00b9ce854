#pragma once

#include <QObject>
#include <QSet>
#include <QString>
#include <QStringList>

#include <memory>

/// Files that were asked for and aren't here yet.
struct CloudArrivals {
    QSet<QString> awaited;

    /// Notes how a file stands; whether it is an awaited one that has arrived.
    bool landed(const QString &path, bool isCurrent)
    {
        if (isCurrent)
            return awaited.remove(path);
        awaited.insert(path);
        return false;
    }
};

/// Watches a workspace in a cloud drive that keeps versions of its files, and brings them only when asked.
class CloudWatcher : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    /// Nothing for a folder that lies in no such drive. This system has none, so it is always nothing; sync programs write
    /// ordinary files, and those are watched like all others.
    static std::unique_ptr<CloudWatcher> watch(const QString &) { return nullptr; }

signals:
    /// Conflicts were settled; these are the notes with the other versions.
    void resolved(const QStringList &copies);
    /// Awaited files came, or files have gone.
    void downloaded();
};
