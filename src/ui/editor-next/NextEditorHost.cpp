/*
 * Answers the tools' questions from the view's context, flow and blocks, and hands edits back to
 * the view.
 */
#include "ui/editor-next/NextEditorHost.h"

#include "ui/editor-next/HitTests.h"
#include "ui/editor-next/NextNoteTextView.h"

TextSurface &NextEditorHost::surface() const { return m_view; }
const DocumentStructure &NextEditorHost::structure() const { return m_view.context().lines.structure(); }
DrawnBlocks &NextEditorHost::blocks() const { return m_view.editor().blocks(); }
void NextEditorHost::apply(const EditResult &result, bool scrolls) { m_view.apply(result, scrolls); }

std::optional<InlineSpan> NextEditorHost::linkAt(qsizetype offset) const
{
    return HitTests::inlineTarget(m_view.context(), offset);
}

std::optional<EditorHost::CodeBlock> NextEditorHost::codeBlockAt(QPointF point) const
{
    // The hit test works in the text's coordinates. With the origin at (20, 10), the point (50,
    // 40) is tested as (30, 30), and the box found is moved back by (20, 10).
    const auto hit = HitTests::codeBlock(m_view.context(), m_view.flow(), point - m_view.textOrigin());
    return hit ? std::optional(CodeBlock{hit->range, hit->box.translated(m_view.textOrigin())}) : std::nullopt;
}
