#pragma once

#include "core/markdown/EditResult.h"

/// Inline styles, by their markers ("**", "*", "~~", "==", "`").
namespace InlineWrapping {

/// Gives the selection a style, or takes it away; at a caret, leaves the style or goes back into it. No result where the style
/// can only change for the text that is typed next. `seesMarks`: those in a text that becomes code are meant as letters, too.
std::optional<EditResult> toggleStyle(const QString &marker, TextRange selection, QStringView text, bool hasTitle, bool seesMarks = true);

} // namespace InlineWrapping
