#pragma once

#include "base/TextRange.h"

#include <functional>
#include <optional>

class QMimeData;
class TextSurface;

/// Puts dragged text there, like pasting, and takes it away from its old place once it has arrived: one undo step. `old` is asked then,
/// since that place may have moved.
void putDragged(TextSurface &surface, const QMimeData &data, qsizetype place, const std::function<std::optional<TextRange>()> &old);
