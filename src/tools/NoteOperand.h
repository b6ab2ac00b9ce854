#pragma once

#include <QStringList>

#include <optional>

/// Notes that are named on the command line.
namespace NoteOperand {

/// The text as the program opens it, when the file is one of UTF-8. It is never written.
std::optional<QString> read(const QString &path);
/// The same in any encoding that the program reads. Nothing, and a line on standard error, when it can't be read.
std::optional<QString> open(const QString &path);
/// All notes below a folder, in order; a note by itself.
QStringList notes(const QString &path);

} // namespace NoteOperand
