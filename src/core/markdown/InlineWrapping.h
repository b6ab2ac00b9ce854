#pragma once

#include "core/markdown/EditResult.h"

/// Inline styles, by their markers ("**", "*", "~~", "==", "`").
namespace InlineWrapping {

/// Puts a marker pair around the selection, or takes it away.
EditResult wrap(const QString &marker, TextRange selection, QStringView text, bool hasTitle);
/// The same, and at a caret the end of the style or of an empty pair. No result where the style can only wait for the text
/// that is typed next.
std::optional<EditResult> toggleStyle(const QString &marker, TextRange selection, QStringView text, bool hasTitle);

} // namespace InlineWrapping
