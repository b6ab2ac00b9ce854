/*
 * Runs an edit of a note on trial and keeps it if the blocks around it stand; else it is taken
 * back and tried in narrower places. pass() serves edits at the selection: it tries that through
 * stands(), then what narrowerPlaces() gives, in that order. takeAway() and passLate() write in
 * other places by standsAside(), which leaves the selection alone. While an edit is passing,
 * m_isOpen lets whatever it does by pass() or takeAway() run at once. Words that find no place are
 * written without a trial at the end.
 */
#include "ui/note-editor/EditGate.h"

#include "ui/note-editor/BlocksAround.h"
#include "ui/note-editor/LineBlocks.h"
#include "ui/writing/MarkdownSurface.h"

#include <QScopedValueRollback>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The block that a line belongs to: code, or something drawn.
std::optional<TextRange> blockAt(const EditorContext &context, qsizetype offset)
{
    const StructureLine line = context.lines.lineAt(offset);
    if (const PlacedBlock *placed = context.reveal.drawnBlock(line))
        return placed->range;
    // Code counts once its block is closed. The range ends with the content of the closing line,
    // so the line end behind it is no part of the block.
    const auto code = LineBlocks::closedCodeBlock(context.lines.structure(), context.lines.lineIndex(offset));
    const StructureLines &lines = context.lines.lines();
    return code ? std::optional(TextRange::between(lines[code->first].start, lines[code->last].contentEnd())) : std::nullopt;
}

/// A selection without the blocks at its ends that it holds in part.
TextRange withoutHalfBlocks(const EditorContext &context, TextRange selection)
{
    // A block from 40 to 60 that is held in part at the end moves the end to 39, before the line
    // end above it. One from 0 to 20 that is held in part at the start moves the start to 21,
    // behind its own line end. The lower bound is for a block at 0, which would give -1.
    qsizetype start = selection.location, end = selection.end();
    if (const auto first = blockAt(context, start); first && !selection.contains(*first))
        start = context.lines.lineAt(first->end()).end();
    if (const auto last = blockAt(context, end); last && !selection.contains(*last))
        end = std::max<qsizetype>(0, last->location - 1);
    // With a line at 30 and a marker of 2, an end at 31 or 32 goes back to 30.
    const StructureLine line = context.lines.lineAt(end);
    if (start <= line.start && end <= line.start + line.kind.marker) // which stays with its text
        end = line.start;
    return start < end ? TextRange::between(start, end) : TextRange{selection.location, 0};
}

/// Behind what a line of code begins with because it stands in an item.
TextRange withoutIndentation(const EditorContext &context, TextRange selection)
{
    const qsizetype index = context.lines.lineIndex(selection.location), start = context.lines.lines()[index].start;
    const qsizetype code = start + LineBlocks::leadOfCode(context.lines.structure(), index, context.store).size();
    // With a line at 20 and a lead of 2, a selection from 20 to 30 becomes 22 to 30, and one from
    // 20 to 21 an empty one at 22, as the end must not fall before the start.
    return selection.location < code ? TextRange::between(code, std::max(code, selection.end())) : selection;
}

TextRange withoutLineEnds(const EditorContext &context, TextRange selection)
{
    while (!selection.isEmpty() && context.store.text()[selection.end() - 1] == u'\n')
        --selection.length;
    return selection;
}

/// Without an empty line that it begins with, and that parts what is above from what follows.
TextRange withoutEmptyLine(const EditorContext &context, TextRange selection)
{
    const StructureLine first = context.lines.lineAt(selection.location);
    return first.contentLength == 0 && first.end() <= selection.end() ? TextRange::between(first.end(), selection.end()) : selection;
}

} // namespace

/// A fence that shows is text to whoever writes in it.
bool EditGate::isWritingMarkup(Meaning meaning, TextRange selection) const
{
    const qsizetype line = m_context.lines.lineIndex(selection.location);
    // A caret at the edge of a block doesn't count as writing in the fence, so that pass() goes on
    // to find room for the words. A deletion there does count.
    const bool isWord = (meaning == Meaning::Word || meaning == Meaning::Composed) && !(selection.isEmpty() && BlockEdges::at(m_context, selection.location));
    return (isWord || meaning == Meaning::Erasure) && line == m_context.lines.lineIndex(selection.end())
        && m_context.lines.lines()[line].kind.isFence() && m_context.reveal.showsFence(line);
}

/// Between the fences of one block.
bool EditGate::isInCode(TextRange selection) const
{
    const StructureLines &lines = m_context.lines.lines();
    const auto block = LineBlocks::closedCodeBlock(m_context.lines.structure(), m_context.lines.lineIndex(selection.location));
    return block && selection.location > lines[block->first].contentEnd() && selection.end() < lines[block->last].contentEnd();
}

/// At its edge, where text gets a line of its own.
bool EditGate::isBesideCode(TextRange selection) const
{
    return selection.isEmpty() && !m_context.reveal.drawnBlock(m_context.lines.lineAt(selection.location)) && BlockEdges::at(m_context, selection.location);
}

QList<EditGate::Place> EditGate::narrowerPlaces(Meaning meaning, TextRange selection) const
{
    if (meaning == Meaning::Move || meaning == Meaning::Code)
        return {};
    QList<Place> places;
    const bool hasRoom = meaning != Meaning::Erasure && meaning != Meaning::Composed; // which sees to that by itself
    const auto add = [&](TextRange range) {
        const auto room = range.isEmpty() && hasRoom ? BlockEdges::roomFor(m_context, range.location) : BlockEdges::Room();
        // The selection itself comes up again if it needs room, as it was tried without. Other
        // places are listed once, and an erasure gets no empty range, where it would have nothing
        // to erase.
        const bool isOther = range != selection && std::ranges::none_of(places, [range](const Place &place) { return place.selection == range; });
        if ((isOther || room.isNeeded()) && (!range.isEmpty() || meaning != Meaning::Erasure))
            places.append({range, room});
    };
    if (meaning == Meaning::Block && !selection.isEmpty())
        places += Place{selection, {}, true};
    // The first place that stands is taken, so the order counts: the selection with room, then
    // parts of it, and the spot behind it last.
    add(selection);
    add(withoutIndentation(m_context, selection));
    if (!selection.isEmpty()) {
        add(withoutLineEnds(m_context, selection));
        add(withoutEmptyLine(m_context, selection));
        add(withoutHalfBlocks(m_context, selection));
        add(withoutLineEnds(m_context, withoutHalfBlocks(m_context, selection)));
    }
    const qsizetype end = blockAt(m_context, selection.end()).value_or(m_context.lines.lineAt(selection.end()).contentRange()).end();
    if (meaning == Meaning::Word || meaning == Meaning::Block) // on a line of its own
        places += Place{{end, 0}, {{end, 0}, u"\n"_s, {}}};
    else if (meaning == Meaning::Composed)
        places += Place{{end, 0}, {}};
    return places;
}

void EditGate::prepare(const Place &place)
{
    if (m_surface.selectedRange() != place.selection)
        m_surface.setSelectedRange(place.selection);
    if (place.room.isNeeded()) {
        // With one line end before and one behind at 40, both go in at once, and the caret gets to
        // 41, between them.
        m_surface.changeText(place.room.place, place.room.before + place.room.behind, TextRange{place.room.place.location + place.room.before.size(), 0});
    } else if (place.goesFirst) {
        // The deletion may leave the caret in a block that is still there, and the edit has to go
        // behind it.
        m_surface.deleteSelection();
        if (const auto block = blockAt(m_context, m_surface.selectedRange().location))
            m_surface.setSelectedRange({block->end(), 0});
    }
}

/// Whether the edit holds there; else there is no trace of it.
bool EditGate::stands(Meaning meaning, const Place &place, const std::function<void()> &edit)
{
    using Kept = BlocksAround::Kept;
    // Noted before prepare() moves it, since a failed trial has to give back this selection and
    // not the narrower one.
    const TextRange selection = m_surface.selectedRange();
    const BlocksAround blocks(m_context, place.selection);
    TextStore &store = m_surface.store();
    // Cleared for each attempt: edit() may set it by bringsBack(), and a mark from a failed
    // attempt would let the next one stand unchecked.
    m_isRestoring = false;
    m_surface.wasRefused();
    store.beginTrial();
    const bool isPrepared = place.room.isNeeded() || place.goesFirst;
    if (isPrepared)
        store.beginUndoGroup();
    prepare(place);
    // Counted behind prepare(), so that what prepare() wrote isn't taken for the work of the edit.
    const qsizetype before = store.triedEdits().size();
    const TextRange own = meaning == Meaning::Code ? ownLines(place.selection) : TextRange();
    edit();
    if (isPrepared)
        store.endUndoGroup();
    const QList<TextEdit> edits = store.triedEdits();
    const bool isInVain = isPrepared && edits.size() == before;
    const bool concernsLines = meaning == Meaning::Lines || meaning == Meaning::Depth || meaning == Meaning::Insertion;
    const Kept kept = meaning == Meaning::Move ? Kept::Callouts : concernsLines ? Kept::Code : Kept::Others;
    // Words have to go somewhere, and nothing is put in by halves.
    const bool isWritten = std::ranges::any_of(edits, [](const TextEdit &edit) { return !edit.range.isEmpty(); });
    // A refusal alone doesn't fail the edit. Words and blocks fail if nothing was written, an
    // insertion if something was, since the rest of it is lacking. With other meanings, the blocks
    // decide.
    const bool isRefused = m_surface.wasRefused() && (meaning == Meaning::Word || meaning == Meaning::Block ? !isWritten : meaning == Meaning::Insertion && isWritten);
    const bool stands = m_isRestoring || (!isRefused && blocks.stand(edits, kept, own));
    // An edit in vain still counts as standing, so pass() looks no further, but the room or the
    // deletion made for it is taken back.
    if (stands && !isInVain)
        store.endTrial(true);
    else
        m_surface.takeBackTrial(selection);
    return stands;
}

/// The lines that are selected, with the blocks that they belong to.
TextRange EditGate::ownLines(TextRange selection) const
{
    const auto around = [this](qsizetype place) { return blockAt(m_context, place).value_or(m_context.lines.lineAt(place).range()); };
    return around(selection.location).united(around(selection.end()));
}

void EditGate::pass(Meaning meaning, const std::function<void()> &edit)
{
    const bool isOpen = m_isOpen;
    const QScopedValueRollback open(m_isOpen, true);
    const TextRange selection = m_surface.selectedRange();
    if (!isOpen)
        m_chosen = selection;
    // Here the edit runs without a trial of its own, whatever becomes of the blocks. For an inner
    // edit, the outer call judges the whole.
    if (isOpen || meaning == Meaning::Markup || m_surface.hasMarkedText() || m_context.reveal.mode() == SyntaxReveal::Mode::Always || isWritingMarkup(meaning, selection))
        return edit();
    // No narrower place would help with these: they do nothing, before a trial has begun.
    if ((meaning == Meaning::Lines && isInCode(selection)) || (meaning == Meaning::Move && !isInCode(selection) && withoutHalfBlocks(m_context, selection) != selection))
        return;
    if (meaning == Meaning::Insertion)
        m_surface.unfold(m_context.lines.lineAt(selection.end()).end()); // a folded heading, below which it comes to stand
    // At the edge of code, they mean a line of their own.
    const bool needsLine = isBesideCode(selection) && (meaning == Meaning::Lines || meaning == Meaning::Insertion);
    if (!needsLine && stands(meaning, {selection, {}}, edit))
        return;
    for (const Place &place : narrowerPlaces(meaning, selection)) {
        if (stands(meaning, place, edit))
            return;
    }
    // Never lose a word.
    if (meaning == Meaning::Word || meaning == Meaning::Composed || meaning == Meaning::Block)
        edit();
}

/// The same for an edit that leaves the selection alone.
bool EditGate::standsAside(TextRange place, const std::function<bool()> &edit)
{
    const QScopedValueRollback open(m_isOpen, true);
    const TextRange selection = m_surface.selectedRange();
    const BlocksAround blocks(m_context, place);
    m_surface.store().beginTrial();
    const bool stands = edit() && blocks.stand(m_surface.store().triedEdits(), BlocksAround::Kept::Others);
    if (stands)
        m_surface.store().endTrial(true);
    else
        m_surface.takeBackTrial(selection);
    return stands;
}

void EditGate::takeAway(TextRange dragged, const std::function<void()> &edit)
{
    if (m_isOpen || m_context.reveal.mode() == SyntaxReveal::Mode::Always)
        return edit();
    // The answer is dropped: if a block needs the text, it stays in its old place, and no other
    // range is tried.
    standsAside(dragged, [&edit] {
        edit();
        return true;
    });
}

void EditGate::passLate(TextRange place, const std::function<EditResult(TextRange)> &fitting)
{
    const auto write = [&](TextRange at) {
        // `fitting` is asked anew for each place, with the room already made there, and has to
        // give an edit each time.
        const TextReplacement edit = *fitting(at).edit;
        return m_surface.changeText(edit.range, edit.text);
    };
    if (m_context.reveal.mode() == SyntaxReveal::Mode::Always && write(place))
        return;
    // Code that opens for a moment only would close a cell below, and take what is being written there.
    const auto cutsBlock = [&](qsizetype end) {
        const auto block = blockAt(m_context, end);
        return block && !place.contains(*block);
    };
    const StructureLine line = m_context.lines.lineAt(place.location);
    const bool isWithinLine = place.end() <= line.contentEnd() && !line.kind.isFence();
    if (!isWithinLine && (cutsBlock(place.location) || cutsBlock(place.end())))
        place = withoutHalfBlocks(m_context, place);
    QList<Place> places = narrowerPlaces(Meaning::Word, place);
    // Beside code, the bare place isn't tried; narrowerPlaces() has it with the room that it
    // needs.
    if (!isBesideCode(place))
        places.prepend({place, {}});
    for (const Place &at : std::as_const(places)) {
        const BlockEdges::Room &room = at.room;
        const bool stands = standsAside(at.selection, [&] {
            if (!room.isNeeded())
                return write(at.selection);
            m_surface.store().beginUndoGroup();
            // With two characters before it at 40, the text is fitted in at 42. Without the room,
            // it isn't written at all.
            const bool isDone = m_surface.changeText(room.place, room.before + room.behind) && write({room.place.location + room.before.size(), 0});
            m_surface.store().endUndoGroup();
            return isDone;
        });
        if (stands)
            return;
    }
    write(place); // never lose a word
}
