#pragma once

#include "core/markdown/InlineSpan.h"

#include <initializer_list>

/// Makes a line of a note readable in one line of a list. Lines come without blanks at their ends.
namespace SnippetLine {

struct Heading {
    int level = 0;
    QStringView text; ///< behind the marker
};

std::optional<Heading> heading(QStringView line);
/// A line across, or the one below a table's head.
bool isRule(QStringView line);
/// Without the marker of a callout, a list item, a task, a quote or a footnote, and without a table's bars.
QString withoutMarkers(QStringView line);
/// A table's row, or the rest of one, without its bars.
QString withCellsApart(const QString &row);
/// What is shown of a line from a place on; of these kinds of markup, nothing.
QString plain(QStringView line, std::initializer_list<InlineSpan::Kind> without = {InlineSpan::Kind::Footnote}, qsizetype from = 0);
/// What a line between fences says: its signs are text.
QString code(QStringView line);

} // namespace SnippetLine
