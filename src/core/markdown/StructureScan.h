#pragma once

#include "core/markdown/DocumentStructure.h"

/// The first pass over a text: every line on its own, with what it inherits from those before it. Lists, tables, callouts
/// and footnotes are found in its result.
struct StructureScan {
    /// All that a line's reading depends on besides its own text.
    struct State {
        char16_t fence = 0;       ///< of the open code block; 0 outside of one
        qsizetype fenceCount = 0;
        int codeBlock = 0;        ///< the number of the last one opened
        bool sawText = false;
        bool afterQuote = false;
        friend bool operator==(const State &, const State &) = default;
    };

    /// The part of an earlier text that may be taken over.
    struct Edit {
        const StructureScan &before;
        TextRange range;              ///< in the new text
        qsizetype changeInLength = 0;
    };

    StructureScan(QStringView text, qsizetype frontMatterEnd, std::optional<qsizetype> editingClosingFence,
                  std::optional<Edit> edit = {});

    QList<StructureLine> lines;
    QList<State> states;   ///< in force before each line
    QStringList languages; ///< of the code blocks, from number 1 on
    qsizetype frontMatterEnd = 0;
    std::optional<qsizetype> editingClosingFence;

private:
    void read(QStringView text, qsizetype offset, State state, std::optional<Edit> edit);
    StructureLine readLine(QStringView text, qsizetype start, State &state);
    void takeOver(const Edit &edit, qsizetype from);
};

/// Where the name ends in a footnote's definition ("[^name]: text"); -1 for any other line.
qsizetype footnoteNameEnd(QStringView line);
