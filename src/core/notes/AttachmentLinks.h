#pragma once

#include <QString>

#include <optional>

/// Keeps the links of a note on their files when one of both moves. Links in code, to the web and to files that don't exist
/// stay as they are, and so does what follows a path ("#page=2").
namespace AttachmentLinks {

/// The text for a note that went from one folder to another; nothing when no link changes.
std::optional<QString> moving(const QString &text, const QString &fromFolder, const QString &toFolder);
/// The text after an attachment was renamed or moved, which has happened already; nothing when no link means it.
std::optional<QString> renaming(const QString &text, const QString &noteFolder, const QString &from, const QString &to);

} // namespace AttachmentLinks
