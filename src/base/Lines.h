#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QStringView>

/// The three meanings of "a line" that notes need.
namespace Lines {

/// Where a line's text and its terminator end.
struct Bounds {
    qsizetype start = 0;
    qsizetype contentEnd = 0;
    qsizetype end = 0;

    TextRange range() const { return TextRange::between(start, end); }
    TextRange content() const { return TextRange::between(start, contentEnd); }
    friend bool operator==(const Bounds &, const Bounds &) = default;
};

/// Lines end at LF, CR, CR LF, U+0085, U+2028 and U+2029. The result covers all lines that `range` touches.
Bounds lineBounds(QStringView text, TextRange range);
/// Paragraphs end at LF, CR, CR LF and U+2029 only.
Bounds paragraphBounds(QStringView text, TextRange range);

/// The range of the lines that `range` touches, terminators included.
inline TextRange lineRange(QStringView text, TextRange range) { return lineBounds(text, range).range(); }
inline TextRange paragraphRange(QStringView text, TextRange range) { return paragraphBounds(text, range).range(); }

/// The pieces between line feeds; n line feeds give n + 1 pieces.
QList<QStringView> splitAtLineFeeds(QStringView text);

} // namespace Lines
