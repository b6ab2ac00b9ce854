#pragma once

#include <QString>

/// What a note looks like in the editor.
namespace NotePicture {

/// As a PNG file. False when the note can't be read, or the picture not be written.
///
/// The environment may ask for more: VANTU_DARK=1 for the dark colours, VANTU_CARET for texts to put the caret before, one
/// after another, with "|" between them, VANTU_TABLES=tabs or =cells for tables as their lines.
bool write(const QString &note, const QString &picture);

} // namespace NotePicture
