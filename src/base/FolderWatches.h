#pragma once

#include "base/FileDescriptor.h"
#include "base/FolderListing.h"

#include <QHash>
#include <QStringList>

#include <functional>
#include <optional>

/// The system's watches on a folder and all folders below it, each of which needs one of its own.
class FolderWatches {
public:
    enum State {
        Complete,
        Incomplete, ///< the user may have no more watches; some folders go unwatched
        RootMissing,
    };
    using Visit = std::function<void(const QString &path, const FolderEntry &entry)>;

    /// Watches everything anew and shows each item to `visit`, after its folder's watch stands. `goOn` may end it early.
    FolderWatches(const QString &root, const QStringList &hiddenFolders, const Visit &visit, const std::function<bool()> &goOn);

    State state() const { return m_state; }
    int descriptor() const { return *m_inotify; }

    /// What the system's events call this folder; nothing for one that is no longer watched.
    std::optional<QString> folder(int watch) const;
    /// Whether the watch is on the root or on a folder that the root lies in.
    bool isAtOrAboveRoot(int watch) const { return m_above.contains(watch); }

    /// Whether a folder of this name is watched when it appears.
    bool isWatched(const QString &name) const { return !name.startsWith(u'.') || m_hiddenFolders.contains(name); }
    void add(const QString &folder, const Visit &visit, const std::function<bool()> &goOn);
    /// For a folder that was moved away: its watches would go on under the old names.
    void remove(const QString &folder);
    /// The system has removed this one itself.
    void forget(int watch) { m_folders.remove(watch); }

private:
    bool watchOne(const QString &folder);
    void watchAbove();

    QString m_root;
    QStringList m_hiddenFolders;
    FileDescriptor m_inotify;
    QHash<int, QString> m_folders;
    QList<int> m_above;
    State m_state = Complete;
};
