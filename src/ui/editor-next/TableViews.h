#pragma once

#include "ui/editor-next/EditorContext.h"

#include "base/TextRange.h"

#include <optional>

/// Tables that show as views instead of text. The one function that decides it says for now that every table is raw:
/// plain lines, pipes and all.
namespace TableViews {

inline bool isRaw(const EditorContext &, int /*table*/) { return true; }

} // namespace TableViews
