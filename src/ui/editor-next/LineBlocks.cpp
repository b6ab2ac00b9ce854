/*
 * Tells which neighbouring lines form one block, and which lines look different after an edit. A
 * line's look depends on its own kind and on how it joins the lines above and below, so an edit
 * can change lines that it never touched. `changedLines` pairs the lines of both structures and
 * compares them by the same rules that `edges` goes by.
 */
#include "ui/editor-next/LineBlocks.h"

namespace {

enum class Group { None, Callout, List, Quote, Code };

// The order decides: a list item within a callout belongs to the callout, and one within a quote
// to the list.
Group group(const StructureLine &line)
{
    if (line.callout)
        return Group::Callout;
    if (line.kind.isListItem())
        return Group::List;
    if (line.kind.type == StructureLineKind::Quote)
        return Group::Quote;
    return line.codeBlock ? Group::Code : Group::None;
}

/// A line of one text, with what its look depends on around it.
struct Place {
    // Only refers to the structure, which must outlive it. Neighbours are null at the ends of the
    // text.
    const DocumentStructure &structure;
    qsizetype index;

    const StructureLine &line() const { return structure.lines[index]; }
    const StructureLine *above() const { return index > 0 ? &structure.lines[index - 1] : nullptr; }
    const StructureLine *below() const { return index + 1 < structure.lines.size() ? &structure.lines[index + 1] : nullptr; }
};

bool readAlike(const StructureLine &one, const StructureLine &other)
{
    // Tables, code blocks and callouts are compared by presence alone: their numbers can shift
    // when another one is added above, without any change to the look.
    return one.kind == other.kind && one.level == other.level && one.quote == other.quote
        && one.table.has_value() == other.table.has_value() && one.codeBlock.has_value() == other.codeBlock.has_value()
        && one.callout.has_value() == other.callout.has_value();
}

std::optional<CalloutKind> calloutKind(const Place &place)
{
    const auto callout = place.line().callout;
    return callout ? place.structure.callouts[*callout].kind : std::nullopt;
}

/// A heading with nothing below it can't be folded.
bool hasSection(const Place &place)
{
    const StructureLine *below = place.below();
    // Below a heading of level 2, one of level 3 belongs to its section, but another of level 2
    // doesn't. An empty last line is no section either.
    return below && below->length > 0
        && (below->kind.type != StructureLineKind::Heading || below->kind.level > place.line().kind.level);
}

/// How a neighbour shapes the edge between the two: bars join it at its depth.
int joint(const Place &place, const StructureLine *neighbour)
{
    // 0 stands for no joint, 1 for one without a quote; a neighbour quoted at depth 1 gives 2.
    if (!neighbour || !LineBlocks::areTogether(place.line(), *neighbour))
        return 0;
    return neighbour->quote ? 1 + neighbour->quote->depth : 1;
}

bool lookAlike(const Place &one, const Place &other)
{
    if (!readAlike(one.line(), other.line()))
        return false;
    // A heading also looks different as the first line of the text, so moving it there or away
    // counts as a change.
    if (one.line().kind.type == StructureLineKind::Heading)
        return hasSection(one) == hasSection(other) && (one.index == 0) == (other.index == 0);
    if (group(one.line()) == Group::None)
        return true;
    return calloutKind(one) == calloutKind(other) && joint(one, one.above()) == joint(other, other.above())
        && joint(one, one.below()) == joint(other, other.below());
}

} // namespace

bool LineBlocks::areTogether(const StructureLine &line, const StructureLine &next)
{
    // Two callouts or code blocks that touch stay apart, because their numbers differ.
    const Group kind = group(line);
    return kind != Group::None && kind == group(next) && line.callout == next.callout
        && (kind != Group::Code || line.codeBlock == next.codeBlock);
}

LineBlocks::Edges LineBlocks::edges(const DocumentStructure &structure, qsizetype line)
{
    const Place place{structure, line};
    const StructureLine *above = place.above();
    const StructureLine *below = place.below();
    return {!above || !areTogether(*above, place.line()), !below || !areTogether(place.line(), *below)};
}

std::optional<LineSpan> LineBlocks::closedCodeBlock(const DocumentStructure &structure, qsizetype line)
{
    // Front matter is ruled out first, as its lines could pass for a closed block below.
    const auto &front = structure.frontMatterLines;
    if (front && line >= front->first && line <= front->last)
        return {};
    const auto block = structure.codeBlockLines(line);
    const auto isFence = [&](qsizetype at) { return structure.lines[at].kind.type == StructureLineKind::Fence; };
    // A block of a single line would otherwise have its opening fence counted as the closing one,
    // too.
    return block && block->first < block->last && isFence(block->first) && isFence(block->last) ? block : std::nullopt;
}

QList<TextRange> LineBlocks::changedLines(const DocumentStructure &before, const DocumentStructure &after, QStringView text,
                                          const TextEdit &edit)
{
    QList<TextRange> changed;
    // Joins lines that follow each other: 10 to 20 and 20 to 25 become 10 to 25.
    const auto add = [&](TextRange line) {
        if (!changed.isEmpty() && changed.last().end() == line.location)
            changed.last().length += line.length;
        else
            changed.append(line);
    };
    const qsizetype first = after.lineIndex(edit.range.location);
    qsizetype last = after.lineIndex(edit.range.end());
    // An edit that ends with a line break reaches the start of the next line, which is then
    // compared like the others. After a deletion at a line's start, `last` lies before `first`,
    // and no line is skipped.
    if (after.lines[last].start == edit.range.end())
        --last; // perhaps nothing in it was edited
    const qsizetype shift = before.lines.size() - after.lines.size();
    for (qsizetype i = 0; i < after.lines.size(); ++i) {
        if (edit.changesText && i >= first && i <= last)
            continue;
        const qsizetype old = i < first ? i : i + shift;
        if (old < 0 || old >= before.lines.size() || !lookAlike({before, old}, {after, i}))
            add(after.lines[i].range());
    }
    // New numbers can show anywhere, so each line with such a mark is added, edited ones included.
    // A line with two marks comes twice, and these ranges follow the others out of order.
    if (before.footnoteNumbers != after.footnoteNumbers) {
        for (qsizetype at = text.indexOf(u"[^"); at >= 0; at = text.indexOf(u"[^", at + 2))
            changed.append(after.lines[after.lineIndex(at)].range());
    }
    return changed;
}
