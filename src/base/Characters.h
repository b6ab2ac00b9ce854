#pragma once

#include "base/TextRange.h"

#include <QStringView>

/// What a reader takes for one character, however many units it has ("が" in two parts, an emoji family).
namespace Characters {

qsizetype count(QStringView text);
/// The start of the character after the one at `offset`; the end of the text at the end.
qsizetype next(QStringView text, qsizetype offset);
/// The start of the character before `offset`, or of the one that `offset` lies inside.
qsizetype previous(QStringView text, qsizetype offset);
/// The character that holds the unit at `offset`; empty at the end of the text.
TextRange range(QStringView text, qsizetype offset);
/// What Backspace takes away before `offset`: in scripts whose syllables are typed sign by sign, as Thai, Hindi and pointed Hebrew,
/// the last sign; else the whole character.
TextRange erasedBefore(QStringView text, qsizetype offset);
/// At most the first `count` characters.
QStringView prefix(QStringView text, qsizetype count);

} // namespace Characters

/// Words, Japanese ones by dictionary.
namespace Words {

/// Counts what has letters, digits or ideographs; spaces and punctuation don't count.
qsizetype count(QStringView text);
/// What a double click at `offset` selects: a word, else the run between two breaks. At the end of the text, the last one.
TextRange range(QStringView text, qsizetype offset);
/// The end of the next word after `offset`; the end of the text when none follows.
qsizetype nextEnd(QStringView text, qsizetype offset);
/// The start of the word before `offset`; 0 when there is none.
qsizetype previousStart(QStringView text, qsizetype offset);

} // namespace Words
