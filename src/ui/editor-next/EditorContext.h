#pragma once

#include "ui/editor-next/CaretState.h"
#include "ui/editor-next/CodeColors.h"
#include "ui/editor/EditorStyle.h"
#include "ui/editor-next/HeadingFolds.h"
#include "ui/editor-next/LiveStructure.h"
#include "ui/editor-next/SyntaxReveal.h"
#include "ui/editor/DrawnBlocks.h"

struct EditorManner;

/// All that the editor's rules and painters may read. It belongs to a `MarkdownEditor`, and lives as long.
struct EditorContext {
    const EditorManner &manner;
    const TextStore &store;
    const EditorStyle &style;
    const LiveStructure &lines;
    const DrawnBlocks &blocks;
    const SyntaxReveal &reveal;
    const HeadingFolds &folds;
    const CodeColors &codeColors;
    const CaretState &caret;
    const QString &folder; ///< Relative links begin there.
    const QString &titlePlaceholder;
};
