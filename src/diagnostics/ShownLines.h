#pragma once

#include "ui/text/TextFlow.h"

/// How parts of a text are laid out. A check that asks for a part that isn't there, or doesn't show, fails.
namespace ShownLines {

/// The line that holds the first such text.
TextFlow::PlacedLine with(TextFlow &flow, const QString &part, qsizetype behind = 0);
/// Of one character, counted from the first such text.
CharStyle style(TextFlow &flow, const QString &part, qsizetype behind = 0);

} // namespace ShownLines
