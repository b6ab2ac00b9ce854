#pragma once

#include "core/session/EditorRequests.h"
#include "core/session/EditorSources.h"

/// What a text knows of the world around its note. A text without a note has nobody to ask.
struct NoteSurroundings {
    QString folder; ///< Relative links begin there.
    const EditorSources *sources = &nobody<EditorSources>;
    const EditorRequests *requests = &nobody<EditorRequests>;

private:
    template <typename Asked>
    static inline const Asked nobody{};
};
