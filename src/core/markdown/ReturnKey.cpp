#include "core/markdown/ReturnKey.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/CodeFence.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/ListContinuation.h"
#include "core/markdown/MarkdownRegex.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

EditResult inserting(const QString &text, qsizetype at, qsizetype caretStep)
{
    return {TextReplacement{{at, 0}, text}, {at + caretStep, 0}};
}

/// Walks over fences from `start` on. Answers whether one is open at the line that starts at `stop`, or at the text's end.
bool endsInsideFence(QStringView text, qsizetype start, qsizetype stop)
{
    std::optional<CodeFence> open;
    while (start < stop) {
        const Lines::Bounds bounds = Lines::paragraphBounds(text, {start, 0});
        const QStringView line = text.sliced(start, bounds.contentEnd - start);
        if (!open)
            open = CodeFence::opening(line);
        else if (open->isClosedBy(line))
            open.reset();
        start = bounds.end;
    }
    return open.has_value();
}

/// Whether a line opens a code block that nothing closes. What stands below counts by itself, so that a fence typed above
/// a finished block doesn't take that block's opening fence for its own end.
bool isUnclosedFence(const EditedText::Line &line, QStringView text)
{
    return CodeFence::opening(line.text) && !endsInsideFence(text, 0, line.range.location)
        && !endsInsideFence(text, line.range.end(), text.size());
}

/// The numbered items that follow a new one, each moved up by one, as long as they count on from `expected`.
std::optional<TextReplacement> followingItems(qsizetype start, QStringView indent, int expected, QStringView text)
{
    TextReplacement result{{start, 0}, {}};
    qsizetype pending = start;
    while (start < text.size() && expected < ListContinuation::largestNumber) {
        const Lines::Bounds bounds = Lines::paragraphBounds(text, {start, 0});
        const QStringView line = text.sliced(start, bounds.end - start);
        const auto match = ListContinuation::match(text.sliced(start, bounds.contentEnd - start));
        if (match && match->ordered && match->ordered->indent == indent) {
            if (match->ordered->number != expected)
                break;
            result.text += text.sliced(pending, start - pending);
            result.text += ListContinuation::withNumber(line, ++expected);
            result.range = TextRange::between(result.range.location, bounds.end);
            pending = bounds.end;
        } else if (Trim::blanksAndNewlines(line).isEmpty() || !line.startsWith(indent)
                   || !Trim::isSpaceOrTab(line[indent.size()].unicode())) {
            break;
        }
        start = bounds.end;
    }
    return result.range.isEmpty() ? std::nullopt : std::optional(result);
}

EditResult continuedItem(const ListContinuation::Match &item, const EditedText::Line &line, qsizetype caret, QStringView text)
{
    const QString insertion = u'\n' + item.nextPrefix;
    EditResult result = inserting(insertion, caret, insertion.size());
    if (!item.ordered)
        return result;
    const qsizetype next = line.range.end();
    if (const auto following = followingItems(next, item.ordered->indent, item.ordered->number + 1, text))
        result.edit = TextReplacement{TextRange::between(caret, following->range.end()),
                               insertion % text.sliced(caret, next - caret) % following->text};
    return result;
}

/// An empty item moves one level out, or stops being one.
EditResult endedItem(const ListContinuation::Match &item, const EditedText::Line &line, QStringView text)
{
    const TextReplacement edit{TextRange::between(line.range.location, line.contentsEnd), item.outdented.value_or(QString())};
    const TextRange caret{line.range.location + edit.text.size(), 0};
    if (item.ordered && !edit.text.isEmpty())
        return EditedText::withNumbersInOrder(edit, caret, text);
    return {edit, caret};
}

} // namespace

std::optional<EditResult> ReturnKey::newline(TextRange selection, QStringView text, bool inCodeBlock, bool hasTitle)
{
    if (!selection.isEmpty())
        return {};
    const qsizetype caret = EditedText::within(selection, text).location;
    const EditedText::Line line = EditedText::line(caret, text);
    const qsizetype offset = caret - line.range.location;

    if (caret == line.contentsEnd && MarkdownRegex::fence().occursIn(line.text) && isUnclosedFence(line, text)) {
        const auto fence = CodeFence::opening(line.text);
        return inserting(u"\n\n"_s + QString(fence->count, fence->mark), caret, 1);
    }
    if (inCodeBlock) {
        const QString insertion = u'\n' % Trim::leadingSpacesAndTabs(line.text);
        return inserting(insertion, caret, insertion.size());
    }
    if (const auto heading = MarkdownRegex::heading().firstMatch(line.text)) {
        const auto title = EditedText::titleLine(text, hasTitle);
        const bool isTitle = title && title->location == line.range.location;
        const bool hasText = heading->range().length < line.text.size();
        if (hasText && offset <= heading->range().length) {
            if (isTitle)
                return EditResult{{}, {caret, 0}};
            return EditResult{TextReplacement{{line.range.location, 0}, u"\n"_s}, {caret + 1, 0}};
        }
        if (!hasText && !isTitle)
            return EditResult{TextReplacement{{line.range.location, heading->range().length}, {}}, {line.range.location, 0}};
    }
    const auto item = ListContinuation::match(line.text);
    if (!item || offset < item->prefixLength)
        return {};
    if (Trim::blanksAndNewlines(line.text.sliced(item->prefixLength)).isEmpty())
        return endedItem(*item, line, text);
    return continuedItem(*item, line, caret, text);
}
