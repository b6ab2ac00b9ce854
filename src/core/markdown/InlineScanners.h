#pragma once

#include "core/markdown/ScannedPattern.h"

/// The scanners behind the patterns of inline markup. Each finds what its expression (told in `MarkdownRegex.cpp`) finds.
namespace InlineScanners {

using Visitor = ScannedPattern::Visitor;

void codeSpans(QStringView text, const Visitor &visit);
void links(QStringView text, const Visitor &visit);
void labelledLinks(QStringView text, const Visitor &visit);
void everyLink(QStringView text, const Visitor &visit);
void wikiLinks(QStringView text, const Visitor &visit);
void imageTokens(QStringView text, const Visitor &visit);
void imageOnly(QStringView text, const Visitor &visit);
void linkCardOnly(QStringView text, const Visitor &visit);
void tags(QStringView text, const Visitor &visit);

/// What makes a marker open or close emphasis.
struct Emphasis {
    QList<QStringView> markers;   ///< the same one opens and closes
    bool (*opens)(char32_t before, char32_t after);
    bool (*closes)(char32_t before, char32_t after);
    bool acrossLines = false;     ///< may hold line ends, but no blank line
    bool capturesMarker = false;  ///< group 1 is the marker, and the content comes second
    bool opensAlone = false;      ///< not among more of its signs
};
void emphasis(const Emphasis &rule, QStringView text, const Visitor &visit);

} // namespace InlineScanners
