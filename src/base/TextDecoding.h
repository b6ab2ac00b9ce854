#pragma once

#include <QByteArrayView>
#include <QString>

#include <optional>

/// Bytes to text without loss: one wrong byte gives nothing instead of a replacement character.
namespace TextDecoding {

enum class Encoding { Utf8, Utf16, ShiftJis, EucJp, Iso2022Jp, Windows1252 };

/// UTF-16 needs a byte order mark. A mark at the start is no part of the text.
std::optional<QString> decode(QByteArrayView bytes, Encoding encoding);

/// Whether the bytes are 7-bit and switch to Japanese characters by escape sequences, which is valid UTF-8 too.
bool looksLikeIso2022Jp(QByteArrayView bytes);

} // namespace TextDecoding
