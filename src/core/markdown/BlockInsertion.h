#pragma once

#include "core/markdown/EditResult.h"

namespace BlockInsertion {

/// Puts in something that needs lines of its own, such as a picture or a link's card. The caret goes to the line behind it.
EditResult insert(const QString &markdown, TextRange selection, QStringView text);

} // namespace BlockInsertion
