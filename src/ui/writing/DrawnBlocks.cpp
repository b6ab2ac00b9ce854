/*
 * Keeps the drawn blocks of a text in a list sorted by place, and in step with edits and the
 * selection. An edit first moves the known ranges; then `renew` widens the edited range to whole
 * lines and blocks, lets `ask` go through the sources for each line, and replaces that stretch of
 * the list. The ranges returned are those that may look different now, where a length of 0 means
 * just the first line. A line being typed can stay text until the selection leaves it, which
 * `m_typedLine` keeps track of.
 */
#include "ui/writing/DrawnBlocks.h"

#include "base/Trim.h"

#include <algorithm>

DrawnBlocks::DrawnBlocks(const TextStore &store, const DocumentStructure &structure, QObject *parent)
    : QObject(parent)
    , m_store(store)
    , m_structure(structure)
{
}

DrawnBlocks::~DrawnBlocks() = default;

void DrawnBlocks::addSource(std::unique_ptr<DrawnBlockSource> source)
{
    m_sources.push_back(std::move(source));
    // The new source may know lines that the earlier ones left as text, so the whole text is asked
    // about.
    askAgain({0, m_store.length()});
}

// Questions

qsizetype DrawnBlocks::indexFrom(qsizetype offset) const
{
    // The first block that ends at the offset or behind it. With blocks at 0 to 5 and 6 to 9,
    // offset 5 gives the first and 6 the second. The search needs the list sorted and without
    // overlaps.
    return std::ranges::lower_bound(m_blocks, offset, {}, [](const PlacedBlock &placed) { return placed.range.end(); }) - m_blocks.begin();
}

const PlacedBlock *DrawnBlocks::at(qsizetype offset) const
{
    const qsizetype index = indexFrom(offset);
    // Both ends count as part of the block. The pointer leads into the list, so it holds until the
    // list changes.
    return index < m_blocks.size() && m_blocks[index].range.location <= offset ? &m_blocks[index] : nullptr;
}

QList<PlacedBlock> DrawnBlocks::within(TextRange range) const
{
    const qsizetype first = indexFrom(range.location);
    qsizetype last = first;
    while (last < m_blocks.size() && m_blocks[last].range.location <= range.end())
        ++last;
    return m_blocks.sliced(first, last - first);
}

const PlacedBlock *DrawnBlocks::find(const DrawnBlock &block) const
{
    const auto placed = std::ranges::find(m_blocks, &block, [](const PlacedBlock &placed) { return placed.block.get(); });
    return placed != m_blocks.end() ? &*placed : nullptr;
}

bool DrawnBlocks::isCovered(qsizetype lineStart) const
{
    const PlacedBlock *placed = at(lineStart);
    // The first line starts where the block does and shows it; the lines behind it are the covered
    // ones.
    return placed && placed->range.location < lineStart;
}

bool DrawnBlocks::allowEdit(TextRange range, const QString &text) const
{
    // Blocks that the range merely touches aren't asked. For a block at 10 to 20, inserting at 10
    // or at 20 passes by, while inserting at 15 asks it.
    for (qsizetype i = indexFrom(range.location + 1); i < m_blocks.size() && m_blocks[i].range.location < range.end(); ++i) {
        const PlacedBlock &placed = m_blocks[i];
        const bool takesAll = range.contains(placed.range);
        if (!takesAll && !placed.block->allowsEdit(range.shifted(-placed.range.location), text))
            return false;
    }
    return true;
}

TextRange DrawnBlocks::withoutLineEnds(TextRange range) const
{
    const auto endsLine = [this](qsizetype offset) { return Trim::isNewline(m_store.text()[offset].unicode()); };
    qsizetype start = range.location, end = range.end();
    if (range.isEmpty())
        return range;
    // The line end in front of a block stays if text remains before it, or that text would run
    // into the block. In "ab", a line end and a block from 3, removing 1 to 3 becomes removing 1
    // to 2.
    if (const PlacedBlock *behind = at(end); behind && behind->range.location == end && start > 0 && !endsLine(start - 1))
        --end;
    // The same behind a block: its line end stays when the text behind the range goes on in that
    // line.
    if (const PlacedBlock *before = at(start); before && before->range.end() == start && end < m_store.length() && !endsLine(end))
        ++start;
    return TextRange::between(start, std::max(start, end));
}

std::optional<QRectF> DrawnBlocks::frame(TextFlow &flow, const PlacedBlock &placed)
{
    const auto line = flow.lineFor(placed.range.location);
    // Another painter, or none, means that the line doesn't show this block at present, so there
    // is no frame.
    if (!line || line->painter() != placed.block.get())
        return {};
    QRectF frame;
    for (const QRectF &item : placed.block->itemRects(*line->layout))
        frame |= item;
    return frame.translated(0, line->top);
}

std::optional<qsizetype> DrawnBlocks::stopAt(TextFlow &flow, const PlacedBlock &placed, QPointF point)
{
    const auto line = flow.lineFor(placed.range.location);
    if (!line || line->painter() != placed.block.get())
        return {};
    const QList<QRectF> items = placed.block->itemRects(*line->layout);
    // `placeAt` counts from the corner of what is drawn, so the line's top and the first item's
    // corner are taken off. This needs at least one item.
    if (const SelectableText *text = placed.block->selectableText())
        return placed.range.location + text->placeAt(point - QPointF(0, line->top) - items.first().topLeft());
    const QRectF row = line->layout->lines()[line->layout->lineIndexAt(point.y() - line->top)].bounds;
    const auto isPassed = [&](const QRectF &item) {
        // Items can wrap into several rows. Those in rows above are passed, and in the point's own
        // row those whose center is left of it. With centers at 50, 150 and 250, a point at 160
        // has passed two, so the caret goes before the third.
        return item.top() < row.top() || (item.top() < row.bottom() && item.center().x() < point.x());
    };
    const qsizetype passed = std::ranges::count_if(items, isPassed);
    const QList<TextRange> atoms = placed.block->atoms();
    return placed.range.location + (passed < atoms.size() ? atoms[passed].location : placed.block->length());
}

std::optional<DrawnBlocks::Hit> DrawnBlocks::hit(TextFlow &flow, QPointF point) const
{
    const auto line = flow.lineAt(point.y());
    const PlacedBlock *placed = line ? at(line->range.location) : nullptr;
    if (!placed || line->painter() != placed->block.get())
        return {};
    const QList<QRectF> items = placed->block->itemRects(*line->layout);
    for (qsizetype i = 0; i < items.size(); ++i) {
        const QRectF rect = items[i].translated(0, line->top);
        if (rect.contains(point))
            return Hit{*placed, i, rect};
    }
    return {};
}

// Changes

void DrawnBlocks::askAgain(TextRange range)
{
    if (const QList<TextRange> changed = renew(range); !changed.isEmpty())
        emit looksChanged(changed);
}

void DrawnBlocks::redraw(const DrawnBlock &block)
{
    if (const PlacedBlock *placed = find(block))
        emit looksChanged({{placed->range.location, 0}});
}

void DrawnBlocks::followTyping(const TextEdit &edit)
{
    const qsizetype line = m_structure.lines[m_structure.lineIndex(edit.range.location)].start;
    // The remembered offset has to follow the edit before it is compared with a line of the new
    // text.
    if (m_typedLine)
        m_typedLine = edit.moved(*m_typedLine);
    if (m_isTyping)
        m_typedLine = line;
    else if (edit.changesText && m_typedLine == line)
        m_typedLine.reset();
}

QList<TextRange> DrawnBlocks::textEdited(const TextEdit &edit, const QList<TextRange> &edited, const QList<TextRange> &changedLines)
{
    followTyping(edit);
    // The structure already describes the new text, so the blocks need their new offsets before
    // `renew` compares the two.
    for (PlacedBlock &placed : m_blocks)
        placed.range = TextRange::between(edit.moved(placed.range.location), edit.moved(placed.range.end()));
    QList<TextRange> changed;
    for (const TextRange range : edit.changesText ? edited : QList<TextRange>())
        changed += renew(range);
    // One shorter, so that a range ending at the start of the next line doesn't ask about that
    // line too.
    for (const TextRange lines : changedLines)
        changed += renew({lines.location, std::max<qsizetype>(0, lines.length - 1)});
    return changed;
}

/// The block of a line, by the first source that knows one. What stood there goes on in one of `now` at most.
std::optional<PlacedBlock> DrawnBlocks::ask(qsizetype line, const QList<PlacedBlock> &now) const
{
    const auto goesOn = [&now](const PlacedBlock &old) {
        return std::ranges::any_of(now, [&old](const PlacedBlock &placed) { return placed.block == old.block; });
    };
    for (const auto &source : m_sources) {
        const LineSpan lines = source->lines(m_structure, line);
        const TextRange range = TextRange::between(m_structure.lines[lines.first].start, m_structure.lines[lines.last].contentEnd());
        const PlacedBlock *before = nullptr;
        for (qsizetype i = indexFrom(range.location); !before && i < m_blocks.size() && m_blocks[i].range.location <= range.end(); ++i) {
            // A source gets back just its own blocks, and none that already goes on in another
            // place.
            if (m_blocks[i].source == source.get() && !goesOn(m_blocks[i]))
                before = &m_blocks[i];
        }
        // A single line stays text while it is typed, unless this source already had a block
        // there. Blocks of several lines aren't held back.
        if (!before && lines.first == lines.last && m_typedLine == range.location)
            continue;
        const auto block = source->block(m_structure, lines, m_store.view(range), before ? before->block : nullptr);
        if (!block)
            continue;
        block->m_length = range.length;
        // The selected part is kept if the source returned the same object; a new block hasn't
        // been told of any selection.
        return PlacedBlock{range, block, source.get(), before && before->block == block ? before->selected : TextRange()};
    }
    return {};
}

/// Asks about the lines of a range, and about the whole of each block there.
QList<TextRange> DrawnBlocks::renew(TextRange range)
{
    const StructureLines &lines = m_structure.lines;
    TextRange asked = TextRange::between(lines[m_structure.lineIndex(range.location)].start,
                                         lines[m_structure.lineIndex(range.end())].contentEnd());
    // Widens the range by each block that it touches, from this index on, and returns the index
    // behind the last of them.
    const auto behind = [&](qsizetype first) {
        while (first < m_blocks.size() && m_blocks[first].range.location <= asked.end())
            asked = asked.united(m_blocks[first++].range);
        return first;
    };
    behind(indexFrom(asked.location));
    const qsizetype start = asked.location;
    QList<PlacedBlock> now;
    for (qsizetype line = m_structure.lineIndex(asked.location); line < lines.size() && lines[line].start <= asked.end(); ++line) {
        const auto placed = ask(line, now);
        if (!placed)
            continue;
        now.append(*placed);
        asked = asked.united(placed->range);
        // The block just found may reach into old ones further down. They are replaced as well, so
        // their lines have to be asked about too, and the loop's end moves along.
        behind(indexFrom(asked.location));
        // The range now starts above the first line asked and above this block, so lines in
        // between were skipped. Starting over ends at some point, since the range can just grow.
        if (asked.location < std::min(start, placed->range.location))
            return renew(asked); // a block above gave lines away, and may still be one
        // Goes on behind the last line of the block, so that its other lines aren't asked again.
        line = m_structure.lineIndex(placed->range.end());
    }

    qsizetype first = indexFrom(asked.location);
    const qsizetype last = behind(first);
    QList<TextRange> changed;
    for (const PlacedBlock &placed : std::as_const(now))
        changed.append(placed.range);
    for (qsizetype i = first; i < last; ++i) {
        // Where a block goes on as it was, only its first line can look otherwise.
        const TextRange old = m_blocks[i].range;
        const auto same = std::ranges::find(now, m_blocks[i].block, &PlacedBlock::block);
        // `changed` begins with the ranges of `now` in the same order, so one index serves both
        // lists.
        if (same != now.end() && same->range == old)
            changed[same - now.begin()].length = 0;
        else
            changed.append(old);
    }
    // The new blocks go in where the old ones were, which keeps the list sorted.
    m_blocks.remove(first, last - first);
    for (const PlacedBlock &placed : std::as_const(now))
        m_blocks.insert(first++, placed);
    return changed;
}

QList<TextRange> DrawnBlocks::selectionChanged(TextRange selection)
{
    QList<TextRange> changed;
    const TextRange typed = m_typedLine ? m_structure.lines[m_structure.lineIndex(*m_typedLine)].contentRange() : TextRange();
    if (m_typedLine && (selection.location < typed.location || selection.end() > typed.end())) {
        // Reset before `renew`, or `ask` would still hold the line back as one being typed.
        m_typedLine.reset();
        changed = renew(typed);
    }
    for (PlacedBlock &placed : m_blocks) {
        const TextRange covered = selection.intersection(placed.range);
        // Counted from the block's start: a selection of 5 to 12 over a block at 10 to 20 gives 0
        // to 2. An empty overlap becomes the default range, so moving a caret about doesn't look
        // like a change.
        const TextRange part = covered.isEmpty() ? TextRange() : covered.shifted(-placed.range.location);
        // The new part is stored in any case, but `select` is called just when it differs from the
        // old one.
        if (std::exchange(placed.selected, part) != part && placed.block->select(part))
            changed.append({placed.range.location, 0});
    }
    return changed;
}
