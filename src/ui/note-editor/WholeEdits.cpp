/*
 * Takes text out of a note in stages. Code blocks, pictures and lines that go with their markers
 * are dealt with first, and each stage may already change the note; the range it hands on fits the
 * changed text, so offsets held from before are stale. What is left goes through KeptMarks, which
 * widens the edit over hidden marks, or else is changed as it is. Erasing, taking away and finding
 * a place for text all run through these stages. What erasing leaves before the caret is
 * remembered for the next text, until the caret moves.
 */
#include "ui/note-editor/WholeEdits.h"

#include "base/Trim.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/LetterEdits.h"
#include "ui/note-editor/DeletedRanges.h"
#include "ui/note-editor/FollowingNumbers.h"
#include "ui/note-editor/HiddenSpans.h"
#include "ui/note-editor/KeptMarks.h"
#include "ui/note-editor/PasteRules.h"
#include "ui/note-editor/SelectionRules.h"
#include "ui/writing/MarkdownSurface.h"

using namespace Qt::StringLiterals;

namespace {

/// Whether a place stands within a style, a link or the like.
bool isInSpan(const EditorContext &context, qsizetype place)
{
    // Both bounds are strict: for a span from 3 to 8, the places 4 to 7 are within, while 3 and 8
    // stand beside it.
    return std::ranges::any_of(HiddenSpans::wholeAt(context, place), [place](const InlineSpan &span) { return span.range.location < place && place < span.range.end(); });
}

} // namespace

/// What reaches into code blocks goes part by part; the first one is left to be deleted.
TextRange WholeEdits::withoutCode(TextRange range, bool selectsRest)
{
    // At least one part has to come back, as the first is read without asking.
    const QList<TextRange> parts = DeletedRanges::partsBesideCode(m_context, range);
    // From the last to the first: what goes shifts only the text behind it, so the parts still to
    // come keep their offsets. Each part passes through takeAway() and so through all the stages
    // again.
    for (qsizetype i = parts.size() - 1; i > 0; --i)
        takeAway(parts[i]);
    if (selectsRest && parts.first() != range)
        m_surface.setSelectedRange(parts.first());
    return parts.first();
}

/// Lines that are deleted from their beginning on go with their markers, and the last one keeps its own. The rest of the range
/// is left to be deleted.
TextRange WholeEdits::withoutWholeLines(TextRange range, bool selectsRest)
{
    // While there is marked text, every stage here is passed over, and the range comes back as it
    // was with nothing changed.
    if (!m_surface.hasMarkedText())
        range = withoutCode(range, selectsRest);
    // withoutPictures() may already have changed the note when it returns, so the selection can
    // only be set after it.
    if (const TextRange apart = m_surface.hasMarkedText() ? range : m_surface.blocks().withoutLineEnds(withoutPictures(range)); apart != range) {
        if (selectsRest)
            m_surface.setSelectedRange(apart);
        range = apart;
    }
    const auto lines = m_surface.hasMarkedText() ? std::nullopt : DeletedRanges::wholeLines(m_context, range);
    if (!lines)
        return m_surface.hasMarkedText() ? range : DeletedRanges::withJoinedMarker(m_context, range);
    // Worked out before the change, which moves the last line. If 4 to 14 goes, the last line's
    // marker takes 14 to 16 and the range ends at 18, the rest is 16 to 18, shifted by 10 to 6 to
    // 8. A range that ends within the marker, at 15, leaves an empty rest at the text's start.
    const qsizetype start = SelectionRules::textStart(m_context, m_context.lines.lineAt(range.end()));
    const KeptMarks::Replace gone = KeptMarks::replacing(m_context, *lines, {}).value_or(KeptMarks::Replace{*lines, {}, lines->location});
    const TextRange rest = TextRange::between(start, std::max(start, range.end())).shifted(gone.text.size() - gone.range.length);
    const bool isDone = m_surface.changeText(gone.range, gone.text, selectsRest ? std::optional(rest) : std::nullopt);
    // If the change was refused, no offset has moved, and the range still holds.
    return isDone ? rest : range;
}

/// Where a range ends among pictures, those in it go by themselves: what is left of their line joins no text.
TextRange WholeEdits::withoutPictures(TextRange range)
{
    // Away from pictures this is an empty range at the offset itself, with which the comparisons
    // below fail.
    const auto rowAt = [this](qsizetype offset) {
        const PlacedBlock *placed = m_context.reveal.drawnBlock(m_context.lines.lineAt(offset));
        return placed && placed->block->isRow() ? placed->range : TextRange{offset, 0};
    };
    // The end comes before the beginning, so that range.location still holds afterwards. With a
    // row from 20 to 50 and a range from 5 to 30, 20 to 30 goes and 5 to 19 is left: the line end
    // at 19 stays, and keeps the text before it out of the row.
    const TextRange last = rowAt(range.end());
    const bool beginsInLine = range.location > m_context.lines.lineAt(range.location).start;
    if (beginsInLine && range.location < last.location && range.end() > last.location && range.end() < last.end()
        && m_surface.changeText(TextRange::between(last.location, range.end()), {}))
        range = TextRange::between(range.location, last.location - 1);
    // The same at the other side, looked up again as the note may have changed. With a row from 10
    // to 40 and a range from 25 to 60, 25 to 40 goes; the line end, now at 25, stays, and 26 to 45
    // is left.
    const TextRange first = rowAt(range.location);
    const bool endsInLine = range.end() < m_context.lines.lineAt(range.end()).contentEnd();
    if (endsInLine && range.location > first.location && range.location < first.end() && range.end() > first.end()
        && m_surface.changeText(TextRange::between(range.location, first.end()), {}))
        range = TextRange::between(range.location + 1, range.end() - (first.end() - range.location));
    return range;
}

TextRange WholeEdits::placeForText()
{
    // The gap counts only while the caret still stands at its end and nothing is selected. With a
    // gap from 2 to 3, text goes in at 2 and the blank stays behind it.
    if (m_gap && m_surface.selectedRange() == TextRange{m_gap->end(), 0} && !m_surface.hasMarkedText()) {
        const TextRange gap = *m_gap;
        // Who deletes "end" in "\\end{" goes on with "begin".
        if (m_surface.store().view(gap) == u"\\")
            m_surface.changeText(gap, {}, TextRange{gap.location, 0});
        return {gap.location, 0};
    }
    const TextRange range = withoutWholeLines(m_surface.selectedRange());
    // Nothing can stand above front matter, which begins with the note: it would be text from then on.
    const bool isAbove = range == TextRange{} && !m_surface.hasMarkedText() && m_context.lines.frontMatterEnd() > 0;
    if (isAbove && m_context.reveal.mode() == SyntaxReveal::Mode::Hidden)
        return {m_context.lines.lineAt(0).contentEnd(), 0};
    // Only where part of a drawn block is selected does it go here already. A block that is
    // selected as a whole is returned as the range, for the caller to replace.
    const PlacedBlock *placed = m_surface.hasMarkedText() || range.isEmpty() ? nullptr : m_context.reveal.drawnBlock(m_context.lines.lineAt(range.location));
    const bool staysThere = placed && (range.location > placed->range.location || range.end() < placed->range.end());
    return staysThere && m_surface.changeText(range, {}, TextRange{range.location, 0}) ? m_surface.selectedRange() : range;
}

// True means that the edit was dealt with here and the caller must not make it again, even if the
// surface refused the change. On false nothing was touched, and the caller has to change the text
// by itself.
bool WholeEdits::replace(TextRange range, const QString &text, bool isParted)
{
    const auto replacement = m_surface.hasMarkedText() ? std::nullopt : KeptMarks::replacing(m_context, range, text, isParted);
    if (!replacement)
        return false;
    // Read before the change, since the styles may go with the last letter that had them.
    const FormatState formats = text.isEmpty() ? m_surface.formatState() : FormatState();
    // The letters that follow belong to the same step.
    const auto kind = text.isEmpty() ? TextStore::EditKind::Step : TextStore::EditKind::Typing;
    if (m_surface.changeText(replacement->range, replacement->text, TextRange{replacement->caret, 0}, kind)) {
        // Another word in place of one that ended or began bold text is bold, too.
        if ((formats.styles.has(InlineSpan::Kind::Bold) || formats.styles.has(InlineSpan::Kind::Italic)) && KeptMarks::isBesideStyle(m_context, replacement->caret))
            m_surface.goOnWith(formats);
        m_surface.scrollRangeToVisible(m_surface.selectedRange());
    }
    return true;
}

// For "ab", a line end and "- cd", with 1 to 5 selected: the "b" goes, the line end and the marker
// stay, and the caret stands before "cd", at 4.
bool WholeEdits::breakBeforeItem()
{
    const TextRange selection = m_surface.selectedRange();
    const LiveStructure &lines = m_context.lines;
    const StructureLine first = lines.lineAt(selection.location), last = lines.lineAt(selection.end());
    const qsizetype text = SelectionRules::textStart(m_context, last);
    // Needs a selection over several lines whose last line has a marker and loses none of its
    // text, and a beginning outside of code.
    if (first.start == last.start || last.start == text || selection.end() > text || first.codeBlock)
        return false;
    const qsizetype end = lines.lineBeside(lines.lineIndex(last.start), -1)->contentEnd();
    if (end > selection.location)
        erase(TextRange::between(selection.location, end));
    // `last` is a copy from before the deletion, so the item is looked up anew: it is now the line
    // after the caret's.
    const StructureLine item = *lines.lineBeside(lines.lineIndex(m_surface.selectedRange().location), 1);
    m_surface.setSelectedRange({SelectionRules::textStart(m_context, item), 0});
    return true;
}

bool WholeEdits::insertLines(const QString &lines, const QList<TextReplacement> &numbers)
{
    // Three changes in a row: the selection goes, then the numbers that follow are corrected, then
    // the lines come in. Each may move the caret, so the place is read from the surface again
    // after each of the first two.
    TextRange place = placeForText();
    // What stands around may read as markup until the lines are there: "2*" before "4*5".
    const bool isWhole = !place.isEmpty() && !isInSpan(m_context, place.location) && !isInSpan(m_context, place.end());
    if (!place.isEmpty()) {
        // With whole surroundings there are no marks to keep, and the text goes directly.
        // Otherwise replace() comes first, and the plain change only where that has nothing to do.
        if ((isWhole || !replace(place, {}, true)) && !m_surface.changeText(place, {}, TextRange{place.location, 0}))
            return false;
        place = {m_surface.selectedRange().location, 0};
    }
    if (!numbers.isEmpty()) {
        FollowingNumbers::write(m_surface, numbers);
        place = {m_surface.selectedRange().location, 0};
    }
    const EditResult result = linesAt(place, lines, isWhole);
    return m_surface.changeText(result.edit->range, result.edit->text, result.selection);
}

// Only works the edit out; the caller applies it.
EditResult WholeEdits::linesAt(TextRange place, const QString &lines, bool isWhole) const
{
    const bool isProse = !m_context.lines.lineAt(place.location).codeBlock;
    const LetterEdits::Note note{m_surface.text(), m_context.lines.structure(), m_context.lines.titleLine()};
    const LetterEdits::Parting parting = isProse && !isWhole && place.isEmpty() ? LetterEdits::partingAt(note, place.location) : LetterEdits::Parting{place.location};
    const KeptMarks::Replace fitting = PasteRules::fitting(m_context, {parting.place, place.length}, lines);
    EditResult result{TextReplacement{fitting.range, fitting.text}, {fitting.caret, 0}};
    // Marks that the place cuts through are seen to only if the fitted edit is still a pure
    // insertion there, not if it has moved or replaces something.
    if (parting.cutsMarks && fitting.range == TextRange{parting.place, 0})
        result = LetterEdits::parted(note, result);
    // In code, a number at the beginning of a line is plain text and isn't counted on.
    return isProse ? EditedText::withNumbersGoingOn(*result.edit, result.selection, m_surface.text()) : result;
}

void WholeEdits::erase(TextRange range)
{
    // Pictures, lines, marks and numbers may all be changes of their own; the group lets one undo
    // bring everything back.
    m_surface.store().beginUndoGroup();
    // Has to be asked while the range still fits the note, and written once the text has gone.
    const QList<TextReplacement> numbers = FollowingNumbers::without(m_context, range);
    const TextRange rest = withoutWholeLines(range);
    if (!replace(rest, {}))
        m_surface.TextSurface::insertText({}, rest);
    FollowingNumbers::write(m_surface, numbers);
    m_surface.store().endUndoGroup();
    // The marker takes blanks at the text's start for its own: another first word has to come before them. A backslash there keeps
    // another one from the sign behind it.
    const TextRange gap = TextRange::between(rest.location, std::max(rest.location, m_surface.selectedRange().location));
    // When "word" goes from "- word next", the marker may take both blanks, so that the text
    // starts at 3 with the caret there. The deletion began at 2, and the gap is 2 to 3.
    const bool isAtStart = m_surface.selectedRange().location == SelectionRules::textStart(m_context, m_context.lines.lineAt(rest.location));
    if (!gap.isEmpty() && m_surface.selectedRange().isEmpty() && ((isAtStart && Trim::blanks(m_surface.store().view(gap)).isEmpty()) || m_surface.store().view(gap) == u"\\"))
        m_gap = gap;
    // Then all went in the stages before, which don't scroll.
    if (rest.isEmpty())
        m_surface.scrollRangeToVisible({m_surface.caret().offset, 0});
}

// Unlike erase(), it opens no undo group, sets no selection and remembers no gap. It also serves
// withoutCode(), in the midst of another deletion.
void WholeEdits::takeAway(TextRange range)
{
    const QList<TextReplacement> numbers = FollowingNumbers::without(m_context, range);
    const TextRange rest = withoutWholeLines(range, false);
    const auto replacement = KeptMarks::replacing(m_context, rest, {});
    replacement ? void(m_surface.changeText(replacement->range, replacement->text)) : void(m_surface.changeText(rest, {}));
    FollowingNumbers::write(m_surface, numbers);
}
