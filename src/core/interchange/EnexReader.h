#pragma once

#include "core/interchange/ImportedNote.h"

#include <QIODevice>

#include <functional>

/// Reads the ENEX files that note programs exchange.
namespace EnexReader {

/// Calls `take` with each note as soon as it is read, until it answers false. Answers whether the file was whole.
bool read(QIODevice &file, const std::function<bool(ImportedNote)> &take);
/// How many notes the file holds, without understanding them.
int count(QIODevice &file);
/// "20240102T030405Z"
std::optional<FileTime> date(const QString &text);

} // namespace EnexReader
