#pragma once

#include "base/TextRange.h"

/// Where the user is in the text: what of it the editor's rules may know.
struct CaretState {
    TextRange selection;
    bool isComposing = false; ///< An input method has text that isn't kept yet.
    /// Keys arrive here; in a window that isn't shown, as good as that.
    bool isFocused = false;
    bool isStillSelecting = false; ///< With the mouse: nothing may move below it.

    /// One place, rather than a stretch of selected text.
    bool isPoint() const { return selection.isEmpty() || isComposing; }
    friend bool operator==(const CaretState &, const CaretState &) = default;
};
