#pragma once

#include <QString>

/// The carets of both editors side by side, at places where they could differ.
namespace CaretSheet {

/// As a PNG file; the sizes are printed. Whether the file could be written.
bool write(const QString &picture);

} // namespace CaretSheet
