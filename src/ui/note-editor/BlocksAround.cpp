/*
 * Remembers a note's structure before an edit and judges afterwards whether the rest survived. The
 * constructor has to run before the edit: it copies the structure and notes the drawn blocks
 * nearby, while `m_context` goes on to show the current text. `stand` follows each old range
 * through the edits with `fateOf` and compares what it finds at the new place: first the drawn
 * blocks, then the lines that changed.
 */
#include "ui/note-editor/BlocksAround.h"

#include "ui/note-editor/LineBlocks.h"

#include <algorithm>

namespace {

/// What a line has to do with code.
enum class Role { Text, Opens, Code, Closes, Unclosed };

Role role(const DocumentStructure &structure, qsizetype line)
{
    if (!structure.lines[line].codeBlock)
        return Role::Text;
    const auto block = LineBlocks::closedCodeBlock(structure, line);
    if (!block) // front matter, too, stays where it is by rules of its own
        return Role::Unclosed;
    return line == block->first ? Role::Opens : line == block->last ? Role::Closes : Role::Code;
}

/// What becomes of a range: it moves with the text, goes, or something in it is edited.
struct Fate {
    enum Kind { Moved, Gone, Cut } kind = Moved;
    TextRange now;
};

// The edits must be in the order they were made, as each is compared with the range as the earlier
// ones left it. With a range of 10 to 15, three characters put in at 4 or at 10 move it to 13 to
// 18, and an edit from 15 on leaves it alone. Replacing 12 to 13 cuts it, and replacing 8 to 20
// removes it.
Fate fateOf(TextRange range, const QList<TextEdit> &edits)
{
    for (const TextEdit &edit : edits) {
        const TextRange old = edit.oldRange();
        if (old.end() <= range.location)
            range.location += edit.delta;
        else if (old.location < range.end())
            return {old.contains(range) ? Fate::Gone : Fate::Cut, {}};
    }
    return {Fate::Moved, range};
}

/// Where a line goes on behind the marks of quotes and an indentation.
qsizetype behindLead(const EditorContext &context, const StructureLine &line)
{
    const QStringView text = context.store.view(line.contentRange());
    // For "> - a" this is the place of "-"; a line of nothing but such marks gives its end.
    return line.start + std::distance(text.begin(), std::ranges::find_if_not(text, [](QChar unit) { return QStringView(u"> \t").contains(unit); }));
}

/// A fence with no text beside it. Code that was put between two may have made them longer; a quote may have taken them in.
bool isWhole(QStringView line, TextRange fence)
{
    const auto isMarkup = [](QStringView added) { return std::ranges::all_of(added, [](QChar unit) { return QStringView(u"`~> \t").contains(unit); }); };
    // The range counts from the line's start. "```" that became "````" is whole, "```x" isn't.
    return isMarkup(line.first(fence.location)) && isMarkup(line.sliced(fence.end()));
}

/// The lines of code, in order; and how many lines are a callout's.
struct Shape {
    QList<Role> code;
    int callouts = 0;
    friend bool operator==(const Shape &, const Shape &) = default;
};

Shape shape(const DocumentStructure &structure, LineSpan lines)
{
    Shape shape;
    for (qsizetype i = lines.first; i <= lines.last; ++i) {
        const StructureLine line = structure.lines[i];
        shape.callouts += line.callout.has_value();
        if (line.codeBlock)
            shape.code += role(structure, i);
    }
    return shape;
}

} // namespace

BlocksAround::BlocksAround(const EditorContext &context, TextRange place)
    : m_context(context)
    , m_before(context.lines.structure())
    , m_behindLead(behindLead(context, context.lines.lineAt(place.location)))
{
    // An empty line may stand between.
    const auto above = context.lines.lineBeside(context.lines.lineIndex(place.location), -2), below = context.lines.lineBeside(context.lines.lineIndex(place.end()), 2);
    // Where no line is two away, the range goes to that end of the note.
    const qsizetype start = above ? above->start : 0, end = below ? below->contentEnd() : context.store.length();
    for (const PlacedBlock &placed : context.blocks.within(TextRange::between(start, end))) {
        // Whoever deletes from its edge on means the line end there.
        if (context.reveal.drawnBlock(context.lines.lineAt(placed.range.location)))
            m_drawn.append({placed.range, placed.block->isRow(), placed.block->standsApart() && isApart(placed.range) && place != TextRange{placed.range.end(), 0}});
    }
}

bool BlocksAround::isApart(TextRange block) const
{
    // The note's end counts as apart too.
    const auto below = m_context.lines.lineBeside(m_context.lines.lineIndex(block.end()), 1);
    return !below || (below->kind.type != StructureLineKind::Body && below->kind.type != StructureLineKind::ImageRow);
}

bool BlocksAround::stand(const QList<TextEdit> &edits, Kept kept, TextRange own) const
{
    return edits.isEmpty() || (drawnBlocksStand(edits) && linesStand(edits, kept, own));
}

bool BlocksAround::linesStand(const QList<TextEdit> &edits, Kept kept, TextRange own) const
{
    const DocumentStructure &now = m_context.lines.structure();
    const LineSpan changed = now.lines.changedSince(m_before.lines);
    // The same lines in the old numbering: if 3 to 6 changed and the note grew from 10 lines to
    // 12, the old ones are 3 to 4.
    const LineSpan old{changed.first, changed.last + m_before.lines.size() - now.lines.size()};
    for (qsizetype i = old.first; i <= old.last; ++i) {
        const StructureLine line = m_before.lines[i];
        if (line.contentLength == 0 || (!own.isEmpty() && own.contains(line.contentRange())))
            continue;
        Fate fate = fateOf(line.contentRange(), edits);
        // An edit may have touched only the quote marks or the indentation before a fence. What
        // counts then is the part behind them.
        if (fate.kind == Fate::Cut && line.kind.isFence() && line.contentRange().contains(TextRange{m_behindLead, 0}))
            fate = fateOf(TextRange::between(m_behindLead, line.contentEnd()), edits);
        // A fence of a closed block that was edited itself no longer stands. One that was deleted
        // whole passes here, and the comparison of shapes below may still object.
        if (fate.kind == Fate::Cut && line.kind.isFence() && role(m_before, i) != Role::Unclosed)
            return false;
        if (fate.kind != Fate::Moved)
            continue;
        const qsizetype index = now.lineIndex(fate.now.location);
        const StructureLine after = now.lines[index];
        // Equal ranges mean that nothing was joined to the line; only then can a change of quote
        // or callout come from the lines around it.
        const bool isUntouched = kept != Kept::Others && after.contentRange() == fate.now;
        if (isUntouched && ((line.kind.type == StructureLineKind::Quote) != (after.kind.type == StructureLineKind::Quote) || line.callout.has_value() != after.callout.has_value()))
            return false;
        if (!line.codeBlock && !after.codeBlock)
            continue;
        const Role before = role(m_before, i);
        // Code that wasn't closed before may become anything.
        if (before == Role::Unclosed)
            continue;
        // This also catches plain text that has become code, as its role was Text.
        if (before != role(now, index) || (line.kind.isFence() && !isWhole(m_context.store.view(after.contentRange()), fate.now.shifted(-after.start))))
            return false;
    }
    // With `Others` both shapes stay empty and so are equal. Otherwise the changed lines must hold
    // the same roles of code in the same order, wherever they stand now.
    const Shape before = kept == Kept::Others ? Shape() : shape(m_before, old), after = kept == Kept::Others ? Shape() : shape(now, changed);
    return before.code == after.code && (kept != Kept::Callouts || before.callouts == after.callouts);
}

bool BlocksAround::drawnBlocksStand(const QList<TextEdit> &edits) const
{
    return std::ranges::all_of(m_drawn, [&](const Drawn &before) {
        const Fate fate = fateOf(before.range, edits);
        // A block that was itself edited or deleted is what the edit was about.
        if (fate.kind != Fate::Moved)
            return true;
        const PlacedBlock *now = m_context.blocks.at(fate.now.location);
        // A row may have grown: one that moved to 20 to 30 still stands within a row of 20 to 36.
        // Anything else must keep its exact range.
        const bool isThere = now && (now->range == fate.now || (before.isRow && now->block->isRow() && now->range.contains(fate.now)));
        return isThere && (!before.isApart || isApart(now->range));
    });
}
