#pragma once

#include "core/session/EditorRequests.h"
#include "core/session/EditorSources.h"
#include "core/session/NoteEditorHandle.h"

#include <functional>
#include <memory>

/// What an editor reports to the session that it belongs to, where that wants to know.
struct NoteEditorEvents {
    std::function<void()> textChanged = [] {}; ///< after each change by the user, not after `replaceWholeText`
    std::function<void(qsizetype caret)> selectionChanged = [](qsizetype) {};
    /// The first offset that is seen, and the end of the zone in which a heading counts as reached.
    std::function<void(qsizetype top, qsizetype zoneEnd)> viewportChanged = [](qsizetype, qsizetype) {};
    std::function<void()> foldsChanged = [] {};
    std::function<void()> movedToWindow = [] {};
};

/// The note that an editor is made for.
struct NoteEditorSetup {
    QString text;
    QString folder;           ///< where relative links and pictures begin
    bool hasTitleLine = true; ///< the first heading of level 1 is the note's title
    QString titlePlaceholder;
    NoteEditorEvents events;
    const EditorSources *sources = nullptr;   ///< lives longer than the editor
    const EditorRequests *requests = nullptr; ///< the same
};

/// Makes the editor of a session, which owns it. The widget that shows it may go earlier.
using NoteEditorFactory = std::function<std::unique_ptr<NoteEditorHandle>(const NoteEditorSetup &)>;
