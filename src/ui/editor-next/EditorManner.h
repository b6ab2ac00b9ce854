#pragma once

#include "core/markdown/Dialect.h"
#include "ui/editor-next/DeletionRules.h"
#include "ui/editor/EditorStyle.h"
#include "ui/text/StyledParagraph.h"

/// In what the two editors differ. Text, undo, folds, tools and commands are the same in both, so one can take over from the
/// other in the middle of a word.
struct EditorManner {
    Dialect dialect = Dialect::Full;
    /// The fences of a code block show only while somebody writes in it.
    bool hidesFences = true;
    /// Where all markup shows, a horizontal rule shows as its text, too; else only at the caret.
    bool opensRules = true;
    /// Links say so when their file isn't there.
    bool marksMissingFiles = true;

    /// Fonts, measures and colours.
    EditorStyle (*style)(const EditorTheme &theme) = nullptr;
    /// See `ParagraphStyler`.
    StyledParagraph (*styledLine)(const EditorContext &context, qsizetype line, qreal width) = nullptr;
    /// See `LinePainters`.
    std::shared_ptr<const LinePainter> (*linePainter)(const EditorContext &context, qsizetype line, const StyledParagraph &paragraph) = nullptr;
    /// What Backspace and Delete do at the caret.
    DeletionRules::Rule (*deletion)(const EditorContext &context, qsizetype caret, bool forward) = nullptr;

    friend bool operator==(const EditorManner &, const EditorManner &) = default;

    static const EditorManner &next();
};
