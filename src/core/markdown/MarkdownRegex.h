#pragma once

#include "base/Pattern.h"
#include "core/markdown/ScannedPattern.h"

/// The patterns of the Markdown dialect, compiled once. Match them against a line's own text unless it says otherwise.
namespace MarkdownRegex {

// What a line begins with.
const Pattern &heading();        ///< 1: the number signs
const Pattern &horizontalRule();
const Pattern &task();           ///< 1: indent, 2: list marker with its blanks, 3: the box's character
const Pattern &quote();

// What a line consists of.
const Pattern &wikiImageOnly();       ///< 1: target
const ScannedPattern &linkCardOnly(); ///< 1: label, 2: address
const ScannedPattern &imageOnly();    ///< 1: alternative text, 2: target

// What stands inside a line.
const ScannedPattern &codeSpan();   ///< 1: the backticks, 2: content
const ScannedPattern &link();       ///< 1: "!" or empty, 2: label, 3: target
const ScannedPattern &labelledLink(); ///< the same; the label may hold brackets, and a picture
const ScannedPattern &everyLink();  ///< the same, and before it the picture in its label
const ScannedPattern &imageToken(); ///< 1: wiki target, 2: wiki label, 3: Markdown label, 4: Markdown target
const ScannedPattern &autolink();
const ScannedPattern &tag();        ///< 1: the name; see `tagName`

const ScannedPattern &triple();           ///< 1: the marker, 2: content
const ScannedPattern &tripleStar();       ///< 1: the marker, 2: content
const ScannedPattern &bold();             ///< 1: the marker, 2: content
const ScannedPattern &boldStar();         ///< 1: the marker, 2: content
const ScannedPattern &italicStar();       ///< 1: content
const ScannedPattern &italicUnderscore(); ///< 1: content
const ScannedPattern &strike();           ///< 1: content
const ScannedPattern &highlight();        ///< 1: content

// These may span lines, but no blank one: match them against the whole text.
const ScannedPattern &boldAcrossLines();      ///< 1: content
const ScannedPattern &strikeAcrossLines();    ///< 1: content
const ScannedPattern &highlightAcrossLines(); ///< 1: content

/// The tag that a match of `tag` names, without slashes at its end; nothing for a mere number ("#2024").
std::optional<QStringView> tagName(const Pattern::Match &match);

} // namespace MarkdownRegex
