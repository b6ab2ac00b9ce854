#pragma once

#include <QString>
#include <QStringList>

#include <optional>

/// Finds the file behind an embed such as "![[photo.png]]", which names it without saying where it lies.
namespace EmbeddedFile {

/// Beside the note first, then in the attachment folders of its folder and of each folder above, then there in the archive. Any thread
/// may ask.
std::optional<QString> find(const QString &name, const QString &noteFolder);
/// The folders that are searched for a name, in this order. Nothing above the user's home is.
QStringList places(const QString &name, const QString &noteFolder);

} // namespace EmbeddedFile
