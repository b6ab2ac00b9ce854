#pragma once

#include "ui/note-editor/LiveStructure.h"

#include <QList>

/// The colours of code, by block: one string can colour many lines. Only the blocks that were shown last are remembered.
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
    /// The colours of a block that was shown, fences included.
    struct Block {
        TextRange range;
        QString language;
        QList<QList<Run>> lines;
        QList<qsizetype> starts; ///< of the lines, from the block's start
        // A string or a comment may go on over the edge of a part.
        qsizetype before = 0; ///< how far before the part the one begins that reaches into it
        qsizetype behind = 0; ///< how far before the next part the last one begins
    };

    std::optional<LineSpan> coloredTogether(qsizetype line) const;
    TextRange range(LineSpan lines) const;
    qsizetype reachInto(LineSpan lines) const;
    bool isCurrent(const Block &block, LineSpan lines) const;
    const Block &colored(LineSpan lines) const;
    Block color(LineSpan lines) const;
    QList<TextRange> changedLines(const Block &before, const TextEdit &edit) const;

    const TextStore &m_store;
    const LiveStructure &m_lines;
    mutable QList<Block> m_blocks; ///< the latest last
};
