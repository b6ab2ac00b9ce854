#pragma once

#include "ui/note-editor/Typing.h"

/// Puts text from outside into a note, by `PasteRules`.
class Pasting {
public:
    /// All must outlive it.
    Pasting(MarkdownSurface &surface, const EditorContext &context, WholeEdits &edits, Typing &typing)
        : m_surface(surface), m_context(context), m_edits(edits), m_typing(typing) {}

    /// In place of the selection. `notes`: those that the text cites, and that come along. Whether there was anything to put.
    bool insert(const QString &pasted, const QString &notes);

private:
    QString belowFence(const QString &pasted);
    void lengthenFences(const QString &pasted);
    bool insertWords(const QString &words);

    MarkdownSurface &m_surface;
    const EditorContext &m_context;
    WholeEdits &m_edits;
    Typing &m_typing;
};
