#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

/// The bytes of a note file as text.
namespace NoteEncoding {

/// Without a byte order mark, and with line feeds only. Reads UTF-8, UTF-16 with its mark, the old Japanese encodings
/// and Windows-1252; nothing when the bytes are no text: no character is ever lost.
std::optional<QString> decode(const QByteArray &bytes);

} // namespace NoteEncoding
