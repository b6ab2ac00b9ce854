/*
 * Puts text into the note as one undo step: citations are fitted first, then the caret and the
 * fences around it are made ready, then the text goes in, and carried footnotes come last. Text
 * with line breaks goes through `WholeEdits`, text without them through `PasteRules` and
 * `KeptMarks`. The helpers read the selection from the surface each time, since an earlier step
 * can move it, so their order matters.
 */
#include "ui/note-editor/Pasting.h"

#include "base/Trim.h"
#include "core/markdown/CarriedFootnotes.h"
#include "core/markdown/CodeBlocks.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/FootnoteEditing.h"
#include "ui/note-editor/EditorManner.h"
#include "ui/note-editor/FollowingNumbers.h"
#include "ui/note-editor/KeptMarks.h"
#include "ui/note-editor/LineBlocks.h"
#include "ui/note-editor/PasteRules.h"
#include "ui/writing/MarkdownSurface.h"

bool Pasting::insert(const QString &pasted, const QString &notes)
{
    if (pasted.isEmpty())
        return false;
    const TextRange replaced = m_surface.selectedRange();
    const bool hasNotes = m_context.manner.hasFootnotes() && !m_surface.isInCode(replaced.location) && pasted.contains(u"[^");
    // The note without the selection, as what is replaced no longer counts when footnotes are
    // fitted.
    const QString around = hasNotes ? QString(m_surface.text()).remove(replaced.location, replaced.length) : QString();
    // A whole note that is put into an empty one stays as it is.
    const bool isAlone = notes.isEmpty() && !around.contains(u"[^") && Trim::blanksAndNewlines(QStringView(around).sliced(std::min(replaced.location, around.size()))).isEmpty();
    const CarriedFootnotes::Fitted fitted = hasNotes && !isAlone ? CarriedFootnotes::fitted(pasted, notes, around) : CarriedFootnotes::Fitted{pasted, {}};
    m_surface.breakUndoCoalescing();
    // Nothing returns between here and the end of the group, so it is closed even when the
    // insertion fails.
    m_surface.store().beginUndoGroup();
    m_typing.partFromItem();
    const QString piece = belowFence(fitted.text);
    lengthenFences(piece);
    // Taken before the text changes. `insertLines` gets these numbers along with the lines; for
    // mere words they are written afterwards.
    const QList<TextReplacement> numbers = FollowingNumbers::without(m_context, m_surface.selectedRange());
    const bool hasLines = piece.contains(u'\n'), isDone = hasLines ? m_edits.insertLines(piece, numbers) : insertWords(piece);
    if (isDone && !hasLines)
        FollowingNumbers::write(m_surface, numbers);
    if (isDone && !fitted.notes.isEmpty()) {
        const TextReplacement end = FootnoteEditing::appended(fitted.notes, m_surface.text());
        // Passing the selection on leaves the caret at the pasted text, not at the notes.
        m_surface.changeText(end.range, end.text, m_surface.selectedRange());
    }
    m_surface.store().endUndoGroup();
    m_surface.breakUndoCoalescing();
    m_surface.scrollRangeToVisible({m_surface.caret().offset, 0});
    return isDone;
}

/// Behind the fence that opens a block, lines would undo it: they go into its code.
QString Pasting::belowFence(const QString &pasted)
{
    const qsizetype place = m_surface.selectedRange().location, index = m_context.lines.lineIndex(place);
    const auto block = LineBlocks::closedCodeBlock(m_surface.structure(), index);
    const StructureLines &lines = m_surface.structure().lines;
    if (!block || index != block->first || place == lines[index].start || !m_surface.selectedRange().isEmpty() || !pasted.contains(u'\n'))
        return pasted;
    // A closed block has a line below its opening fence, so this index exists.
    m_surface.setSelectedRange({lines[index + 1].start, 0});
    return index + 1 < block->last && !pasted.endsWith(u'\n') ? pasted + u'\n' : pasted;
}

/// Code that holds fences ends no block that it is pasted into.
void Pasting::lengthenFences(const QString &pasted)
{
    const qsizetype line = m_context.lines.lineIndex(m_surface.selectedRange().location);
    const auto block = LineBlocks::closedCodeBlock(m_surface.structure(), line);
    const StructureLines &lines = m_surface.structure().lines;
    // Behind the closing fence, text is no longer code, so the fences can stay.
    const bool isOutside = block && line == block->last && m_surface.selectedRange().location == lines[line].contentEnd();
    if (!block || line == block->first || isOutside)
        return;
    for (const TextReplacement &fence : CodeBlocks::longerFences({lines[block->first].range(), lines[block->last].range()}, pasted, m_surface.text()))
        m_surface.changeText(fence.range, fence.text);
}

bool Pasting::insertWords(const QString &words)
{
    const TextRange place = m_edits.placeForText();
    KeptMarks::Replace fitting = PasteRules::fitting(m_context, place, words);
    // `KeptMarks` is asked where text is replaced or `PasteRules` changed nothing: "abc" at 5 with
    // the caret at 8. Otherwise the fitted result stands.
    if (!place.isEmpty() || fitting == KeptMarks::Replace{place, words, place.end() + words.size()})
        fitting = KeptMarks::pasting(m_context, place, words).value_or(fitting);
    // Words can have gained a line break by now, as "- a" does in front of a line's text; then
    // list numbers have to go on.
    if (!fitting.text.contains(u'\n'))
        return m_surface.changeText(fitting.range, fitting.text, TextRange{fitting.caret, 0});
    const EditResult result = EditedText::withNumbersGoingOn({fitting.range, fitting.text}, {fitting.caret, 0}, m_surface.text());
    return m_surface.changeText(result.edit->range, result.edit->text, result.selection);
}
