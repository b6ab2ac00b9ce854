#pragma once

#include "core/markdown/Callout.h"
#include "core/markdown/QuoteNesting.h"

#include <optional>

/// What a line of the visible editor is. A marker is counted from the line's start and covers what the editor hides or
/// draws itself.
struct StructureLineKind {
    enum Type : quint8 {
        Heading,  ///< level, marker
        Bullet,   ///< indent, marker
        Ordered,  ///< indent, marker
        Task,     ///< indent, marker, checked
        Quote,    ///< marker
        Footnote, ///< marker
        Blank,
        Body,
        Fence,
        Code,
        Rule,
        ImageRow,
        TableRow,
        TableRule,
    };

    Type type = Body;
    bool checked = false;
    bool ofFootnote = false; ///< a body line that goes on with one
    bool isQuotedFence = false;
    int level = 0;
    qsizetype indent = 0;
    qsizetype marker = 0;

    bool isListItem() const { return type == Bullet || type == Ordered || type == Task; }
    /// Whether it opens or closes a code block.
    bool isFence() const { return type == Fence || isQuotedFence; }
    bool isTable() const { return type == TableRow || type == TableRule; }
    friend bool operator==(const StructureLineKind &, const StructureLineKind &) = default;
};

struct StructureLine {
    qsizetype start = 0;
    qsizetype length = 0;        ///< with the terminator
    qsizetype contentLength = 0; ///< without it
    StructureLineKind kind;
    int level = 0;                     ///< of the indentation
    std::optional<int> table;          ///< counted from the text's start, as the blocks below
    std::optional<int> codeBlock;      ///< 0 is the front matter
    std::optional<int> callout;
    std::optional<QuoteNesting> quote;

    qsizetype end() const { return start + length; }
    qsizetype contentEnd() const { return start + contentLength; }
    TextRange range() const { return {start, length}; }
    TextRange contentRange() const { return {start, contentLength}; }
    friend bool operator==(const StructureLine &, const StructureLine &) = default;
};

/// A range of lines, both ends included.
struct LineSpan {
    qsizetype first = 0;
    qsizetype last = 0;
    friend bool operator==(const LineSpan &, const LineSpan &) = default;
};

struct TableBlock {
    qsizetype firstLine = 0;
    qsizetype lastLine = 0;
    friend bool operator==(const TableBlock &, const TableBlock &) = default;
};

struct CalloutBlock {
    qsizetype firstLine = 0;
    qsizetype lastLine = 0;
    std::optional<CalloutKind> kind; ///< none for a name of the user's own
    QString name;
    TextRange marker; ///< "[!name]" and the fold mark
    friend bool operator==(const CalloutBlock &, const CalloutBlock &) = default;
};
