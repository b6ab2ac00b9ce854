#pragma once

#include "core/markdown/EditResult.h"
#include "core/markdown/ListContinuation.h"

/// Commands that make other lines of the selected ones, or move them.
namespace LineTransforms {

/// Level 0 is body text; the level that a line already has makes it body text, too.
std::optional<EditResult> setHeading(int level, TextRange selection, QStringView text, bool hasTitle);
std::optional<EditResult> toggleList(ListContinuation::Kind kind, TextRange selection, QStringView text, bool hasTitle);
std::optional<EditResult> toggleTaskCheck(TextRange selection, QStringView text, bool hasTitle);
std::optional<EditResult> toggleQuote(TextRange selection, QStringView text, bool hasTitle);
std::optional<EditResult> moveLines(bool up, TextRange selection, QStringView text, bool hasTitle);

/// Indents (1) or outdents (-1) by one level.
std::optional<EditResult> shiftLines(int step, TextRange selection, QStringView text, bool hasTitle);
/// Tab (1) and Shift-Tab (-1) on list lines: `shiftLines`, and the numbers around them put in order.
std::optional<EditResult> shiftItems(int step, TextRange selection, QStringView text, bool hasTitle);
/// Tab; no result stands for the character.
std::optional<EditResult> tab(TextRange selection, QStringView text, bool hasTitle);

} // namespace LineTransforms
