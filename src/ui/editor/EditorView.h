#pragma once

#include "core/notes/NoteEditorHandle.h"

class QAbstractScrollArea;

/// The editor of an open note with what there is to see of it.
class EditorView : public NoteEditorHandle {
public:
    /// Shows the note. It belongs to the editor, and whoever shows it gives it a place.
    virtual QAbstractScrollArea *editorScrollView() const = 0;
};
