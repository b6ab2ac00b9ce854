#pragma once

#include <QStringList>

#include <optional>

/// Notes that are named on the command line.
namespace NoteOperand {

/// The text as the program opens it, when the file is one of UTF-8. It is never written.
std::optional<QString> read(const QString &path);
/// All notes below a folder, in order; a note by itself.
QStringList notes(const QString &path);

} // namespace NoteOperand
