/*
 * Puts a text store, its flow and its structure under a MarkdownSurface, so that editing rules can
 * be tried without an editor. Typing and commands go to the surface, which changes the store; text
 * and selection are then read back from the two.
 */
#pragma once

#include "diagnostics/EditingProbe.h"
#include "ui/writing/EditorStyle.h"
#include "ui/writing/MarkdownSurface.h"

/// The editing rules alone: a text that people write in without an editor around it. It hides nothing, and all its lines look
/// alike.
class RuleProbe : public EditingProbe {
public:
    RuleProbe(const QString &text, TextRange selection);

    void perform(const QString &command) override;
    void type(const QString &text) override { m_surface.type(text); }
    QString text() const override { return m_text.store.text(); }
    TextRange selection() const override { return m_surface.selectedRange(); }

private:
    struct Text : FlowClient {
        StyledParagraph paragraph(TextRange line) override { return {store.view(line).toString(), {style.body, style.text}}; }

        EditorStyle style;
        // The order of these members matters: flow is built from store, and blocks from store and
        // structure, so both must come after what they refer to.
        TextStore store;
        TextFlow flow{store, *this};
        DocumentStructure structure;
        DrawnBlocks blocks{store, structure};
    };
    class Surface : public MarkdownSurface {
    public:
        explicit Surface(Text &text);
        const EditorStyle &editorStyle() const override { return m_text.style; }
        const DocumentStructure &structure() const override { return m_text.structure; }
        DrawnBlocks &blocks() const override { return m_text.blocks; }
        bool hasTitleLine() const override { return true; }
        // Always without a result, as is codeBlockAt, so rules that depend on a link or a code
        // block at a place find none.
        std::optional<InlineSpan> linkAt(qsizetype) const override { return {}; }
        std::optional<CodeBlock> codeBlockAt(QPointF) const override { return {}; }

    private:
        Text &m_text;
    };

    Text m_text;
    // Declared after m_text because it keeps references into it: it is built later and destroyed
    // earlier.
    Surface m_surface{m_text};
};
