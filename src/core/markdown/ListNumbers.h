#pragma once

#include "core/markdown/EditResult.h"

/// The numbers of ordered lists.
namespace ListNumbers {

/// The list around a range with its numbers put in order, or nothing when they are.
std::optional<TextReplacement> inOrder(TextRange around, QStringView text);

} // namespace ListNumbers
