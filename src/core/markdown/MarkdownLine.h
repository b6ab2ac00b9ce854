#pragma once

#include "base/TextRange.h"
#include "core/markdown/FencedCode.h"

#include <QList>
#include <QString>

#include <optional>

/// What a line is. Fields that a type doesn't name stay at their defaults.
struct LineKind {
    enum Type : quint8 {
        Heading,        ///< level, markerLength
        Quote,          ///< markerLength
        Bullet,         ///< indent, markerLength, level
        Ordered,        ///< indent, markerLength, level
        Task,           ///< indent, boxOffset, markerLength, checked, level
        CodeFence,      ///< in lists and quotes, too
        Code,
        Blank,
        Paragraph,
        HorizontalRule,
        Table,
    };

    Type type = Paragraph;
    bool checked = false;
    int level = 0;               ///< of a heading: 1 to 6; of a list item: its nesting, from 0
    qsizetype indent = 0;        ///< the blanks before a list marker
    qsizetype boxOffset = 0;     ///< where the "[" stands, counted from the indent's end
    qsizetype markerLength = 0;  ///< the syntax in front of the text, without the indent

    bool isListItem() const { return type == Bullet || type == Ordered || type == Task; }
    friend bool operator==(const LineKind &, const LineKind &) = default;
};

/// A line of a note, with all that its classification depends on.
struct MarkdownLine {
    /// What a line inherits from those before it.
    struct State {
        FencedCode code;
        bool sawContent = false;  ///< a line that isn't blank went before
        friend bool operator==(const State &, const State &) = default;
    };

    TextRange range;        ///< with the terminator
    TextRange contentRange; ///< without it
    QString text;           ///< of `contentRange`
    LineKind kind;
    State parserState;      ///< in force before this line

    /// Whether the next line begins inside a fence.
    bool endsInsideFence() const
    {
        FencedCode code = parserState.code;
        code.read(text);
        return code.isOpen();
    }
    friend bool operator==(const MarkdownLine &, const MarkdownLine &) = default;
};
