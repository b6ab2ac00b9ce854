#pragma once

#include "core/markdown/FormatState.h"
#include "core/session/NoteEditorHandle.h"

class QAbstractScrollArea;
class TextSurface;

/// The editor of an open note with what there is to see of it: whoever shows notes deals with this, whichever editor it is.
class EditorView : public NoteEditorHandle {
public:
    /// Shows the note. It belongs to the editor; a place in a window only borrows it.
    virtual QAbstractScrollArea *editorScrollView() const = 0;
    /// The text in it. Formatting commands go there, and its `selectionChanged` says that `formatState` may be another.
    virtual TextSurface *textSurface() const = 0;
    /// Selects what a search has found, also where the caret gets only by going there.
    virtual void selectFound(TextRange range) = 0;
    /// The formats in force for what is typed next, or for the selection.
    virtual FormatState formatState() const = 0;
};
