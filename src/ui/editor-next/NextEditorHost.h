/*
 * Lets tools read the text, structure and blocks and apply edits without knowing the view's class.
 * It keeps only a reference, so the view has to outlive it.
 */
#pragma once

#include "ui/editor/EditorHost.h"

class NextNoteTextView;

/// This editor's answers to its tools.
class NextEditorHost : public EditorHost {
public:
    explicit NextEditorHost(NextNoteTextView &view)
        : m_view(view)
    {
    }

    TextSurface &surface() const override;
    const DocumentStructure &structure() const override;
    DrawnBlocks &blocks() const override;
    std::optional<InlineSpan> linkAt(qsizetype offset) const override;
    std::optional<CodeBlock> codeBlockAt(QPointF point) const override;
    void apply(const EditResult &result, bool scrolls) override;

private:
    NextNoteTextView &m_view;
};
