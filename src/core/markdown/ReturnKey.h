#pragma once

#include "core/markdown/DocumentStructure.h"
#include "core/markdown/EditResult.h"

/// What Return does: it goes on with lists and quotes, ends them on an empty item, and closes code blocks.
namespace ReturnKey {

/// No result stands for a plain line break.
std::optional<EditResult> newline(TextRange selection, QStringView text, const DocumentStructure &structure, bool hasTitle);

} // namespace ReturnKey
