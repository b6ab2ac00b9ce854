#pragma once

#include "ui/note-editor/EditorContext.h"

/// Words as people see them: markup that is hidden is no part of any, nor does it part them.
namespace ShownWords {

/// The end of the next word after a place, or the start of the one before. `finishesLine`: what is left of a line counts as one,
/// though it be signs only.
qsizetype edge(const EditorContext &context, qsizetype from, bool forward, bool finishesLine = false);

} // namespace ShownWords
