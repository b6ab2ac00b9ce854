/*
 * Turns commands on whole lines into one replacement and the selection that follows it. A command
 * hands a function from lines to lines to a helper, which clamps the selection, keeps it off the
 * title, splits it and joins what comes back. On the way through `transformTexts`, tables, rules,
 * pictures and, unless asked for, code pass by unchanged; `transformBlocks` and `transformLines`
 * hand over every line of the block. `moveLines` stands apart and swaps the lines with a
 * neighbour. No result means that the command doesn't apply, while a result without an edit means
 * that it does but changes nothing.
 */
#include "core/markdown/LineTransforms.h"

#include "base/Lines.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/Indentation.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/TitleLine.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Transform = std::function<QStringList(const QList<QStringView> &lines)>;

/// The selection without the title line, or nothing when that is all it touches.
std::optional<TextRange> belowTitle(TextRange selection, QStringView text, bool hasTitle)
{
    const auto title = EditedText::titleLine(text, hasTitle);
    const TextRange lines = Lines::paragraphRange(text, selection);
    if (!title || !lines.contains(title->location))
        return selection;
    const qsizetype start = Lines::paragraphRange(text, {title->location, 0}).end();
    // A selection that begins in the title and ends right where the next line starts holds no line
    // below it.
    if (selection.end() <= start)
        return {};
    return TextRange::between(start, selection.end());
}

/// Which lines of a block of text are a table, a rule or pictures, or code.
QList<bool> linesOfBlocks(TextRange block, QStringView text, bool withCode)
{
    using Kind = StructureLineKind;
    const QStringView lines = text.sliced(block.location, block.length);
    static constexpr QStringView signs[] = {u"`", u"~", u"|", u"--", u"**", u"__", u"](" };
    QList<bool> result;
    const bool isInCode = text.first(block.location).contains(u"```") || text.first(block.location).contains(u"~~~");
    // Parsing the structure is the costly part, so it is skipped when no sign of a block occurs
    // here and no fence stands anywhere before. The empty list then reads as "no blocks" in
    // `besideBlocks`.
    if (!isInCode && std::ranges::none_of(signs, [lines](QStringView sign) { return lines.contains(sign); }))
        return result;
    const DocumentStructure structure(text.first(std::min(text.size(), block.end() + 1)), TitleLine::frontMatterEnd(text));
    for (qsizetype line = structure.lineIndex(block.location); line <= structure.lineIndex(block.end()); ++line) {
        // For a line of code `withCode` alone decides; the other tests count only outside of code.
        const StructureLine at = structure.lines[line];
        result += at.codeBlock ? withCode : at.table || at.kind.type == Kind::Rule || at.kind.type == Kind::ImageRow
            || MarkdownRegex::linkCardOnly().occursIn(text.sliced(at.start, at.contentLength));
    }
    return result;
}

/// The same, but for the lines of blocks.
Transform besideBlocks(const QList<bool> &isBlock, const Transform &transform)
{
    // `transform` must give back one line for each that it gets, since the results are dealt out
    // again by `takeFirst`. With a table row between "a" and "b" it sees only these two, so an
    // ordered list numbers them 1 and 2 across the table.
    return [isBlock, transform](const QList<QStringView> &lines) {
        QList<QStringView> texts;
        for (qsizetype i = 0; i < lines.size(); ++i) {
            // `value` yields false beyond the end of the list, so an empty list lets all lines
            // through.
            if (!isBlock.value(i))
                texts += lines[i];
        }
        QStringList changed = texts.isEmpty() ? QStringList() : transform(texts), result;
        for (qsizetype i = 0; i < lines.size(); ++i)
            result += isBlock.value(i) ? lines[i].toString() : changed.takeFirst();
        return result;
    };
}

/// What all commands on whole lines have in common.
std::optional<EditResult> transformLines(TextRange given, QStringView text, bool hasTitle, const Transform &transform)
{
    const auto selection = belowTitle(EditedText::withoutFrontMatter(EditedText::within(given, text), text), text, hasTitle);
    if (!selection)
        return {};
    const EditedText::Block block = EditedText::block(*selection, text);
    const QList<QStringView> lines = Lines::splitAtLineFeeds(block.text);
    const QString changed = transform(lines).join(u'\n');
    // The command applied but had no effect: the selection is reported without an edit, which
    // callers can tell from no result.
    if (changed == block.text)
        return EditResult{{}, *selection};

    const qsizetype start = block.range.location;
    TextRange after{start, changed.size()};
    // A caret in a single line keeps its distance from the line's end, because markers change at
    // the front. In "abc" with the caret behind "a", the distance is 2; "# abc" has 5 units, so
    // the caret lands at 3, again before "b". If the caret stood in a marker that is now gone, the
    // difference is negative and it goes to the start. In other cases the whole changed block is
    // selected.
    if (lines.size() == 1 && selection->isEmpty()) {
        const qsizetype fromEnd = block.text.size() - (selection->location - start);
        after = {start + std::max<qsizetype>(0, changed.size() - fromEnd), 0};
    }
    return EditResult{TextReplacement{{start, block.text.size()}, changed}, after};
}

/// The same for commands on texts: what is drawn as one stays what it is.
std::optional<EditResult> transformTexts(TextRange given, QStringView text, bool hasTitle, const Transform &transform, bool withCode = false)
{
    const TextRange selection = EditedText::withoutFrontMatter(EditedText::within(given, text), text);
    // Commands that spare code don't work in the front matter either; those that include it do.
    if (!withCode && EditedText::isInFrontMatter(selection.location, text))
        return {};
    // This must find the same block as `transformLines` does, or the flags would belong to other
    // lines. Where nothing lies below the title, the fallback does no harm: `transformLines` gives
    // up before it uses them.
    const auto lines = belowTitle(selection, text, hasTitle);
    const EditedText::Block block = EditedText::block(lines.value_or(selection), text);
    // The flag turns around here: a command that wants code passes true, and `linesOfBlocks` then
    // doesn't count code among the blocks to spare.
    return transformLines(selection, text, hasTitle, besideBlocks(linesOfBlocks({block.range.location, block.text.size()}, text, !withCode), transform));
}

/// The same for commands that make blocks of lines.
std::optional<EditResult> transformBlocks(TextRange given, QStringView text, bool hasTitle, const Transform &transform)
{
    const TextRange selection = EditedText::withoutFrontMatter(EditedText::within(given, text), text);
    return EditedText::isInFrontMatter(selection.location, text) ? std::nullopt : transformLines(selection, text, hasTitle, transform);
}

// Keeps the number of lines, as `besideBlocks` needs it. `change` is copied into the result, which
// may outlive the caller's function object.
Transform eachLine(const std::function<QString(QStringView)> &change)
{
    return [change](const QList<QStringView> &lines) {
        QStringList result;
        result.reserve(lines.size());
        for (const QStringView line : lines)
            result += change(line);
        return result;
    };
}

// Cuts up to the end of the match, so anything before the marker would go as well. The result is a
// view into `line` and lives no longer than its text.
QStringView without(const Pattern &marker, QStringView line)
{
    const auto match = marker.firstMatch(line);
    return match ? line.sliced(match->range().end()) : line;
}

// The heading goes first, and the quote marker is looked for in what is left.
QStringView withoutHeadingAndQuote(QStringView line)
{
    return without(MarkdownRegex::quote(), without(MarkdownRegex::heading(), line));
}

// `position` counts from 1 and matters to ordered lists only.
QString listMarker(ListContinuation::Kind kind, qsizetype position)
{
    switch (kind) {
    case ListContinuation::Kind::Ordered: return QString::number(position) + u". "_s;
    case ListContinuation::Kind::Task: return u"- [ ] "_s;
    case ListContinuation::Kind::Quote: return u"> "_s;
    case ListContinuation::Kind::Bullet: break;
    }
    return u"- "_s;
}

} // namespace

std::optional<EditResult> LineTransforms::setHeading(int level, TextRange selection, QStringView text, bool hasTitle)
{
    return transformTexts(selection, text, hasTitle, eachLine([level](QStringView line) {
        const auto marker = MarkdownRegex::heading().firstMatch(line);
        // A line without a marker counts as level 0. On a "##" line, level 2 equals the current
        // one and leaves the bare body, while level 3 writes "### " before it.
        const qsizetype current = marker ? marker->group(1)->length : 0;
        // Only the body is kept, so indentation and a list marker go along with the old heading.
        const QStringView body = ListContinuation::split(withoutHeadingAndQuote(line)).body;
        return QString((level != 0 && level != current ? QString(level, u'#') + u' ' : QString()) % body);
    }));
}

std::optional<EditResult> LineTransforms::toggleList(ListContinuation::Kind kind, TextRange selection, QStringView text, bool hasTitle)
{
    return transformTexts(selection, text, hasTitle, [kind](const QList<QStringView> &lines) {
        // Markers are removed only if every line has this kind already. A mixed selection becomes
        // a list of one kind first, and the next call removes it.
        const bool removes = std::ranges::all_of(lines, [kind](QStringView line) { return ListContinuation::kind(line) == kind; });
        QStringList result;
        result.reserve(lines.size());
        for (const QStringView line : lines) {
            const auto [indent, body] = ListContinuation::split(removes ? line : withoutHeadingAndQuote(line));
            // The lines done so far give the number, so the first gets 1. The indentation stays in
            // front of the marker in both directions.
            result += indent % (removes ? QString() : listMarker(kind, result.size() + 1)) % body;
        }
        return result;
    });
}

std::optional<EditResult> LineTransforms::toggleTaskCheck(TextRange selection, QStringView text, bool hasTitle)
{
    // Group 1 is the single character between the brackets, which lets a box change without moving
    // anything else. Boxes behind numbers don't match.
    static const Pattern box(uR"(^[ \t]*[-*+]\s+\[([ xX])\](?:\s|$))"_s);
    return transformLines(selection, text, hasTitle, [](const QList<QStringView> &lines) {
        // One open box is enough to check them all; only when none is open are they cleared. "[x]"
        // and "[ ]" together thus become two checked boxes, and a second call opens both.
        const bool checks = std::ranges::any_of(lines, [](QStringView line) {
            const auto match = box.firstMatch(line);
            return match && match->text(1) == u' ';
        });
        return eachLine([checks](QStringView line) {
            QString changed = line.toString();
            // Lines without a box come back as they are. The match's offsets in `line` hold for
            // the copy, too.
            if (const auto match = box.firstMatch(line))
                changed[match->group(1)->location] = checks ? u'x' : u' ';
            return changed;
        })(lines);
    });
}

std::optional<EditResult> LineTransforms::shiftLines(int step, TextRange selection, QStringView text, bool hasTitle)
{
    // Taken once, from where the selection begins, so that all lines shift by the same width and
    // keep their relation to each other.
    const QString indent = Indentation::listStep(selection.location, text);
    return transformTexts(selection, text, hasTitle, eachLine([step, indent](QStringView line) {
        return step > 0 ? QString(indent % line) : Indentation::without(indent, line).toString();
    }), true);
}

std::optional<EditResult> LineTransforms::shiftItems(int step, TextRange selection, QStringView text, bool hasTitle)
{
    const auto result = shiftLines(step, selection, text, hasTitle);
    // Without an edit there is nothing to number, and the result goes on as it is.
    if (!result || !result->edit)
        return result;
    return EditedText::withNumbersInOrder(*result->edit, result->selection, text);
}

std::optional<EditResult> LineTransforms::tab(TextRange selection, QStringView text, bool hasTitle)
{
    // Only the line where the selection begins decides whether this is a list.
    const auto item = ListContinuation::match(EditedText::line(selection.location, text).text);
    if (!item || item->isQuote)
        return {};
    // On a list line the key is used up even when the shift doesn't apply: a result without an
    // edit keeps the character from being typed.
    return shiftItems(1, selection, text, hasTitle).value_or(EditResult{{}, selection});
}

std::optional<EditResult> LineTransforms::toggleQuote(TextRange selection, QStringView text, bool hasTitle)
{
    return transformBlocks(selection, text, hasTitle, [](const QList<QStringView> &lines) {
        // Unless every line is quoted, each gets one more marker: "> a" and "b" become "> > a" and
        // "> b".
        const bool removes = std::ranges::all_of(lines, [](QStringView line) { return MarkdownRegex::quote().occursIn(line); });
        return eachLine([removes](QStringView line) {
            return removes ? without(MarkdownRegex::quote(), line).toString() : QString(u"> "_s % line);
        })(lines);
    });
}

std::optional<EditResult> LineTransforms::moveLines(bool up, TextRange given, QStringView text, bool hasTitle)
{
    if (text.isEmpty())
        return {};
    const TextRange selection = EditedText::within(given, text);
    const Lines::Bounds lines = Lines::paragraphBounds(text, selection);
    const TextRange block = lines.range();

    // No line moves above the title, nor does the title itself.
    const auto title = EditedText::titleLine(text, hasTitle);
    const qsizetype limit = title ? title->end() : 0;
    // Upwards, a limit of 0 stops the first line of a note without a title; downwards, nothing may
    // lie behind the block.
    if (block.location < limit || (up ? block.location <= limit : block.end() >= text.size()))
        return {};
    // The unit before the block is the terminator of the line above and so belongs to it; the
    // block's end is where the line below starts.
    const Lines::Bounds neighbour = Lines::paragraphBounds(text, {up ? block.location - 1 : block.end(), 0});
    if (up && neighbour.start < limit)
        return {};

    // The marks around the front matter stay where they are, and so do the lines that they part.
    const qsizetype frontMatterEnd = TitleLine::frontMatterEnd(text);
    const TextRange both = block.united(neighbour.range());
    // Two lines strictly between the marks may still change places.
    if (both.location < frontMatterEnd && (both.location == 0 || both.end() >= frontMatterEnd))
        return {};

    // The two change places, their terminators don't: the last line of a note may have none.
    const Lines::Bounds &first = up ? neighbour : lines;
    // From here on `first` and `second` follow the order in the text, whichever of them is being
    // moved.
    const Lines::Bounds &second = up ? lines : neighbour;
    const auto slice = [text](qsizetype start, qsizetype end) { return text.sliced(start, end - start); };
    const TextReplacement swap{both,
                        slice(second.start, second.contentEnd) % slice(first.contentEnd, first.end)
                            % slice(first.start, first.contentEnd) % slice(second.contentEnd, second.end)};

    // Moving "a" down in "a\nb" gives "b\na": the new start is 0, plus 1 for "b", plus 1 for the
    // line feed that stayed, so 2.
    const qsizetype newStart = up ? first.start : first.start + (second.contentEnd - second.start) + (first.end - first.contentEnd);
    const qsizetype length = lines.contentEnd - lines.start;
    // Both ends are held within the content, since a selection may reach into a terminator that
    // doesn't move along.
    const qsizetype start = newStart + std::min(selection.location - block.location, length);
    const qsizetype end = std::min(start + selection.length, newStart + length);
    return EditedText::withNumbersInOrder(swap, TextRange::between(start, end), text, up ? ListNumbers::Swap::Up : ListNumbers::Swap::Down);
}
