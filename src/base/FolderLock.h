#pragma once

#include "base/FileDescriptor.h"

#include <QString>

#include <optional>

/// A folder that one program at a time has to itself, among those that ask. It ends with this value, and with the program.
class FolderLock {
public:
    /// Nothing while another program has it. Where the file system knows no locks, everybody gets it.
    static std::optional<FolderLock> take(const QString &folder);

    FolderLock() = default;

private:
    explicit FolderLock(FileDescriptor folder) : m_folder(std::move(folder)) {}

    FileDescriptor m_folder;
};
