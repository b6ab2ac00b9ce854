#pragma once

#include "base/TextRange.h"

#include <QString>

#include <optional>

/// A piece of inline markup. Its content lies between `open` and `close`.
struct InlineSpan {
    enum class Kind : quint8 {
        Bold, Italic, Code, Strike, Highlight, Link,
        Image, ///< "![[file]]" in running text, which shows as it is written
        WikiLink,
        Tag, PlainLink, Autolink, Footnote, Escape, AngleLink, ImageText, Html,
    };

    Kind kind = Kind::Bold;
    TextRange range; ///< markers included
    TextRange open;
    TextRange close;
    std::optional<QString> target; ///< of a link, an image, a wiki link; the name of a footnote
    TextRange label = {};          ///< of an image: the words that stand for it

    friend bool operator==(const InlineSpan &, const InlineSpan &) = default;
};
