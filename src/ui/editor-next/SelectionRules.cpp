/*
 * Accepts each proposed selection unchanged and reports no crossing of hidden text.
 */
#include "ui/editor-next/SelectionRules.h"

namespace SelectionRules {

TextRange adjusted(const EditorContext &, TextRange, TextRange to, bool) { return to; }
bool crossedOnlyHidden(const EditorContext &, TextRange, TextRange, const QList<TextRange> &) { return false; }

} // namespace SelectionRules
