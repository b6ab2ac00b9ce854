#pragma once

#include "base/FileTime.h"

#include <QString>

#include <optional>

/// Finds a file again after somebody moved or renamed it.
///
/// Holds no open file, so that a drive can be ejected. Whoever replaces a file makes a new one: take a new reference
/// after each save.
class FileReference {
public:
    /// Nothing when there is no such file, or when its file system can't tell a file from a later one.
    static std::optional<FileReference> to(const QString &file);

    bool isAt(const QString &file) const;
    /// Where the file lies now, below `root`.
    std::optional<QString> find(const QString &root) const;

    friend bool operator==(const FileReference &, const FileReference &) = default;

private:
    quint64 m_device = 0;
    quint64 m_inode = 0;
    FileTime m_born;
};
