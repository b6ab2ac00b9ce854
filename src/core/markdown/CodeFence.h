#pragma once

#include <QString>

#include <optional>

/// The marks that open a code block.
struct CodeFence {
    char16_t mark = u'`';
    qsizetype count = 3;

    /// The marks that a text begins with.
    static std::optional<CodeFence> marks(QStringView text);
    /// The fence that a line opens outside of lists and quotes; `FencedCode` knows all. A line such as "```code```" is none.
    static std::optional<CodeFence> opening(QStringView line);
    /// The marks of a line with nothing else, which can close a code block.
    static std::optional<CodeFence> closing(QStringView line);
    /// The first word behind an opening fence, in lower case.
    static QString language(QStringView info);
    /// The code of a block without its fences, of which the last may be missing.
    static QString codeIn(const QString &block);
    bool isClosedBy(const CodeFence &fence) const { return fence.mark == mark && fence.count >= count; }
    bool isClosedBy(QStringView line) const;

    friend bool operator==(const CodeFence &, const CodeFence &) = default;
};
