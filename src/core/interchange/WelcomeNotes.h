#pragma once

#include <QString>

#include <optional>

/// The first notes of a new workspace, which show what the program can do. In the user's language.
namespace WelcomeNotes {

/// Writes them into a folder that has nothing to be seen in it, and answers the note to open. `documents`: the user's folder
/// for documents, to tell where the new one is.
std::optional<QString> seed(const QString &folder, const QString &documents);
/// The words for where the folder is; `language` is a code like "ja".
QString placeName(const QString &folder, const QString &documents, const QString &language);

} // namespace WelcomeNotes
