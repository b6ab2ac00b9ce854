#pragma once

#include "ui/note-editor/Typing.h"

/// What an input method needs around the text that it composes in a note, and what of that goes when the text is given up.
class Composing {
public:
    /// All must outlive it.
    Composing(MarkdownSurface &surface, const EditorContext &context, WholeEdits &edits, Typing &typing)
        : m_surface(surface), m_context(context), m_edits(edits), m_typing(typing) {}

    /// Makes room for what is going to be composed, as one step with it. Where that is.
    TextRange begin(const QString &text);
    /// Nothing stays that was only there for the composed text.
    void giveUp();

private:
    MarkdownSurface &m_surface;
    const EditorContext &m_context;
    WholeEdits &m_edits;
    Typing &m_typing;
    bool m_madeRoom = false; ///< A line or a blank was added for text that may never come.
    bool m_isOverSelection = false;
};
