/*
 * Finds the character at a point by asking the text flow; the other tests return no value whatever
 * the point. `LineMarkClicks` therefore gets no action from them. It passes points counted from
 * the text's origin, not from the view's corner.
 */
#include "ui/editor-next/HitTests.h"

namespace HitTests {

std::optional<qsizetype> characterIndex(const EditorContext &, TextFlow &flow, QPointF point) { return flow.characterAt(point); }
std::optional<StructureLine> taskLine(const EditorContext &, TextFlow &, QPointF) { return {}; }
std::optional<qsizetype> foldToggle(const EditorContext &, TextFlow &, QPointF) { return {}; }
std::optional<int> calloutIcon(const EditorContext &, TextFlow &, QPointF) { return {}; }
std::optional<QString> footnoteNumber(const EditorContext &, TextFlow &, QPointF) { return {}; }
std::optional<CodeBlockHit> codeBlock(const EditorContext &, TextFlow &, QPointF) { return {}; }
std::optional<InlineSpan> inlineTarget(const EditorContext &, qsizetype) { return {}; }
std::optional<qsizetype> lineStart(TextFlow &, qreal) { return {}; }

} // namespace HitTests
