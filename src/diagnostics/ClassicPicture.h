#pragma once

#include <QString>

/// What a note looks like in the classic editor, after keys that were pressed in it.
namespace ClassicPicture {

/// As a PNG file. False when the note can't be read, which is told on standard error, or the picture not be written.
///
/// The environment may ask for more:
/// - VANTU_DARK=1: the dark colours
/// - VANTU_CARET: a text; the caret goes to the end of its line, and is marked. Text and caret are printed.
/// - VANTU_KEYS: pressed there, with commas between them: enter delete tab backtab up down left right home, complete for the
///   chosen suggestion; anything else is typed
/// - VANTU_TABLE_CELL=row,column: the caret goes into that cell of the first table, VANTU_TABLE_TEXT is typed there, and
///   VANTU_TABLE_KEYS are pressed
/// - VANTU_SNAPSHOT_WAIT: seconds until the picture is taken
/// - VANTU_DEBUG_GLYPHS: a text; prints how its line is laid out
bool write(const QString &note, const QString &picture);

} // namespace ClassicPicture
