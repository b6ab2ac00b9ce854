#pragma once

#include "ui/editor-next/LiveStructure.h"

/// The colours of code, by block: one string can colour many lines.
class CodeColors {
public:
    struct Run {
        TextRange range; ///< From the line's start.
        int kind = 0;    ///< Index into `EditorStyle::codeColors`.
        friend bool operator==(const Run &, const Run &) = default;
    };

    CodeColors(const TextStore &store, const LiveStructure &lines);

    /// Those of one line of code.
    QList<Run> runs(qsizetype line) const;

    /// For the editor that owns it, right after the structure was renewed: other lines whose colours the edit has changed.
    QList<TextRange> textEdited(const TextEdit &edit);

private:
    const TextStore &m_store;
    const LiveStructure &m_lines;
};

/// The fences of a code block that is closed by one; never those of front matter.
std::optional<LineSpan> closedCodeBlock(const DocumentStructure &structure, qsizetype line);
