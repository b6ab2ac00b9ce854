#include "core/markdown/InlineWrapping.h"

#include "base/Lines.h"
#include "base/Pattern.h"
#include "base/Trim.h"
#include "core/markdown/CodeBlocks.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/InlineFormatting.h"
#include "core/markdown/InlineMarks.h"
#include "core/markdown/InlineStyles.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Whether a line starts a block of its own.
bool startsBlock(QStringView line)
{
    static const Pattern lead(uR"(^[ \t]*(?:#{1,6}(?:[ \t]|$)|>|[-*+][ \t]|\d{1,9}[.)][ \t]))"_s);
    return lead.occursIn(line);
}

QStringView at(TextRange range, QStringView text)
{
    return text.sliced(range.location, range.length);
}

/// Several lines of plain text become a code block instead of a span for each line.
std::optional<EditResult> codeOverLines(TextRange selection, QStringView text, bool hasTitle)
{
    const TextRange shortened = EditedText::withoutTrailingLineFeeds(selection, text);
    if (!at(shortened, text).contains(u'\n'))
        return {};
    const QList<QStringView> lines = Lines::splitAtLineFeeds(at(Lines::paragraphRange(text, shortened), text));
    if (std::ranges::any_of(lines, startsBlock))
        return {};
    return CodeBlocks::toggle(shortened, text, hasTitle).value_or(EditResult{{}, selection});
}

/// Whether the marks that begin or end at a position can stand for the marker: a single star is italic, two are bold, and
/// three are both.
bool standsFor(const QString &marker, qsizetype position, QStringView text)
{
    if (marker.size() > 1)
        return true;
    qsizetype start = position;
    while (start > 0 && text[start - 1] == marker)
        --start;
    qsizetype end = position;
    while (end < text.size() && text[end] == marker)
        ++end;
    return (end - start) % 2 == 1;
}

/// A marker at the start and one at the end, without another in the first and the last line that they could belong to.
bool hasUnmatchedOuterPair(const QString &marker, TextRange range, QStringView text)
{
    const QStringView whole = at(range, text);
    if (whole.size() < 2 * marker.size() || !whole.startsWith(marker) || !whole.endsWith(marker)
        || !standsFor(marker, range.location, text) || !standsFor(marker, range.end(), text))
        return false;
    const QStringView inner = whole.sliced(marker.size()).chopped(marker.size());
    // "* a" is a list item.
    if (inner.isEmpty() || Trim::isBlank(inner.front().unicode()) || Trim::isBlank(inner.back().unicode()))
        return false;
    const QList<QStringView> lines = Lines::splitAtLineFeeds(inner);
    return !lines.front().contains(marker) && !lines.back().contains(marker);
}

/// Takes away a pair that spans lines.
std::optional<EditResult> withoutPairOverLines(const QString &marker, TextRange given, QStringView text)
{
    const TextRange selection = EditedText::withoutTrailingLineFeeds(given, text);
    if (marker == u"`" || !at(selection, text).contains(u'\n'))
        return {};
    const qsizetype width = marker.size();
    const auto unwrapped = [&](TextRange whole) {
        const TextRange inner{whole.location + width, whole.length - 2 * width};
        return EditResult{TextReplacement{whole, at(inner, text).toString()}, {whole.location, inner.length}};
    };
    if (hasUnmatchedOuterPair(marker, selection, text))
        return unwrapped(selection);
    const TextRange wider{selection.location - width, selection.length + 2 * width};
    if (wider.location >= 0 && wider.end() <= text.size() && hasUnmatchedOuterPair(marker, wider, text))
        return unwrapped(wider);
    return {};
}

bool isBetween(const QString &marker, TextRange range, QStringView text)
{
    return text.first(range.location).endsWith(marker) && text.sliced(range.end()).startsWith(marker);
}

/// An empty pair of the marker; the two stars of an empty bold pair aren't two italic ones, nor are those at the end of "**a *b***".
bool isEmptyPair(const QString &marker, qsizetype caret, QStringView text, bool hasTitle)
{
    const auto beginsOrEnds = [caret](const InlineSpan &span) { return span.open.end() == caret || span.close.location == caret; };
    if (!isBetween(marker, {caret, 0}, text) || std::ranges::any_of(InlineMarks::around(caret, text, hasTitle), beginsOrEnds))
        return false;
    if (marker.size() > 1)
        return true;
    qsizetype before = 0;
    while (before < caret && text[caret - before - 1] == marker)
        ++before;
    qsizetype after = 0;
    while (caret + after < text.size() && text[caret + after] == marker)
        ++after;
    return before % 2 == 1 || after % 2 == 1;
}

/// Links, tags and the like can't be torn apart, and code takes no other style.
bool isInWhole(const QString &marker, qsizetype caret, QStringView text, bool hasTitle)
{
    return std::ranges::any_of(InlineMarks::around(caret, text, hasTitle), [&marker](const InlineSpan &span) {
        return span.kind == InlineSpan::Kind::Code ? marker != u"`" : !InlineStyles::of(span.kind);
    });
}

/// For what holds no text to style: markers alone, blanks, a list marker. Nothing is added there, it would only break the
/// line; markers that are there go.
EditResult withoutBareMarkers(const QString &marker, TextRange selection, QStringView text)
{
    const qsizetype width = marker.size();
    const QStringView selected = at(selection, text);
    if (isBetween(marker, selection, text))
        return {TextReplacement{{selection.location - width, selection.length + 2 * width}, selected.toString()},
                {selection.location - width, selection.length}};
    // Two stars beside a word are bold's.
    const bool isAtWord = (selection.location > 0 && !text[selection.location - 1].isSpace()) || (selection.end() < text.size() && !text[selection.end()].isSpace());
    const bool isPair = selected.size() > 2 * width || (selected.size() == 2 * width && !isAtWord);
    if (isPair && selected.startsWith(marker) && selected.endsWith(marker))
        return {TextReplacement{selection, selected.sliced(width).chopped(width).toString()},
                {selection.location, selection.length - 2 * width}};
    return {{}, selection};
}

} // namespace

std::optional<EditResult> InlineWrapping::toggleStyle(const QString &marker, TextRange given, QStringView text, bool hasTitle, bool seesMarks)
{
    const TextRange selection = EditedText::withoutFrontMatter(EditedText::within(given, text), text);
    const InlineFormatting::CodePositions code = InlineFormatting::codePositions(text);
    if (selection.isEmpty()) {
        const qsizetype caret = selection.location, width = marker.size();
        if (code.contains(caret))
            return EditResult{{}, selection};
        if (isEmptyPair(marker, caret, text, hasTitle))
            return EditResult{TextReplacement{{caret - width, 2 * width}, {}}, {caret - width, 0}};
        return isInWhole(marker, caret, text, hasTitle) ? EditResult{{}, selection} : InlineFormatting::toggleAtCaret(marker, caret, text);
    }
    const bool touchesCode = code.intersects(selection);
    if (!touchesCode) {
        if (marker == u"`") {
            if (const auto result = codeOverLines(selection, text, hasTitle))
                return result;
        }
        if (const auto result = withoutPairOverLines(marker, selection, text))
            return result;
    }
    if (const auto result = InlineFormatting::toggle(marker, selection, text, hasTitle, seesMarks))
        return result;
    return touchesCode ? EditResult{{}, selection} : withoutBareMarkers(marker, selection, text);
}
