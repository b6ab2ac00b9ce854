#pragma once

#include "core/markdown/EditResult.h"

/// Quotes with a kind and a title, found and made.
namespace Callouts {

struct Lines {
    TextRange block; ///< all its lines
    TextRange head;  ///< from the first line's start up to the callout's title
    TextRange name;  ///< the keyword
};
std::optional<Lines> linesAt(qsizetype location, QStringView text);
/// Makes a callout, changes its kind, or removes it (no keyword, or the one that it has).
EditResult change(const std::optional<QString> &keyword, TextRange selection, QStringView text, bool hasTitle);

} // namespace Callouts
