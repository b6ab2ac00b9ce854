#pragma once

#include <QString>

#include <optional>

/// Makes a line of a note readable in one line of a list. Lines come without blanks at their ends.
namespace SnippetLine {

struct Heading {
    int level = 0;
    QStringView text; ///< behind the marker
};

std::optional<Heading> heading(QStringView line);
/// A line across, or the one below a table's head.
bool isRule(QStringView line);
QString withoutTags(QStringView line);
/// Without the marker of a callout, a list item, a task or a quote, without footnote marks, and without a table's bars.
QString withoutMarkers(QStringView line);
/// Without inline markup.
QString plain(QStringView line);

} // namespace SnippetLine
