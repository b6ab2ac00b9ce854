#pragma once

#include "core/markdown/Dialect.h"
#include "core/markdown/InlineSpan.h"

#include <QList>

/// Finds the inline markup of the text that people edit: nested emphasis, links, tags and all.
namespace InlineAnalyzer {

/// The spans of one line's content, in the order of their precedence. Underscores make no emphasis in titles.
QList<InlineSpan> spans(QStringView text, TextRange range, bool underscoreEmphasis, Dialect dialect = Dialect::Full);

/// All spans of a paragraph, also those that run over its line ends: these are whole. By place, outer ones before what they hold.
/// The underscores are those of its first line, which may be a title.
QList<InlineSpan> inParagraph(QStringView text, TextRange paragraph, bool underscoreEmphasis, Dialect dialect = Dialect::Full);

/// Bold, struck out and highlighted text that runs over line ends of a paragraph, whole.
QList<InlineSpan> acrossLines(QStringView text, TextRange paragraph, Dialect dialect = Dialect::Full);
/// The parts of such spans that lie in a line.
QList<InlineSpan> cutToLine(const QList<InlineSpan> &acrossLines, TextRange line);

} // namespace InlineAnalyzer
