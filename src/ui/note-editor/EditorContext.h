#pragma once

#include "ui/note-editor/CaretState.h"
#include "ui/note-editor/CodeColors.h"
#include "ui/writing/EditorStyle.h"
#include "ui/note-editor/HeadingFolds.h"
#include "ui/note-editor/LiveStructure.h"
#include "ui/note-editor/SyntaxReveal.h"
#include "ui/writing/DrawnBlocks.h"

struct EditorManner;
class TableColumns;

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
    TableColumns &tableColumns;
    const CaretState &caret;
    const QString &folder; ///< Relative links begin there.
    const QString &titlePlaceholder;
};
