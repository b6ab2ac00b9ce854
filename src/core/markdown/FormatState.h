#pragma once

#include "base/TextRange.h"
#include "core/markdown/InlineStyles.h"
#include "core/markdown/MarkdownLine.h"

/// Which formats are in force at a selection: what the toolbar and the menus show as on.
struct FormatState {
    struct Style {
        enum Kind : quint8 {
            Heading, ///< of `level`, 1 to 4
            Body,
            CodeBlock,
            None,    ///< several at once, or one without a name
        };
        Kind kind = Body;
        int level = 0;
        friend bool operator==(const Style &, const Style &) = default;
    };

    Style style;
    InlineStyles::Set styles; ///< of the letters; code has no other
    bool bulletList = false;
    bool numberedList = false;
    bool taskList = false;
    bool quote = false; ///< never together with `callout`
    bool callout = false;
    std::optional<QString> calloutKeyword; ///< as it is written
    bool horizontalRule = false;

    /// `lines`: what `MarkdownParser::lines` gives for the text. An editor that keeps them saves reading the whole note at
    /// each move of the caret.
    static FormatState inspect(TextRange selection, QStringView text, bool hasTitle, const QList<MarkdownLine> &lines);
    static FormatState inspect(TextRange selection, QStringView text, bool hasTitle);

    friend bool operator==(const FormatState &, const FormatState &) = default;
};
