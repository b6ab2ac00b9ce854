/*
 * Leaves deletion to the standard behaviour: `atCaret` returns `Standard`, and the others return
 * false or no value. No argument is read, so the answers are the same for any place.
 */
#include "ui/editor-next/DeletionRules.h"

namespace DeletionRules {

Rule atCaret(const EditorContext &, qsizetype, bool) { return Standard{}; }
std::optional<TextRange> forSelection(const EditorContext &, TextRange) { return {}; }
bool needsSingleSteps(const EditorContext &, qsizetype, bool) { return false; }
std::optional<qsizetype> protectedLineStart(const EditorContext &, qsizetype) { return {}; }
bool blocksTranspose(const EditorContext &, qsizetype) { return false; }
std::optional<BlockEdge> blockEdge(const EditorContext &, qsizetype) { return {}; }

} // namespace DeletionRules
