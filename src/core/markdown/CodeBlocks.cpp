/*
 * Turns text into fenced code blocks and back, and finds where such blocks begin and end.
 * fenceLines() lists the lines that may open or close a block; closedAt() and unclosedFence() walk
 * that list to pair them around a location. toggle() tries an unclosed fence first, then a closed
 * block, and wraps the selection if it finds neither. Edits are returned as replacements together
 * with the selection that follows them, so nothing here changes the text itself.
 */
#include "core/markdown/CodeBlocks.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/CodeFence.h"
#include "core/markdown/CodeLanguages.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/FencedCode.h"
#include "core/markdown/TitleLine.h"

#include <algorithm>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

/// Longer than any fence inside, so that the block ends where it should.
QString fenceAround(QStringView text)
{
    // Three marks are the least that make a fence. A line "````" in the text raises the count to
    // 5; tildes don't matter, as they can't close a fence of backticks.
    qsizetype count = 3;
    for (qsizetype start = 0; start < text.size();) {
        const EditedText::Line line = EditedText::line(start, text);
        const auto inside = CodeFence::opening(line.text);
        if (inside && inside->mark == u'`')
            count = std::max(count, inside->count + 1);
        start = line.range.end();
    }
    return QString(count, u'`');
}

struct FenceLine {
    EditedText::Line line;
    std::optional<CodeFence> opens;
    std::optional<CodeFence> closes;
    bool isClosed = false; ///< as an opening fence, further down
};

// Candidates in the order of the text. A bare "```" is both an opening and a closing fence here;
// which of them it is depends on what is open above it, and the callers decide that.
std::vector<FenceLine> fenceLines(QStringView text)
{
    std::vector<FenceLine> result;
    FencedCode code; // in lists, fences stand deeper than elsewhere
    for (qsizetype start = TitleLine::frontMatterEnd(text); start < text.size();) {
        const EditedText::Line line = EditedText::line(start, text);
        const FencedCode::Line read = code.read(line.text);
        const auto inList = read.isQuoted ? std::nullopt : CodeFence::marks(line.text.sliced(read.start));
        // Where the reader sees a fence, its place in the line counts, so that one behind a list
        // marker is found. Other lines are tested by themselves, since a line below an unclosed
        // fence can still open a block of its own.
        const auto opens = read.type == FencedCode::Line::Opens ? inList : CodeFence::opening(line.text);
        const auto closes = read.type == FencedCode::Line::Closes ? inList : CodeFence::closing(line.text);
        if (opens || closes)
            result.push_back({line, opens, closes});
        start = line.range.end();
    }
    // The longest closing fences below a line tell whether any of them closes it.
    CodeFence longest[] = {{u'`', 0}, {u'~', 0}};
    // From the bottom up, so that `longest` holds just the closing fences below the line at hand.
    // A line is judged before its own count goes in, otherwise a bare fence would close itself.
    // The initial count of 0 closes nothing.
    for (auto fence = result.rbegin(); fence != result.rend(); ++fence) {
        CodeFence &below = longest[(fence->opens ? fence->opens : fence->closes)->mark == u'~'];
        fence->isClosed = fence->opens && fence->opens->isClosedBy(below);
        if (fence->closes)
            below.count = std::max(below.count, fence->closes->count);
    }
    return result;
}

/// The opening fence of a block that nobody has closed: no other comes, or the next one begins a block of its own. Without
/// words that name no language: they may be the user's text.
std::optional<TextRange> unclosedFence(qsizetype location, QStringView text)
{
    const FenceLine *open = nullptr;
    const std::vector<FenceLine> fences = fenceLines(text);
    for (const FenceLine &fence : fences) {
        const bool closes = open && fence.closes && open->opens->isClosedBy(*fence.closes);
        // Below the location, a closing fence means that the block is complete. "```cpp" can't
        // close an open "```" but has as many marks, so it is taken as the start of another block
        // and ends the search.
        if (fence.line.range.location > location) {
            if (!open || closes)
                return {};
            if (fence.opens && open->opens->isClosedBy(*fence.opens))
                break;
        } else if (closes) {
            open = nullptr;
        } else if (!open && fence.opens) {
            open = &fence;
        }
    }
    if (!open)
        return {};
    const TextRange line = open->line.range;
    const auto info = CodeLanguages::infoRange(text, line.location);
    const QString words = info ? text.sliced(info->location, info->length).trimmed().toString() : QString();
    // Of "```cpp" the whole line goes, terminator included; of "```hello world" the marks go and
    // the words stay.
    const bool isText = !words.isEmpty() && !CodeLanguages::isPlain(words) && !CodeLanguages::find(words);
    return isText ? TextRange::between(line.location, info->location) : line;
}

EditResult removingFences(const CodeBlocks::Fences &block, TextRange selection, QStringView text)
{
    const TextRange inside = TextRange::between(block.open.end(), block.close.location);
    const QStringView body = inside.isEmpty() ? QStringView() : EditedText::block(inside, text).text;
    // The terminator of the closing line is reused, so that a block at the end of a text without a
    // last newline doesn't gain one.
    const QStringView terminator = EditedText::block(block.close, text).terminator;
    // A position on either fence goes to the nearer end of the body. With an opening line from 0
    // to 4 and the body "abc", position 5 becomes 1.
    const auto moved = [&](qsizetype position) {
        return block.open.location + std::clamp<qsizetype>(position - inside.location, 0, body.size());
    };
    return {TextReplacement{block.open.united(block.close), body % terminator}, TextRange::between(moved(selection.location), moved(selection.end()))};
}

} // namespace

std::optional<CodeBlocks::Fences> CodeBlocks::closedAt(qsizetype location, QStringView text)
{
    const FenceLine *open = nullptr;
    const std::vector<FenceLine> fences = fenceLines(text);
    for (const FenceLine &fence : fences) {
        if (!open) {
            if (fence.line.range.location > location)
                break;
            open = fence.isClosed ? &fence : nullptr;
        } else if (fence.closes && open->opens->isClosedBy(*fence.closes)) {
            // The end of the closing line still belongs to the block; the place behind its newline
            // doesn't.
            if (location <= fence.line.contentsEnd)
                return Fences{open->line.range, fence.line.range};
            open = nullptr;
        }
    }
    return {};
}

QString CodeBlocks::closed(const QString &text)
{
    if (!text.contains(u"```") && !text.contains(u"~~~"))
        return text;
    const DocumentStructure structure(text);
    const StructureLines &lines = structure.lines;
    const auto block = structure.codeBlockLines(std::max<qsizetype>(0, lines.size() - (text.endsWith(u'\n') ? 2 : 1)));
    // Nothing is missing from a block that is indented instead of fenced, nor from one whose last
    // line is a fence. A lone opening fence is first and last line at once and still needs its
    // end.
    if (!block || lines[block->first].kind.type != StructureLineKind::Fence || (block->last > block->first && lines[block->last].kind.isFence()))
        return text;
    const auto fence = DocumentStructure::fenceMarker(text, lines[block->first].contentRange());
    const QString end = fence ? QString(fence->count, QChar(fence->mark)) : QString();
    return text.endsWith(u'\n') ? QString(text % end % u'\n') : QString(text % u'\n' % end);
}

std::optional<EditResult> CodeBlocks::toggle(TextRange given, QStringView text, bool hasTitle)
{
    const TextRange selection = EditedText::withoutFrontMatter(EditedText::within(given, text), text);
    const auto title = EditedText::titleLine(text, hasTitle);
    if ((title && Lines::paragraphRange(text, selection).contains(title->location)) || EditedText::isInFrontMatter(selection.location, text))
        return {};
    if (const auto fence = unclosedFence(selection.location, text); fence && fence == unclosedFence(selection.end(), text)) {
        // With a fence of 4 units at 10, position 20 becomes 16, and position 12 stops at 10.
        const auto moved = [&fence](qsizetype position) { return std::max(fence->location, position - fence->length); };
        return EditResult{TextReplacement{*fence, {}}, TextRange::between(moved(selection.location), moved(selection.end()))};
    }
    const auto existing = closedAt(selection.location, text);
    if (existing && selection.end() <= existing->close.end()) {
        // The trimmed line doesn't start with marks when the fence follows a list marker. Removing
        // the line would take the marker along, so nothing is done.
        const bool beginsItem = !CodeFence::marks(Trim::spacesAndTabs(EditedText::line(existing->open.location, text).text));
        return beginsItem ? std::nullopt : std::optional(removingFences(*existing, selection, text));
    }

    // A block that is selected in part goes into the new one as a whole.
    TextRange whole = existing ? selection.united(existing->open) : selection;
    // The last selected unit is looked up, not the end, so that a selection reaching just to the
    // start of a fence doesn't draw in the block below.
    if (const auto last = selection.isEmpty() ? std::nullopt : closedAt(selection.end() - 1, text))
        whole = whole.united(last->close);
    const auto [range, body, terminator] = EditedText::block(whole, text);
    if (selection.isEmpty() && Trim::blanks(body).isEmpty())
        return EditResult{TextReplacement{{selection.location, 0}, u"```\n\n```"_s}, {selection.location + 4, 0}};

    const QString fence = fenceAround(body);
    const qsizetype step = fence.size() + 1;
    // The terminator of the last line isn't replaced and so ends up behind the new closing fence.
    return EditResult{TextReplacement{{range.location, body.size()}, fence % u'\n' % body % u'\n' % fence},
                      selection.isEmpty() ? TextRange{selection.location + step, 0} : TextRange{range.location + step, body.size()}};
}

std::optional<EditResult> CodeBlocks::closeFence(qsizetype caret, QStringView typed, QStringView text)
{
    const EditedText::Line here = EditedText::line(caret, text);
    if (caret != here.contentsEnd || here.range.end() == here.contentsEnd)
        return {};
    const EditedText::Line below = EditedText::line(here.range.end(), text);
    // Return has kept the indentation of the code.
    const QString whole = here.text % typed;
    if (Trim::spacesAndTabs(below.text) != Trim::spacesAndTabs(whole))
        return {};
    const auto block = closedAt(caret, text);
    if (!block || block->close != below.range)
        return {};
    // The line below moves up to where this one was, so its length gives the place of the caret at
    // its end.
    return EditResult{TextReplacement{here.range, {}}, {here.range.location + below.text.size(), 0}};
}

QList<TextReplacement> CodeBlocks::longerFences(const Fences &block, QStringView inside, QStringView text)
{
    const auto fence = CodeFence::opening(EditedText::line(block.open.location, text).text);
    if (!fence)
        return {};
    qsizetype longest = 0;
    for (const QStringView line : Lines::splitAtLineFeeds(inside)) {
        const auto closing = CodeFence::closing(line);
        longest = closing && closing->mark == fence->mark ? std::max(longest, closing->count) : longest;
    }
    // Shorter marks inside can't close the block. With a fence of 3 and "````" inside, both fences
    // get 2 more marks, 5 in all.
    if (longest < fence->count)
        return {};
    QList<TextReplacement> edits;
    // The closing fence comes first because an insertion there doesn't move the opening one.
    for (const TextRange line : {block.close, block.open}) {
        const auto marker = DocumentStructure::fenceMarker(text, line);
        edits += {{marker->end, 0}, QString(std::max<qsizetype>(0, longest + 1 - marker->count), fence->mark)};
    }
    return edits;
}
