#pragma once

#include "base/FileTime.h"

#include <QString>

#include <optional>

/// The two dates of a file or folder. Links are followed; nothing is answered for what doesn't exist.
///
/// A file system can't set the birth time of a file, and a replaced file is born anew. So the creation date stands in
/// an extended attribute; without one, the birth time counts, then the modification date.
namespace FileDates {

struct Dates {
    FileTime created;
    FileTime modified;

    friend bool operator==(const Dates &, const Dates &) = default;
};

/// Tells whether a file is still the one that was read, with one look at it. Some programs put the old date back; no inode, since
/// many drives number anew at each mount.
struct Stamp {
    FileTime modified;
    FileTime changed; ///< nobody can set this one
    qint64 size = 0;

    friend bool operator==(const Stamp &, const Stamp &) = default;
};

std::optional<Stamp> stamp(const QString &file);
std::optional<Dates> of(const QString &file);
std::optional<FileTime> created(const QString &file);
/// Cheaper than the others: one look at the file.
std::optional<FileTime> modified(const QString &file);

/// False when the file may not be changed.
bool setModified(const QString &file, FileTime date);

/// When this file itself was made, by the file system's clock, whatever its creation date says. The earliest time where the
/// file system doesn't know.
FileTime born(int descriptor);
/// The same for an open file.
FileTime modified(int descriptor);
bool setCreated(int descriptor, FileTime date);
bool setModified(int descriptor, FileTime date);

} // namespace FileDates
