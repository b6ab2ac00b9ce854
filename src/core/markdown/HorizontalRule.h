#pragma once

#include "core/markdown/EditResult.h"

namespace HorizontalRule {

/// A rule after the caret's line, with the blank lines that it needs.
std::optional<EditResult> insert(TextRange selection, QStringView text, bool hasTitle);

} // namespace HorizontalRule
