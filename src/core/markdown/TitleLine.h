#pragma once

#include "base/TextRange.h"

#include <QString>

#include <optional>

/// A note's title is its first line with text, when that is a heading of level 1.
namespace TitleLine {

struct Location {
    TextRange marker; ///< the number sign and the spaces after it
    TextRange line;   ///< the line without its terminator
    friend bool operator==(const Location &, const Location &) = default;
};

/// Where the text behind a leading front-matter block begins; 0 when there is none.
qsizetype frontMatterEnd(QStringView text);
/// The title line at or after an offset, normally `frontMatterEnd`.
std::optional<Location> locate(QStringView text, qsizetype start);
/// A title that has no number sign, but "=====" below it: both lines, where they come first.
std::optional<TextRange> underlined(QStringView text, qsizetype start);
/// The text with a title line for `name`, unless it has a title, or begins with "---" or "+++" and no front matter.
QString adding(const QString &text, QStringView name, std::optional<qsizetype> afterFrontMatter = {});

} // namespace TitleLine
