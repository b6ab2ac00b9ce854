/*
 * Treats every heading as open and all text as visible. Calls that fold or unfold change nothing,
 * `unfold` returns false, and `typingAttributes` gives default attributes, so the answers are the
 * same before and after any edit or move of the caret.
 */
#include "ui/editor-next/HeadingFolds.h"

HeadingFolds::HeadingFolds(TextStore &store, TextFlow &flow, const LiveStructure &lines)
    : m_store(store)
    , m_flow(flow)
    , m_lines(lines)
{
}

bool HeadingFolds::isFolded(const StructureLine &) const { return false; }
bool HeadingFolds::isHidden(qsizetype) const { return false; }
std::optional<TextRange> HeadingFolds::hiddenRange(qsizetype) const { return {}; }
void HeadingFolds::setFolded(bool, qsizetype) {}
void HeadingFolds::toggleAbove(qsizetype) {}
void HeadingFolds::foldAll() {}
void HeadingFolds::unfoldAll() {}
bool HeadingFolds::unfold(qsizetype, bool) { return false; }
TextAttributes HeadingFolds::typingAttributes(qsizetype) const { return {}; }
void HeadingFolds::textEdited(const TextEdit &) {}
void HeadingFolds::reconcile(const CaretState &) {}
