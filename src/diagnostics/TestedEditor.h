#pragma once

#include "ui/note-editor/EditorManner.h"

/// Which of the two editors the checks look at: the newer one, until another is chosen.
namespace TestedEditor {

const EditorManner &manner();
inline bool isNext() { return manner() == EditorManner::next(); }
void choose(const EditorManner &manner);

} // namespace TestedEditor
