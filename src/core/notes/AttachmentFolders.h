#pragma once

#include <QStringList>

#include <optional>

/// The folders of a workspace that hold files and not notes.
namespace AttachmentFolders {

/// The one from the settings, as an absolute path. Nothing when none is set, or when it isn't strictly inside the workspace:
/// the setting also comes from other computers.
std::optional<QString> chosen(const QString &root);
/// What to store for a folder that somebody chose: its path below the workspace, empty for the usual one. Nothing when notes or
/// what the program keeps would be taken for attachments.
std::optional<QString> setting(const QString &folder, const QString &root);
/// The chosen one, then those that every workspace may have. They needn't exist.
QStringList all(const QString &root);
/// Where the trash keeps what was in them.
QStringList trashed(const QString &root);
/// All of these. What lies in them is no note, whatever its name says.
QStringList withTrashed(const QString &root);
bool contain(const QStringList &folders, const QString &file);
/// Why a folder of notes can't lie at this place, in words for the user: it would be taken for one of these, for the archive or for the
/// templates, and its notes would leave the list. Nothing when it can.
std::optional<QString> whyNotForNotes(const QString &place, const QString &root);

} // namespace AttachmentFolders
