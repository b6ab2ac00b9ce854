#pragma once

#include <QString>

#include <optional>

/// Where a note lies now that had another title on another computer, and so another file name: sync programs make a new file then
/// and delete the old one, since the text isn't the same. `text` is what the old file held.
std::optional<QString> retitledNote(const QString &file, const QString &text);
