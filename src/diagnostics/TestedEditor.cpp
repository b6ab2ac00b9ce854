/*
 * Keeps the address of the chosen manner, not a copy, so whatever is passed to choose must outlive
 * all later calls of manner.
 */
#include "diagnostics/TestedEditor.h"

namespace {

const EditorManner *chosen = nullptr;

} // namespace

const EditorManner &TestedEditor::manner() { return chosen ? *chosen : EditorManner::next(); }

void TestedEditor::choose(const EditorManner &manner) { chosen = &manner; }
