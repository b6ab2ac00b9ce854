#pragma once

#include <QString>

/// What an element of HTML is for the text that it holds.
enum class HtmlElement {
    Inline, ///< and everything unknown
    Bold, Italic, Strike, Code, Link, Superscript, Subscript,
    Ruby,           ///< characters, and how they are read
    Reading,        ///< how they are read, in small type above them
    ReadingBracket, ///< for those who can't show it there
    Encrypted, ///< text that only its program can read
    Head, Block, Paragraph, Quote, Heading, List, Item, Preformatted,
    Table, Row, Cell,
    // These hold nothing.
    Break, Rule, Todo, Checkbox, Media, Void,
};

HtmlElement htmlElement(const QString &name);
inline bool isBlock(HtmlElement element) { return element >= HtmlElement::Head && element <= HtmlElement::Cell; }
inline bool isVoid(HtmlElement element) { return element >= HtmlElement::Break; }
