#pragma once

#include "core/markdown/MarkdownLine.h"

#include <functional>

/// Reads a note line by line. The visible editor has a table of its own (`DocumentStructure`) with other rules.
namespace MarkdownParser {

/// Whether the line is drawn as a line: three or more of "-", "*" or "_", and blanks.
bool isRule(QStringView line);

/// The kind of one line. `code` is carried from line to line; a number sign alone is a heading only while nothing but blank
/// lines went before (`allowBareHeading`).
LineKind classify(QStringView line, FencedCode &code, bool allowBareHeading);

/// All lines of a text; a text that ends with a terminator has no empty last line.
///
/// After an edit, pass the lines from before it, the range of the new text that it changed, and by how much the text grew:
/// the lines that it can't touch are taken over.
QList<MarkdownLine> lines(QStringView text, const QList<MarkdownLine> &reusing = {},
                          std::optional<TextRange> editedRange = {}, qsizetype changeInLength = 0);

/// A line on its way past; nothing is copied out of the text.
struct Visited {
    TextRange range;
    QStringView text;
    const LineKind &kind;
};
/// Calls `visit` for each line in order until it answers false.
void forEachLine(QStringView text, const std::function<bool(const Visited &)> &visit);

/// How long the marker is that makes a line a quote; 0 for any other line.
qsizetype quoteMarker(QStringView line);

/// The nesting of a list item: each tab is a level, and so are two other characters.
int level(QStringView indent);

} // namespace MarkdownParser
