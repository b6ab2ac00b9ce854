#pragma once

#include <QtGlobal>

/// Where a key leads the caret: how far, and which way. Extended selections and deletions go by the same.
struct Motion {
    enum By : quint8 {
        Character,
        Word,
        Line,          ///< One up or down.
        Page,
        LineEdge,      ///< Of the line as it is wrapped.
        ParagraphEdge,
        Paragraph,     ///< The edge of this one, and from there that of the next.
        Document,
    };
    /// Left and right are backward and forward or, in Arabic and Hebrew, the other way round.
    enum Way : quint8 { Backward, Forward, Left, Right };

    By by;
    Way way;

    friend bool operator==(const Motion &, const Motion &) = default;
};
