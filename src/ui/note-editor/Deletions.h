#pragma once

#include "ui/note-editor/CutText.h"
#include "ui/note-editor/EditGate.h"
#include "ui/note-editor/Typing.h"
#include "ui/text/Motion.h"

/// What keys and menus delete in a note, by `DeletionRules`, and what of that comes back.
class Deletions {
public:
    /// All must outlive it.
    Deletions(MarkdownSurface &surface, const EditorContext &context, WholeEdits &edits, Typing &typing, EditGate &gate)
        : m_surface(surface), m_context(context), m_edits(edits), m_typing(typing), m_gate(gate) {}

    /// The selection, or else all up to where the motion leads.
    void deleteTo(Motion motion);
    void erase(TextRange range);
    /// What was just cut, or copied and deleted, comes back as it was where it is pasted. Whether that was so.
    bool bringBack();
    /// What is pasted, with what has to come back along with it.
    QString completed(const QString &pasted) const;

private:
    QString joinedMarker(TextRange deleted) const;
    bool joinHalves(TextRange deleted);
    void eraseOnly(TextRange range);
    TextRange markerOfCode(qsizetype caret) const;
    bool applyRule(bool forward);
    bool deletesSingly(bool forward);
    bool deleteToLineStart(qsizetype lineStart);

    MarkdownSurface &m_surface;
    const EditorContext &m_context;
    WholeEdits &m_edits;
    Typing &m_typing;
    EditGate &m_gate;
    CutText m_cutText;
};
