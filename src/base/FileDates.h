#pragma once

#include "base/FileTime.h"

#include <QString>

#include <optional>

/// The two dates of a file or folder. Links are followed; nothing is answered for what doesn't exist.
///
/// A file system can't set the birth time of a file, and a replaced file is born anew. So the creation date stands in
/// an extended attribute. Sync programs, archives and sticks lose that: then the oldest counts of all dates that are known, the
/// file's own and the one that somebody remembers.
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
/// `remembered`: a creation date for a file that doesn't say it.
std::optional<Dates> of(const QString &file, std::optional<FileTime> remembered = {});
std::optional<FileTime> created(const QString &file);
/// Since when this very file is there, whatever its dates say: a copy is younger than what it was made of.
std::optional<FileTime> arrived(const QString &file);
/// Cheaper than the others: one look at the file.
std::optional<FileTime> modified(const QString &file);

/// False when the file may not be changed.
bool setModified(const QString &file, FileTime date);

/// The same for an open file.
FileTime created(int descriptor, std::optional<FileTime> remembered = {});
/// When this file itself was made, by the file system's clock, whatever its creation date says. The earliest time where the
/// file system doesn't know.
FileTime born(int descriptor);
FileTime modified(int descriptor);
bool setCreated(int descriptor, FileTime date);
bool setModified(int descriptor, FileTime date);

} // namespace FileDates
