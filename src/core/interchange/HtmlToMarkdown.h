#pragma once

#include "core/interchange/HtmlReader.h"

#include <functional>

/// Writes the Markdown for an HTML text. Whatever state that is in, no text of it is lost.
struct HtmlToMarkdown {
    enum class Source {
        Notes, ///< another program's notes: each element is a line, and a blank line is there because somebody made it
        Page,  ///< web pages, mails, office documents: paragraphs have space around them, and tables may be for looks only
    };

    struct Result {
        QString markdown;
        bool hasMarkup = false; ///< false when plain text says as much
        int encrypted = 0;      ///< parts that only their program can read
        bool hasProse = false;  ///< of a page: text in which signs such as stars are no marks, unlike in code
    };

    Source source = Source::Notes;
    /// Stores what an "img" or "en-media" element shows and answers the Markdown for it. Without an answer it is left out;
    /// in a page, its description stays.
    std::function<std::optional<QString>(const HtmlTag &)> media = {};
    /// For programs that write paragraphs in bold type to make them stand out.
    bool unboldWholeParagraphs = false;

    Result convert(QStringView html) const;
};
