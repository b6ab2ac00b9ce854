#pragma once

#include "base/FileError.h"
#include "base/FileNames.h"

#include <QList>

#include <functional>
#include <optional>

/// Moves and renames files and folders; never replaces anything, and refuses a folder into itself.
///
/// Missing parent folders are created. Other file systems are reached by copying, and what came into the source
/// meanwhile stays there. Renames that only change case work everywhere.
namespace FileMover {

struct Moved {
    QString from;
    QString to;

    friend bool operator==(const Moved &, const Moved &) = default;
};
/// Told what is about to move. When a name is taken at the last moment, it is told the next one.
using Announce = std::function<void(const QList<Moved> &)>;

/// The result is the path that the item has now.
FileResult<QString> move(const QString &from, const QString &to, NameTaken taken = NameTaken::Fail, const Announce &announce = {});

struct Merge {
    QList<Moved> moved; ///< in this order, also when an error ended it
    std::optional<FileError> error = {};
};

enum class Links {
    Followed,
    Kept, ///< nothing is merged into the folder that a link leads to
};
/// Moves `from` to `to`. A folder that meets a folder is merged into it, item by item; whatever else meets a taken name
/// gets a numbered one. Moving back exactly what the result lists, in reverse, undoes it.
Merge merge(const QString &from, const QString &to, const Announce &announce = {}, Links links = Links::Followed);

/// After this, a power cut neither takes these moves back nor leaves anything in both places.
void synchronise(const QList<Moved> &moved);

/// The folder itself, or a numbered one when its name belongs to a link or a file.
QString realFolder(const QString &folder);

} // namespace FileMover
