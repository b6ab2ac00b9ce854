/*
 * Decides what one deletion at the caret does, in either direction, and returns that as a rule
 * without touching the text. `atCaret()` gathers the surroundings once and asks a list of small
 * functions in turn; the first that has an opinion wins, and otherwise the next visible character
 * is looked for. The remaining functions tell where other commands would run into the same
 * protected places. Several answers depend on the order of that list, as a later function relies
 * on what earlier ones have already caught.
 */
#include "ui/note-editor/DeletionRules.h"

#include "base/Characters.h"
#include "base/Trim.h"
#include "core/markdown/ListNumbers.h"
#include "ui/note-editor/LineBlocks.h"
#include "ui/note-editor/SelectionRules.h"

using namespace Qt::StringLiterals;
using Kind = StructureLineKind;
using LineBlocks::closedCodeBlock;

namespace DeletionRules {
namespace {

const DocumentStructure &structureOf(const EditorContext &context) { return context.lines.structure(); }

/// What surrounds a deletion at the caret.
struct Place {
    // Members are initialised in the order of their declaration: `index` must come before the
    // lines that are looked up with it, and `line` before `syntax`.
    Place(const EditorContext &context, qsizetype caret, bool forward)
        : context(context)
        , caret(caret)
        , forward(forward)
        , index(context.lines.lineIndex(caret))
        , line(context.lines.lines()[index])
        , next(context.lines.lineBeside(index, 1))
        , previous(context.lines.lineBeside(index, -1))
        , syntax(context.reveal.syntax(line))
    {
    }

    // True for Backspace only, as `atEnd()` is for deleting forward, so the rules needn't ask for
    // the direction again.
    bool atStart() const { return !forward && caret == line.start; }
    bool atEnd() const { return forward && caret == line.contentEnd(); }

    const EditorContext &context;
    // For deletions this is what `lineEdge()` returned, which can lie beyond hidden markers from
    // where the caret is drawn.
    qsizetype caret;
    bool forward;
    qsizetype index;
    StructureLine line;
    std::optional<StructureLine> next;
    std::optional<StructureLine> previous;
    LineSyntax syntax;
};
using Opinion = std::optional<Rule>;

/// The title keeps its marker, and the body never joins it.
Opinion atTitle(const Place &at)
{
    const auto &title = at.context.lines.titleLine();
    if (!title)
        return {};
    const StructureLine &line = at.context.lines.lineAt(title->line.location);
    // Backspace does nothing right behind the title's marker and at the start of the line below.
    // Without a line break, `line.end()` is just the end of the title's own text, where a letter
    // may go.
    if (!at.forward)
        return at.caret == title->marker.end() || (line.length > line.contentLength && at.caret == line.end()) ? Opinion(Nothing{}) : Opinion();
    // Deleting forward at the title's end is held back only by a line with text; a blank one may
    // go.
    const bool isBeforeText = at.caret == title->line.end() && at.next
        && !Trim::blanks(at.context.store.view(at.next->contentRange())).isEmpty();
    return isBeforeText ? Opinion(Nothing{}) : Opinion();
}

/// Backspace behind a marker takes what the marker means, one level at a time.
Opinion behindMarker(const Place &at)
{
    if (at.forward || !at.syntax.marker || at.caret != at.syntax.marker->end())
        return {};
    const auto deleteFrom = [&at](qsizetype start) { return Delete{TextRange::between(start, at.caret)}; };
    if (at.line.kind.isListItem()) {
        // Leaves the indentation in front of the marker.
        const Delete marker = deleteFrom(at.syntax.marker->location + at.line.kind.indent);
        // Taking out an item can require text to be written elsewhere in the list. Then both are
        // one replacement, with the caret where the marker began.
        const TextReplacement edit = ListNumbers::withoutItem({marker.range, {}}, at.line.range(), at.context.store.text());
        return edit.text.isEmpty() ? Rule(marker) : Replace{edit.range, edit.text, marker.range.location};
    }
    // The callout's marker goes before the quote it stands in, which remains as a plain quote.
    if (const auto callout = at.context.reveal.calloutMarker(at.line); callout && callout->location < at.caret)
        return deleteFrom(callout->location);
    // Only the list's marker goes; the line stays in the quote.
    if (const auto &quote = at.line.quote; quote && quote->list)
        return deleteFrom(at.line.start + quote->listMarkStart);
    else if (quote && quote->depth > 1) {
        // Steps back over the blanks and then over one more character. In "> > a", with markers of
        // length 4, that leads from 4 to 2, and "> a" is left.
        qsizetype start = at.line.start + quote->markersLength;
        while (start > at.line.start && at.context.store.text()[start - 1] == u' ')
            --start;
        return deleteFrom(std::max(at.line.start, start - 1));
    }
    return Delete{*at.syntax.marker};
}

/// Nobody deletes what he can't see: it is opened first.
Opinion besideFold(const Place &at)
{
    // The character across the line's edge: the first of the next line, or the line break before
    // this one. At the start of the text there is none, hence the check against 0.
    const qsizetype beside = at.atEnd() ? at.line.end() : at.caret - 1;
    const bool isFolded = (at.atStart() || at.atEnd()) && beside >= 0 && at.context.folds.isHidden(beside);
    return isFolded ? Opinion(Unfold{beside}) : Opinion();
}

/// A line that joins this one comes without its marker: here it would be text.
Opinion joiningLines(const Place &at)
{
    // An empty line has no text to be joined, so the next one may move up with its marker.
    if (!at.atEnd() || !at.next || at.line.contentLength == 0 || at.context.lines.isTitle(*at.next))
        return {};
    const qsizetype text = SelectionRules::textStart(at.context, *at.next);
    // In "a", a line break and "- b", with the caret at 1, the range is 1 to 4 and "ab" is left. A
    // next line without a marker needs no rule.
    return text > at.next->start ? Opinion(Delete{TextRange::between(at.caret, text)}) : Opinion();
}

/// A footnote's number, or what says that a picture is missing.
Opinion besideMark(const Place &at)
{
    if (at.context.reveal.drawnBlock(at.line))
        return {};
    // Goes as a whole if it touches the caret on the side that is being deleted.
    for (const TextRange mark : at.syntax.atoms) {
        if (at.caret == (at.forward ? mark.location : mark.end()))
            return Delete{mark};
    }
    return {};
}

/// The row of pictures that a line is drawn as.
const PlacedBlock *rowIn(const EditorContext &context, const std::optional<StructureLine> &line)
{
    const PlacedBlock *placed = line ? context.reveal.drawnBlock(*line) : nullptr;
    return placed && placed->block->isRow() ? placed : nullptr;
}

/// What stands behind a row up to `end` goes, and the row there goes on with it.
Rule joinedRow(const PlacedBlock &row, qsizetype end)
{
    // Measured from the last picture rather than from the row's end, so blanks behind it go, too.
    // One blank then keeps the pictures apart, with the caret in front of it.
    const qsizetype last = row.range.location + row.block->items().last().end();
    return Replace{TextRange::between(last, end), u" "_s, last};
}

/// One picture of several goes by itself.
Rule withoutItem(const PlacedBlock &row, qsizetype item)
{
    // A picture goes with the gap behind it, the last one with the gap before it. With pictures at
    // 0 to 5, 6 to 11 and 12 to 17, the second takes 6 to 12 and the third 11 to 17. The caret
    // lands behind the picture before, or at the row's start.
    const QList<TextRange> items = row.block->items();
    const bool isLast = item == items.size() - 1;
    const qsizetype before = item > 0 ? items[item - 1].end() : 0;
    const TextRange gone = isLast ? TextRange::between(before, row.block->length()) : TextRange::between(items[item].location, items[item + 1].location);
    return Replace{gone.shifted(row.range.location), {}, row.range.location + before};
}

/// Rows of pictures meet where nothing is left between them.
Opinion betweenRows(const Place &at)
{
    const PlacedBlock *row = rowIn(at.context, at.line), *before = rowIn(at.context, at.previous), *behind = rowIn(at.context, at.next);
    // From outside a row, only Backspace on the empty line between two rows joins them.
    if (!row)
        return at.atStart() && at.line.contentLength == 0 && before && behind ? Opinion(joinedRow(*before, at.next->start)) : Opinion();
    if (at.atEnd() && behind)
        return joinedRow(*row, at.next->start);
    if (!at.atStart() || !at.previous)
        return {};
    // One empty line between the rows is skipped and goes with the join. The index is checked
    // because two lines above are needed.
    if (at.previous->contentLength == 0 && at.index > 1)
        before = rowIn(at.context, at.context.lines.lines()[at.index - 2]);
    return before ? Opinion(joinedRow(*before, at.line.start)) : Opinion();
}

Opinion inRow(const Place &at)
{
    const PlacedBlock *row = rowIn(at.context, at.line);
    const QList<TextRange> atoms = row ? row->block->atoms() : QList<TextRange>();
    // A single picture is left to `onBlock()`, which takes its line as well. The index of an atom
    // is used as that of an item, so both lists have to correspond.
    for (qsizetype i = 0; atoms.size() > 1 && i < atoms.size(); ++i) {
        const TextRange atom = atoms[i].shifted(row->range.location);
        if (at.caret == (at.forward ? atom.location : atom.end()))
            return withoutItem(*row, i);
    }
    return {};
}

/// Deleting forward doesn't join a block with a text.
Rule passing(const PlacedBlock &block, qsizetype target) { return block.block->keepsCaret() ? Rule(Nothing{}) : Move{target}; }

/// What is drawn as one goes as one, with its lines.
Opinion onBlock(const Place &at)
{
    // Comes after the rules for rows, or a whole row would go where one picture was meant.
    const PlacedBlock *placed = at.context.reveal.drawnBlock(at.line);
    if (!placed)
        return {};
    const TextRange block = placed->range;
    if (at.caret == (at.forward ? block.location : block.end())) {
        const auto below = at.context.lines.lineBeside(at.context.lines.lineIndex(block.end()), 1);
        // An empty line stays where the texts around would become one.
        const bool joins = placed->block->standsApart() && below && below->contentLength > 0;
        // Where the block stood apart from a text below, its line break stays behind as an empty
        // line; otherwise that goes with the block.
        return Delete{joins ? block : TextRange::between(block.location, at.context.lines.lineAt(block.end()).end())};
    }
    // At the far edge the caret leaves the block instead of joining a text to it. For an empty
    // neighbour there is no opinion here, so it can still be removed.
    if (at.forward && at.next && at.next->contentLength > 0)
        return passing(*placed, at.next->start);
    if (!at.forward && at.previous && at.previous->contentLength > 0)
        return Move{at.previous->contentEnd()};
    return {};
}

Opinion besideBlock(const Place &at)
{
    // The same from the line beside the block. An empty line may go, as that joins nothing.
    if (at.line.contentLength == 0)
        return {};
    if (const PlacedBlock *next = at.atEnd() && at.next ? at.context.reveal.drawnBlock(*at.next) : nullptr)
        return passing(*next, at.next->start);
    if (at.atStart() && at.previous && at.context.reveal.drawnBlock(*at.previous))
        return Move{at.previous->contentEnd()};
    return {};
}

/// The empty line below a table stays where a text follows, which others would read as a row: the caret goes on to the table.
Opinion belowTable(const Place &at)
{
    if (!at.atStart() || !at.previous)
        return {};
    const bool isOnGap = at.line.contentLength == 0;
    // The caret is either on the empty line itself, with the table right above, or at the start of
    // the text below it, with the table two lines up.
    const auto above = isOnGap ? at.previous : at.context.lines.lineBeside(at.index, -2), text = isOnGap ? at.next : std::optional(at.line);
    const PlacedBlock *table = above && (isOnGap || at.previous->contentLength == 0) ? at.context.reveal.drawnBlock(*above) : nullptr;
    return table && table->block->standsApart() && text && text->kind.type == Kind::Body ? Opinion(Move{table->range.end()}) : Opinion();
}

bool isEmptyBlock(const DocumentStructure &structure, LineSpan block)
{
    // The fences stand on adjacent lines or have one empty line between them.
    return block.last == block.first + 1
        || (block.last == block.first + 2 && structure.lines[block.first + 1].contentLength == 0);
}

/// A code block without its fences.
Rule unwrapped(const EditorContext &context, LineSpan block, bool caretAtEnd)
{
    const StructureLines &lines = context.lines.lines();
    const TextRange whole = TextRange::between(lines[block.first].start, lines[block.last].contentEnd());
    QString code;
    // With adjacent fences the line behind the opening one is already the closing one, and the
    // range of the code would run backwards.
    if (!isEmptyBlock(structureOf(context), block))
        code = context.store.view(TextRange::between(lines[block.first + 1].start, lines[block.last - 1].contentEnd())).toString();
    return Replace{whole, code, whole.location + (caretAtEnd ? code.size() : 0)};
}

/// At the edge of a block from outside: the caret goes in, and nothing is joined.
Opinion intoCodeBlock(const Place &at)
{
    const DocumentStructure &structure = structureOf(at.context);
    if (at.line.contentLength == 0)
        return {};
    if (at.atEnd() && at.next) {
        const auto block = closedCodeBlock(structure, at.index + 1);
        // Makes sure that the next line opens a block; when the caret is inside one, the next line
        // belongs to the same block.
        if (block && block->first == at.index + 1)
            return Move{structure.lines[block->first + 1].start};
    }
    if (at.atStart() && at.previous) {
        const auto block = closedCodeBlock(structure, at.index - 1);
        if (block && block->last == at.index - 1)
            return Move{structure.lines[block->last - 1].contentEnd()};
    }
    return {};
}

// The line may lie outside the text, as callers pass the one before the first or behind the last.
bool isBeside(const DocumentStructure &structure, qsizetype line, bool (*isEdge)(LineSpan, qsizetype))
{
    const auto block = line >= 0 && line < structure.lines.size() ? closedCodeBlock(structure, line) : std::nullopt;
    return block && isEdge(*block, line);
}

/// At the fences from inside: they stay, unless there is nothing between them.
Opinion atFence(const Place &at)
{
    const DocumentStructure &structure = structureOf(at.context);
    // Joining the title to the end of the front matter would take away the line it needs.
    if (at.atEnd() && structure.frontMatterLines && at.index == structure.frontMatterLines->last && at.context.lines.titleLine())
        return Nothing{};
    // `intoCodeBlock()` has already answered for lines with text, so what these edges let through
    // below is an empty line.
    const auto first = [](LineSpan block, qsizetype line) { return block.first == line; };
    const auto last = [](LineSpan block, qsizetype line) { return block.last == line; };
    // An empty line beside a block may go.
    if ((at.atEnd() && isBeside(structure, at.index + 1, first)) || (at.atStart() && isBeside(structure, at.index - 1, last)))
        return {};
    const auto block = closedCodeBlock(structure, at.index);
    if (!block || !(at.atStart() || at.atEnd()))
        return {};

    const Opinion kept = Nothing{};
    const bool isEmpty = isEmptyBlock(structure, *block);
    if (at.atStart()) {
        // Backspace before the opening fence may only remove an empty line above; with text there,
        // or at the start of the note, nothing happens.
        if (at.index == block->first)
            return !at.previous || at.previous->contentLength > 0 ? kept : Opinion();
        // Joining the closing fence to the code would leave the block open. With nothing in it,
        // the block goes instead.
        if (at.index == block->last)
            return isEmpty ? unwrapped(at.context, *block, true) : kept;
        // Likewise, the first line of code would end up behind the opening fence.
        if (at.index == block->first + 1)
            return isEmpty ? unwrapped(at.context, *block, false) : kept;
        return {};
    }
    // The same three places for deleting forward, seen from the end of the line before the break.
    if (at.index == block->last)
        return !at.next || at.next->contentLength > 0 ? kept : Opinion();
    if (at.index == block->first || at.index == block->last - 1)
        return isEmpty ? unwrapped(at.context, *block, false) : kept;
    return {};
}

qsizetype pastMarkers(const LineSyntax &syntax, qsizetype from, bool forward)
{
    // Starts over after each step, since markers that adjoin may be listed in any order: with
    // markers at 0 to 2 and 2 to 3, going forward from 0 ends at 3. Empty ones are skipped, as
    // they would repeat forever.
    for (bool again = true; std::exchange(again, false);) {
        for (const TextRange marker : syntax.hiddenMarkers) {
            if (!marker.isEmpty() && from == (forward ? marker.location : marker.end())) {
                from = forward ? marker.end() : marker.location;
                again = true;
            }
        }
    }
    return from;
}

/// Where only hidden markers are left up to the edge of a line's text, the caret counts as being there.
qsizetype lineEdge(const EditorContext &context, qsizetype caret, bool forward)
{
    // Behind the "a" of "**a**" with hidden stars, deleting forward counts as being at 5, so the
    // rules for a line's end apply. If a visible character comes first, the caret stays as given.
    const StructureLine line = context.lines.lineAt(caret);
    const LineSyntax syntax = context.reveal.syntax(line);
    const qsizetype place = pastMarkers(syntax, caret, forward);
    return place == (forward ? line.contentEnd() : line.start + line.kind.marker) ? place : caret;
}

/// The next character that shows, past hidden markers. `caret`: where it is, which may be in front of those at the line's edge.
Rule character(const Place &at, qsizetype caret)
{
    // Compared with the caret as it was given, so markers that `lineEdge()` has passed count as
    // skipped, too.
    const qsizetype from = pastMarkers(at.syntax, at.caret, at.forward);
    const bool skipped = from != caret;
    const qsizetype textStart = at.line.start + at.line.kind.marker;
    if (at.forward ? from >= at.line.contentEnd() : from <= textStart) {
        // No marker is in the way, and the editor's usual deletion does the right thing at this
        // edge.
        if (!skipped)
            return Standard{};
        // Takes the line break alone; the hidden markers before it stay as they are.
        if (at.forward)
            return at.next ? Rule(Delete{TextRange::between(at.line.contentEnd(), at.line.end())}) : Nothing{};
        // Only a line without a marker joins the one above. Behind a marker, `behindMarker()` is
        // responsible.
        const bool joins = textStart == at.line.start && at.previous;
        return joins ? Rule(Delete{TextRange::between(at.previous->contentEnd(), at.line.start)}) : Nothing{};
    }
    const QString &text = at.context.store.text();
    const TextRange deleted = at.forward ? Characters::range(text, from) : Characters::erasedBefore(text, from);
    // After a skip the character isn't beside the caret, so its range has to be given explicitly.
    return skipped ? Delete{deleted} : Rule(Standard{});
}

bool isBesideCodeFence(const Place &at)
{
    const DocumentStructure &structure = structureOf(at.context);
    const auto block = closedCodeBlock(structure, at.index);
    // From outside, the line breaks next to a block count, on either side.
    if (!block) {
        return (at.atEnd() && at.next && closedCodeBlock(structure, at.index + 1))
            || (at.atStart() && at.previous && closedCodeBlock(structure, at.index - 1));
    }
    if (at.index == block->first) {
        // On the opening fence only its marker and the line's end are delicate; what is written
        // between them can be deleted as usual. If no marker is recognised, the whole line counts.
        const auto fence = DocumentStructure::fenceMarker(at.context.store.text(), at.line.contentRange());
        const qsizetype end = fence ? fence->end : at.line.contentEnd();
        return at.forward ? at.caret < end || at.atEnd() : at.caret <= end;
    }
    // The closing fence counts everywhere, the code only at the breaks next to a fence.
    return at.index == block->last || (at.atStart() && at.index == block->first + 1) || (at.atEnd() && at.index == block->last - 1);
}

} // namespace

Rule atCaret(const EditorContext &context, qsizetype caret, bool forward)
{
    const qsizetype length = context.store.length();
    // In this direction there is nothing to delete. Also keeps a caret outside the text away from
    // the lookups below.
    if (caret < 0 || caret > length || caret == (forward ? length : 0))
        return Standard{};
    const Place at(context, lineEdge(context, caret, forward), forward);
    // The title comes first, so no other rule takes its marker. Folded text is opened before any
    // rule could join lines with it, and a picture in a row is asked about before the block as a
    // whole.
    for (const auto rule : {atTitle, behindMarker, besideFold, joiningLines, besideMark, betweenRows, inRow, onBlock, besideBlock, belowTable, intoCodeBlock, atFence}) {
        if (const Opinion opinion = rule(at))
            return *opinion;
    }
    return character(at, caret);
}

// Repeats the conditions of the rules in `atCaret()` without carrying them out, so a change to one
// of them concerns this function as well.
bool needsSingleSteps(const EditorContext &context, qsizetype caret, bool forward)
{
    if (caret < 0 || caret > context.store.length())
        return false;
    const Place at(context, lineEdge(context, caret, forward), forward);
    if (isBesideCodeFence(at))
        return true;
    if (const auto &title = context.lines.titleLine()) {
        const StructureLine &line = context.lines.lineAt(title->line.location);
        // Broader than `atTitle()`: the title's end counts whether or not text follows.
        if (forward ? caret == title->line.end() : caret == title->marker.end() || (line.length > line.contentLength && caret == line.end()))
            return true;
    }
    // A caret anywhere on a block's line counts, but from a neighbouring line only at the edge
    // next to it.
    const auto isBlock = [&context](const std::optional<StructureLine> &line) { return line && context.blocks.at(line->start); };
    if ((!forward && at.syntax.marker && caret == at.syntax.marker->end()) || besideFold(at) || joiningLines(at) || isBlock(at.line) || (at.atEnd() && isBlock(at.next))
        || (at.atStart() && isBlock(at.previous)))
        return true;
    return std::ranges::any_of(at.syntax.atoms, [&at](TextRange atom) { return at.caret == (at.forward ? atom.location : atom.end()); });
}

std::optional<qsizetype> protectedLineStart(const EditorContext &context, qsizetype caret)
{
    if (caret < 0 || caret > context.store.length())
        return {};
    // The caret is taken as it is, without `lineEdge()`, since the result is compared with it.
    const Place at(context, caret, false);
    // A place that isn't before the caret gives nothing, as no text lies between the two.
    const auto before = [caret](qsizetype end) { return end < caret ? std::optional(end) : std::nullopt; };
    if (context.lines.isTitle(at.line))
        return before(context.lines.titleLine()->marker.end());
    if (at.syntax.marker && at.syntax.marker->end() < caret)
        return at.syntax.marker->end();
    const auto &front = structureOf(context).frontMatterLines;
    // Only the fences of code have something to protect here; those of the front matter are left
    // out.
    if (at.line.kind.type != Kind::Fence || (front && at.index >= front->first && at.index <= front->last))
        return {};
    // What follows the fence's own marker may go, while the marker stays.
    const auto fence = DocumentStructure::fenceMarker(context.store.text(), at.line.contentRange());
    return fence ? before(fence->end) : std::nullopt;
}

bool blocksTranspose(const EditorContext &context, qsizetype caret)
{
    // Outside the text the answer is yes, so nothing is swapped there.
    if (caret < 0 || caret > context.store.length())
        return true;
    // The character before the caret moves behind it: right after markup that would tear it apart.
    const auto isNear = [caret](TextRange range) { return range.location <= caret && caret <= range.end() + 1; };
    // For a hidden marker from 4 to 6, the carets from 4 to 7 are blocked.
    const Place at(context, caret, false);
    const auto &title = context.lines.titleLine();
    // The title's marker and other line markers count with one place behind them; a fence and a
    // drawn block count with their whole line.
    return (title && title->line.location <= caret && caret <= title->marker.end() + 1)
        || at.line.kind.type == Kind::Fence || context.blocks.at(at.line.start)
        || (at.syntax.marker && caret <= at.syntax.marker->end() + 1)
        || std::ranges::any_of(at.syntax.hiddenMarkers + at.syntax.atoms, isNear);
}

} // namespace DeletionRules
