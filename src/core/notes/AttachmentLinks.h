#pragma once

#include <QString>

#include <optional>

/// Keeps the links of a note on their files when one of both moves. Links in code, to the web and to files that don't exist
/// stay as they are, and so does what follows a path ("#page=2").
namespace AttachmentLinks {

/// The text for a note that went from one folder to another; nothing when no link changes. `movedAlong`: what lay in this
/// folder came with the note.
std::optional<QString> moving(const QString &text, const QString &fromFolder, const QString &toFolder, const QString &movedAlong = {});
/// The text after a folder was renamed or moved, which has happened already: links to what lies in it follow. `writtenFor`:
/// the folder in which the note lay then.
std::optional<QString> followingFolder(const QString &text, const QString &writtenFor, const QString &noteFolder, const QString &from, const QString &to);
/// The text after an attachment was renamed or moved, which has happened already; nothing when no link means it.
std::optional<QString> renaming(const QString &text, const QString &noteFolder, const QString &from, const QString &to);
/// A text whose links were changed, but those as they were `before` that led somewhere from the folder.
QString keepingLive(const QString &changed, const QString &before, const QString &folder);

} // namespace AttachmentLinks
