#pragma once

#include <QString>

#include <optional>

/// Notes that are named on the command line.
namespace NoteOperand {

/// The text as the program opens it, when the file is one of UTF-8. It is never written.
std::optional<QString> read(const QString &path);

} // namespace NoteOperand
