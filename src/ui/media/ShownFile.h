#pragma once

#include "base/FileTime.h"

#include <QImage>
#include <QString>

#include <optional>

/// Reads what there is to show of a file, whatever its kind. Takes its time; any thread may ask.
namespace ShownFile {

/// A file as it was at some moment; another one after each change.
struct Version {
    FileTime modified;
    qint64 bytes = 0;

    friend bool operator==(const Version &, const Version &) = default;
};
/// Cheap enough for each painting. Nothing for what is no file.
std::optional<Version> version(const QString &file);

/// Whether a file can't be read because its drive fails, which may still know what the file is like.
bool isRefused(const QString &file);

/// What `read` finds in a file that was seen like this. Nothing for one that is away or refused just now: it may come back as it
/// was, and is no broken one.
template <typename Read> auto ifThere(const QString &file, const Version &seen, Read read) -> std::optional<decltype(read(file))>
{
    if (!version(file))
        return {};
    const auto found = read(file);
    return found != decltype(read(file))() || (version(file) == seen && !isRefused(file)) ? std::optional(found) : std::nullopt;
}

struct Facts {
    QSizeF size;                   ///< in logical pixels; empty for a file that shows nothing
    std::optional<double> seconds; ///< that a film or a recording lasts
    int pages = 0;                 ///< of a PDF

    friend bool operator==(const Facts &, const Facts &) = default;
};
Facts facts(const QString &file);

/// Scaled to fit into `box`: the picture, the first page, a frame from near the start, or the first lines of a text.
/// Null when nothing can be shown, and for a text of a few lines that isn't to be read: nearly white, it says less than the sign of
/// its type.
QImage picture(const QString &file, const QSize &box, bool isToBeRead = false);

} // namespace ShownFile
