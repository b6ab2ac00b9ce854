#pragma once

#include <QString>

/// Times what opening a large note in the classic editor and typing in its middle consist of.
namespace LargeNoteTimes {

/// Nothing when the note can't be read. PERF_KEYS: how many letters are typed, 40 if it doesn't say.
void print(const QString &note);

} // namespace LargeNoteTimes
