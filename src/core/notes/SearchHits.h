#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QStringList>

#include <limits>
#include <optional>

/// Where folded terms occur in a text as it is displayed. Ranges are those of the text itself, whatever folding changed.
namespace SearchText {

/// The first `limit` hits from an offset on, by location.
/// On request also those that only match without the blanks between Japanese characters.
QList<TextRange> ranges(const QStringList &terms, QStringView text, qsizetype from, qsizetype limit, bool ignoreJapaneseSpaces = false);
/// Hits without the blanks between Japanese characters, as text recognition gives them. Touching ones are united.
QList<TextRange> compactRanges(const QStringList &terms, QStringView text, qsizetype from, qsizetype limit);
std::optional<TextRange> firstRange(const QStringList &terms, QStringView text, qsizetype from);
/// All hits of one term, each by itself, also those that Markdown divides.
QList<TextRange> eachIgnoringMarkdown(const QString &term, QStringView text, qsizetype limit = std::numeric_limits<qsizetype>::max());
/// Hits in a note's source, also those that Markdown divides ("**重**要"). Touching ones are united.
QList<TextRange> rangesIgnoringMarkdown(const QStringList &terms, QStringView text, qsizetype from, qsizetype limit);

/// The same units in as few ranges as possible, by location.
QList<TextRange> mergeRanges(QList<TextRange> ranges);

} // namespace SearchText
