#pragma once

#include "base/FileError.h"
#include "base/FileNames.h"
#include "base/FileTime.h"

#include <QByteArray>

#include <optional>
#include <sys/types.h>

/// Writes whole files. Whatever happens meanwhile, the old text or the new one is there, complete.
///
/// Owner, mode, extended attributes and creation date survive. A link stays, and the file that it leads to is written; a file
/// with several names keeps them all. Where that needs it, the file itself is written over, and a `RescueCopy` has the new text
/// as long.
namespace FileWriter {

/// Dates that the file shall bear; without them its own creation date (or now, for a new file) and now.
struct Dates {
    std::optional<FileTime> created = {};
    std::optional<FileTime> modified = {};
    std::optional<FileTime> remembered = {}; ///< the creation date of a file that doesn't say it
};

/// When the disk has a file. Whoever writes thousands may wait for all of them at once, with `synchronise`, as long as their
/// contents are elsewhere too.
enum class Durable { Now, Later };

/// Writes or replaces `file`; its folder must exist. The result is the new modification date.
///
/// `replaced`: only a file that holds just this is replaced. When another program has written or removed it, even while the
/// new file was being made, the error is `ChangedSince`.
FileResult<FileTime> write(const QString &file, const QByteArray &data, const Dates &dates = {},
                           const std::optional<QByteArray> &replaced = {}, Durable durable = Durable::Now);

/// Why an existing file can't be written, as far as its rights tell; nothing when it can.
std::optional<FileError> refusal(const QString &file);

struct Created {
    QString file;
    FileTime modified;
};

/// Who may read and write a file, as its mode says; nothing when there is none.
std::optional<mode_t> rights(const QString &file);

/// Writes a new file and never replaces one. Without `rights` it has those of any new file.
FileResult<Created> create(const QString &file, const QByteArray &data, NameTaken taken = NameTaken::Fail, const Dates &dates = {},
                           Durable durable = Durable::Now, std::optional<mode_t> rights = {});

/// Waits until the disk has all that was written where `folder` is.
void synchronise(const QString &folder);

} // namespace FileWriter
