#pragma once

#include "ui/note-editor/EditorContext.h"

class MarkdownSurface;

/// The note at the text's end that begins by itself when somebody has typed a reference to it.
class BegunNote {
public:
    /// Both must outlive it.
    BegunNote(MarkdownSurface &surface, const EditorContext &context) : m_surface(surface), m_context(context) {}

    /// A bracket was typed: a reference that it closes gets its note, to be written next.
    void addMissing();
    /// Who goes on with a blank, a full stop or the like behind a reference writes the text, not its note: no note begins with these.
    void goOnBehindReference(const QString &typed);

    void caretMoved() { m_isBegun = false; }

private:
    MarkdownSurface &m_surface;
    const EditorContext &m_context;
    bool m_isBegun = false; ///< The caret went there just now.
};
