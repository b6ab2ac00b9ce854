#pragma once

#include "base/FileTime.h"

#include <QString>

#include <optional>

/// What tells one version of a file from the next without reading it.
///
/// The date alone doesn't: some file systems count whole seconds, and some programs put the old date back.
class FileVersion {
public:
    /// Take it before reading the file: a change meanwhile then makes it another one.
    static std::optional<FileVersion> of(const QString &file);

    /// Whether `later` is surely the same. It isn't while a change could still have hidden in one tick of the file system's
    /// clock: then only the contents can tell.
    bool isStill(const std::optional<FileVersion> &later) const;
    /// Whether a drive may tell what the file was like seconds ago: those of other computers do, until somebody opens it.
    static bool mayBeOld(const QString &file);

    /// The number of the disk that a file or folder lies on now: another one when its disk has left an empty folder behind.
    static std::optional<quint64> diskOf(const QString &path);

private:
    quint64 m_device = 0;
    quint64 m_inode = 0;
    qint64 m_size = 0;
    FileTime m_modified;
    FileTime m_changed; ///< nobody can set this one
    FileTime m_seen;
};
