/*
 * Finds the lines or paragraphs that a range touches. One template does the work for both, given
 * the test for their terminators. It moves the start back and the end forward to the nearest
 * terminator, and treats CR LF as one throughout.
 */
#include "base/Lines.h"

namespace {

// Lambdas, so that they are inlined: every unit of every note passes here. Most lie between the terminators.
constexpr auto endsParagraph = [](char16_t unit) {
    return (unit <= u'\r' && (unit == u'\n' || unit == u'\r')) || unit == u'\u2029';
};
constexpr auto endsLine = [](char16_t unit) { return endsParagraph(unit) || unit == u'\u0085' || unit == u'\u2028'; };

bool splitsCarriageReturnLineFeed(QStringView text, qsizetype offset)
{
    return offset > 0 && offset < text.size() && text[offset] == u'\n' && text[offset - 1] == u'\r';
}

template <typename Ends>
Lines::Bounds bounds(QStringView text, TextRange range, Ends ends)
{
    const qsizetype size = text.size();
    qsizetype start = std::clamp<qsizetype>(range.location, 0, size);
    // Between CR and LF, the CR would pass for the end of an earlier line. In "ab\r\ncd", offset 3
    // goes to 2 and then back to 0.
    if (splitsCarriageReturnLineFeed(text, start))
        --start;
    while (start > 0 && !ends(text[start - 1].unicode()))
        --start;

    // A range that ends just behind a terminator doesn't touch the line that follows.
    qsizetype contentEnd = std::clamp<qsizetype>(range.end(), start, size);
    // In "ab\r\ncd", the range from 0 to 4 steps back over LF and CR to 2: the result is 0, 2, 4.
    if (range.length > 0 && contentEnd > start && ends(text[contentEnd - 1].unicode())) {
        --contentEnd;
        if (splitsCarriageReturnLineFeed(text, contentEnd))
            --contentEnd;
    } else if (splitsCarriageReturnLineFeed(text, contentEnd)) {
        --contentEnd;
    }
    while (contentEnd < size && !ends(text[contentEnd].unicode()))
        ++contentEnd;

    qsizetype end = contentEnd;
    // The last line may have no terminator; then `end` equals `contentEnd`.
    if (end < size)
        end += (text[end] == u'\r' && end + 1 < size && text[end + 1] == u'\n') ? 2 : 1;
    return {start, contentEnd, end};
}

} // namespace

Lines::Bounds Lines::lineBounds(QStringView text, TextRange range)
{
    return bounds(text, range, endsLine);
}

Lines::Bounds Lines::paragraphBounds(QStringView text, TextRange range)
{
    return bounds(text, range, endsParagraph);
}

QList<QStringView> Lines::splitAtLineFeeds(QStringView text)
{
    // The pieces point into `text`, which must outlive them. A CR stays: "a\r\nb" gives "a\r" and
    // "b".
    return text.split(u'\n');
}
