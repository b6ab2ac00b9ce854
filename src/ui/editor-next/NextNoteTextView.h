#pragma once

#include "ui/editor-next/EditorTextView.h"

/// The text of a note as people type into it: what keys and formatting commands do to Markdown.
class NextNoteTextView : public EditorTextView {
    Q_OBJECT
public:
    using EditorTextView::EditorTextView;

    /// Whether the note's first heading is its title, which commands leave alone.
    bool hasTitleLine = true;
};
