/*
 * Leads what keys, mouse, input methods and the clipboard do to a note through the editor's rules
 * before the plain `MarkdownSurface` carries it out. A new selection is adjusted in
 * `setSelectedRange`, unless text is being composed. Most changes of the text go to `m_gate` as a
 * function with a meaning, and that function calls the helper for typing, deleting, composing or
 * pasting. The surface's signals then tell the editor about text and caret. Blocks that are drawn
 * are measured by their frame, not by lines of text.
 */
#include "ui/note-editor/EditorTextView.h"

#include "core/markdown/CodeBlocks.h"
#include "core/markdown/LetterEdits.h"
#include "core/markdown/TableCellText.h"
#include "ui/note-editor/BlockEdges.h"
#include "ui/note-editor/CopyRules.h"
#include "ui/note-editor/DeletionRules.h"
#include "ui/note-editor/EditorManner.h"
#include "ui/note-editor/SelectionRules.h"
#include "ui/note-editor/ShownWords.h"

#include <QMimeData>
#include <QSet>
#include <QTextStream>

using namespace Qt::StringLiterals;

namespace {

/// For whoever looks into why the caret went somewhere.
void trace(TextRange from, TextRange wanted, TextRange adjusted)
{
    // Read once per run: setting the variable later changes nothing.
    static const bool isOn = qEnvironmentVariableIsSet("NEXT_TRACE");
    if (!isOn)
        return;
    const auto told = [](TextRange range) { return u"{%1, %2}"_s.arg(range.location).arg(range.length); };
    QTextStream(stdout) << u"選択: "_s << told(from) << u" → 希望 "_s << told(wanted) << u" → 決定 "_s << told(adjusted) << Qt::endl;
}

/// Nothing for commands that change no text by themselves, or only once something else is done: the clipboard gets a text once.
std::optional<EditGate::Meaning> meaningOf(Command command)
{
    using enum Command;
    using enum EditGate::Meaning;
    // A command that isn't listed yields nothing, and `takeCommand` then runs it without asking
    // the gate.
    static const QHash<Command, EditGate::Meaning> meanings{
        {mdHeading1, Lines}, {mdHeading2, Lines}, {mdHeading3, Lines}, {mdHeading4, Lines}, {mdBodyText, Lines}, {mdBulletList, Lines}, {mdNumberedList, Lines},
        {mdTaskList, Lines}, {mdToggleTaskCheck, Lines}, {mdQuote, Lines}, {mdCallout, Lines}, {mdCalloutNote, Lines}, {mdCalloutTip, Lines}, {mdCalloutImportant, Lines},
        {mdCalloutWarning, Lines}, {mdCalloutCaution, Lines}, {insertTab, Depth}, {insertBacktab, Depth}, {mdMoveLineUp, Move}, {mdMoveLineDown, Move},
        {mdInsertFootnote, Insertion}, {mdInsertTable, Insertion}, {mdHorizontalRule, Insertion}, {mdWikiLink, Insertion}, {mdLink, Insertion},
        {insertNewline, Word}, {insertLineBreak, Word}, {insertNewlineIgnoringFieldEditor, Word}, {deleteSelection, Erasure},
        {deleteBackward, Erasure}, {deleteForward, Erasure}, {deleteWordBackward, Erasure}, {deleteWordForward, Erasure}, {deleteToBeginningOfLine, Erasure}, {deleteToEndOfLine, Erasure},
        {deleteToBeginningOfParagraph, Erasure}, {deleteToEndOfParagraph, Erasure}, {transpose, Erasure},
        {mdCodeBlock, Code}};
    const auto meaning = meanings.constFind(command);
    return meaning == meanings.cend() ? std::nullopt : std::optional(*meaning);
}

} // namespace

// The helpers hold references to each other, so they have to be built in the order in which the
// header declares them: `m_edits` before `m_typing`, and both before the three that take them.
EditorTextView::EditorTextView(MarkdownEditor &editor, QWidget *parent)
    : MarkdownSurface(editor.store(), editor.flow(), parent)
    , m_editor(editor)
    , m_gate(*this, editor.context())
    , m_edits(*this, editor.context())
    , m_typing(*this, editor.context(), m_edits)
    , m_composing(*this, editor.context(), m_edits, m_typing)
    , m_deletions(*this, editor.context(), m_edits, m_typing, m_gate)
    , m_pasting(*this, editor.context(), m_edits, m_typing)
{
    // Connected before the helpers' slot below. Qt calls slots in the order of their connection,
    // so the editor knows the new caret by the time `caretMoved` runs.
    connect(this, &TextSurface::selectionChanged, this, &EditorTextView::tellCaret);
    connect(this, &TextSurface::selectionChanged, this, [this] {
        m_edits.caretMoved();
        m_typing.caretMoved();
    });
    connect(this, &TextSurface::focusChanged, this, &EditorTextView::tellCaret);
    connect(this, &TextSurface::textChanged, &m_editor, &MarkdownEditor::textDidChange);
    connect(&m_editor.folds(), &HeadingFolds::caretPushedOut, this, [this](qsizetype place) { setSelectedRange({place, 0}); });
    connect(&m_editor, &MarkdownEditor::styleChanged, this, &EditorTextView::applyStyle);
    // The signal tells only of later changes, so the first style is applied by hand.
    applyStyle();
}

void EditorTextView::tellCaret()
{
    m_editor.setCaret({selectedRange(), hasMarkedText(), isFocused(), isStillSelecting()});
}

// What others may ask

bool EditorTextView::isFolded(TextRange lines) const
{
    // A range counts as folded if its first place is hidden, or if a folded heading starts
    // anywhere in it. Text that is hidden further on is found through its heading.
    return context().folds.isHidden(lines.location)
        || std::ranges::any_of(context().folds.foldedHeadings(), [lines](qsizetype heading) { return lines.contains(heading); });
}

void EditorTextView::toggleFold(qsizetype heading)
{
    m_editor.folds().setFolded(!context().folds.isFolded(context().lines.lineAt(heading)), heading);
}

std::optional<InlineSpan> EditorTextView::linkAt(qsizetype offset) const { return context().reveal.linkAt(offset); }

bool EditorTextView::isWritingIn(const InlineSpan &link) const
{
    // With an edge of 1 the selection must lie strictly inside: in a link from 10 to 20, a caret
    // at 11 to 19 counts, but not one at 10 or 20. With an edge of 0 both ends count as well,
    // which holds only for links without opening markup and where the manner asks for it.
    const TextRange selection = selectedRange();
    const int edge = context().manner.addressesHoldTheirEnds && link.open.isEmpty() ? 0 : 1;
    return isFocused() && link.range.location + edge <= selection.location && selection.end() + edge <= link.range.end();
}

/// Where a drawn block shows a part of its text.
std::optional<QRectF> EditorTextView::rectInBlock(TextRange range) const
{
    // Gives nothing for an empty range or one that reaches beyond the block, so that callers fall
    // back to the rectangles of the text.
    const PlacedBlock *placed = blocks().at(range.location);
    if (!placed || range.isEmpty() || !placed->range.contains(range))
        return {};
    const auto frame = DrawnBlocks::frame(flow(), *placed);
    // A block counts from its own start: in one that starts at 40, the range at 45 is asked for as
    // 5. The answer is relative to the frame, which in turn is relative to the text's origin, so
    // both are added.
    const auto part = frame ? placed->block->rectOf(range.shifted(-placed->range.location)) : std::nullopt;
    return part ? std::optional(part->translated(frame->topLeft() + textOrigin())) : std::nullopt;
}

/// Among pictures, the nearest place where it can stand. Whoever points below the text wants to go on at its end.
TextCaret EditorTextView::caretAt(QPointF point) const
{
    // The surface's answer picks the line. Only if that line has a drawn block is the point looked
    // up once more in the block's frame, and if the block has no stop there, the first answer
    // stands.
    const TextCaret caret = MarkdownSurface::caretAt(point);
    const StructureLine &line = context().lines.lineAt(caret.offset);
    const PlacedBlock *placed = context().reveal.drawnBlock(line);
    if (!placed)
        return point.y() - textOrigin().y() > flow().height() ? TextCaret{line.contentEnd()} : caret;
    const auto stop = DrawnBlocks::stopAt(flow(), *placed, point - textOrigin());
    return stop ? TextCaret{*stop} : caret;
}

QList<QRectF> EditorTextView::textRects(TextRange range) const
{
    const auto inBlock = rectInBlock(range);
    return inBlock ? QList{*inBlock} : MarkdownSurface::textRects(range);
}

void EditorTextView::scrollRangeToVisible(TextRange range)
{
    // The margin is added above and below only for a part of a block.
    if (const auto inBlock = rectInBlock(range))
        scrollRectToVisible(inBlock->adjusted(0, -TextColumn::topMargin, 0, TextColumn::topMargin));
    else
        MarkdownSurface::scrollRangeToVisible(range);
}

// Selection and motions

void EditorTextView::setSelectedRange(TextRange range, TextAffinity affinity, bool stillSelecting)
{
    // While text is being composed the range is taken as it is, since the input method decides
    // where the caret stands in it.
    if (!hasMarkedText()) {
        using enum SelectionRules::Cause;
        // `std::exchange` leaves the adjusted range in `range` and hands back the one that was
        // asked for, which only the trace needs. A running change of the text goes before a step,
        // and whatever is neither counts as a jump.
        const TextRange wanted = std::exchange(range, SelectionRules::adjusted(context(), selectedRange(), range, isChangingText() ? Edit : m_isStep ? Step : Jump));
        trace(selectedRange(), wanted, range);
    }
    MarkdownSurface::setSelectedRange(range, affinity, stillSelecting);
}

// Single characters and lines have their own ways, because hidden markup would swallow a key press
// or shift the column. An extended selection keeps out of the marker of its line, and the other
// motions go to the surface.
void EditorTextView::moveCaret(Motion motion, bool extends)
{
    if (motion.by == Motion::Character)
        return moveSeen(motion, extends);
    if (extends) {
        MarkdownSurface::moveCaret(motion, extends);
        const TextRange text = textOfLine(selectedRange());
        const bool staysInLine = motion.by == Motion::LineEdge || motion.by == Motion::ParagraphEdge || motion.by == Motion::Paragraph;
        // With a marker of two characters and the anchor at 6, extending to the line's start gives
        // 0 to 6. `textOfLine` makes that 2 to 6, and the caret is set to 2 with the anchor still
        // at 6. Motions that may leave the line are not cut.
        if (staysInLine && caret().offset < text.location)
            select(text.end(), {text.location});
        return;
    }
    if (motion.by == Motion::Line)
        return moveToLine(motion);
    const TextRange before = selectedRange();
    MarkdownSurface::moveCaret(motion);
    // A marker that holds a word, as "1." does, would throw the caret back to where it was.
    const bool steps = motion.by == Motion::Word || motion.by == Motion::Paragraph;
    // One character further gets past such a marker, as `moveSeen` goes on over what is hidden.
    if (steps && selectedRange() == before)
        moveCaret({Motion::Character, motion.way});
}

/// Goes on while a key press would seem to do nothing, because it only passed hidden markup.
void EditorTextView::moveSeen(Motion motion, bool extends)
{
    // Read by `setSelectedRange` during the moves below. Extending counts as a step only to the
    // left and right. It has to be reset at the end, or the next click would be judged as a step.
    m_isStep = !extends || motion.way == Motion::Left || motion.way == Motion::Right;
    TextRange before = selectedRange();
    // Taken before the move, because moving the caret changes which spans are revealed.
    QList<TextRange> revealed = context().reveal.revealedSpans();
    MarkdownSurface::moveCaret(motion, extends);
    // At most four more moves, so one key press leads five characters on at most and the loop ends
    // even if the rules keep saying that nothing visible was passed.
    for (int i = 0; i < 4 && SelectionRules::crossedOnlyHidden(context(), before, selectedRange(), revealed); ++i) {
        revealed = context().reveal.revealedSpans();
        before = selectedRange();
        MarkdownSurface::moveCaret(motion, extends);
    }
    m_isStep = false;
}

/// Keeps the column, also in a line whose markup shows only once the caret is there.
void EditorTextView::moveToLine(Motion motion)
{
    const LiveStructure &lines = context().lines;
    const qsizetype from = lines.lineIndex(selectedRange().location);
    MarkdownSurface::moveCaret(motion);
    const qsizetype to = lines.lineIndex(selectedRange().location);
    // In the first or last line there may be no other line to go to, and then nothing is aimed
    // anew.
    if (to == from)
        return;
    const StructureLine line = lines.lines()[to];
    // Whoever leaves code stands below it there, and writes on below it.
    if (line.kind.type == StructureLineKind::Fence && BlockEdges::at(context(), line.contentEnd()) == BlockEdges::Edge::End)
        aimAgain(line.contentEnd());
    else if (context().reveal.mode() == SyntaxReveal::Mode::Editing)
        aimAgain(line.start + line.kind.marker);
}

// Deletions

qsizetype EditorTextView::wordEdge(qsizetype from, bool forward) const { return ShownWords::edge(context(), from, forward); }
qsizetype EditorTextView::deletedWordEdge(qsizetype from, bool forward) const { return ShownWords::edge(context(), from, forward, true); }

void EditorTextView::transpose()
{
    // The rule is asked only for a bare caret. With a selection or composed text the surface
    // decides.
    if (!hasMarkedText() && selectedRange().isEmpty() && DeletionRules::blocksTranspose(context(), selectedRange().location))
        return;
    MarkdownSurface::transpose();
    scrollRangeToVisible(selectedRange());
}

// What changes the text

void EditorTextView::deleteTo(Motion motion)
{
    // The function captures `motion` by reference, so it may run only until `pass` returns. The
    // same holds for the other edits that are given to the gate here.
    m_gate.pass(EditGate::Meaning::Erasure, [&] { m_deletions.deleteTo(motion); });
}
void EditorTextView::deleteText(TextRange range)
{
    // Compared before the gate is passed. If the selection was 5 to 12 and becomes 7 to 12 there,
    // the narrower one is erased, while a range that is not the selection is erased as it was
    // given.
    const bool isSelection = range == selectedRange(); // which may get narrower
    m_gate.pass(EditGate::Meaning::Erasure, [&] { m_deletions.erase(isSelection ? selectedRange() : range); });
}
void EditorTextView::takeAway(TextRange range)
{
    m_gate.takeAway(range, [&] { m_edits.takeAway(range); });
}
void EditorTextView::insertText(const QString &text, std::optional<TextRange> replacementRange)
{
    // Who writes markup means it.
    const bool isMarkup = replacementRange || (selectedRange().isEmpty() && !text.isEmpty() && text.front() != u'\n' && !text.front().isLetterOrNumber());
    // With a bare caret, "*" or a blank passes as markup, but "a", "7" and a line break as a word.
    // Over a selection everything without a replacement range is a word.
    m_gate.pass(isMarkup ? EditGate::Meaning::Markup : EditGate::Meaning::Word, [&] { m_typing.insert(text, replacementRange); });
}
void EditorTextView::putIn(const std::function<void()> &edit)
{
    // Asked at the end of the line and not at the caret: the line of a folded heading is itself
    // not hidden, only the body that begins behind it.
    unfold(context().lines.lineAt(selectedRange().end()).end()); // a folded heading, below which it comes to stand
    m_gate.pass(EditGate::Meaning::Block, edit);
}
void EditorTextView::insertFinished(const QString &text, std::optional<TextRange> replacementRange) { m_typing.insertFinished(text, replacementRange); }
bool EditorTextView::seesMarks() const { return context().reveal.mode() == SyntaxReveal::Mode::Always; }
void EditorTextView::insertNewline() { m_typing.insertNewline(); }
/// By now the tools have seen to what else was brought: a file comes into the note's folder only once.
bool EditorTextView::insertPasted(const QString &text)
{
    bool isDone = false;
    // Only text of several lines can open a code block here, and neither where all marks show nor
    // within code is anything added to it.
    const bool opensCode = text.contains(u'\n') && !seesMarks() && !isInCode(selectedRange().location);
    const QString whole = opensCode ? CodeBlocks::closed(text) : text;
    // `isDone` stays false if the gate doesn't run the function, so the paste then counts as not
    // done.
    m_gate.pass(EditGate::Meaning::Word, [&] { isDone = m_pasting.insert(m_deletions.completed(whole), pastedNotes()); });
    return isDone;
}

// Composing has three stages: its first text passes the gate, later ones go straight to the
// surface, and an empty text ends it. An empty text while nothing is being composed reaches the
// surface, too.
void EditorTextView::setMarkedText(const QString &text, TextRange selectedRange, std::optional<TextRange> replacementRange)
{
    const auto typing = blocks().typing();
    if (text.isEmpty() && hasMarkedText())
        return m_composing.giveUp();
    if (text.isEmpty() || hasMarkedText())
        return MarkdownSurface::setMarkedText(text, selectedRange, replacementRange);
    m_gate.pass(replacementRange ? EditGate::Meaning::Markup : EditGate::Meaning::Composed, [&] {
        const TextRange place = m_composing.begin(text);
        // `begin` may choose another place than the selection, and that place is then handed on as
        // the range to replace. The parameter hides the method of the same name, hence `this->`.
        const bool isThere = replacementRange || place == this->selectedRange();
        MarkdownSurface::setMarkedText(text, selectedRange, isThere ? replacementRange : place);
    });
}

std::unique_ptr<QMimeData> EditorTextView::writeSelection() const
{
    std::unique_ptr<QMimeData> data = MarkdownSurface::writeSelection();
    // The surface may have nothing to copy, and then there is nothing to add the editor's formats
    // to.
    if (data)
        CopyRules::write(*data, context(), selectedRange());
    return data;
}

QString EditorTextView::selectedWords() const
{
    const TextRange selection = selectedRange();
    // Only the line in which the selection begins is looked at, so marks in later lines stay in
    // the words.
    const LineSyntax syntax = context().reveal.syntax(context().lines.lineAt(selection.location), {});
    QList<TextRange> marks = syntax.hiddenMarkers;
    if (syntax.marker)
        marks += *syntax.marker;
    // From the last to the first, so that a removal doesn't shift the places still to come. With a
    // selection from 10 and marks at 12 and 17, the one at 7 goes first, then the one at 2.
    std::ranges::sort(marks, std::ranges::greater(), &TextRange::location);
    QString words = MarkdownSurface::selectedWords();
    for (const TextRange mark : std::as_const(marks)) {
        if (const TextRange selected = mark.intersection(selection); !selected.isEmpty())
            words.remove(selected.location - selection.location, selected.length);
    }
    return words;
}

// Gives nothing where part of the range can't be seen or the link's rules refuse the text. In a
// table the text is escaped last, so that it stays within its cell.
std::optional<QString> EditorTextView::replacementFor(TextRange range, const QString &text) const
{
    if (!SelectionRules::isSeen(context(), range))
        return {};
    const auto written = KeptMarks::withinLink(context(), range, text);
    return written && context().lines.lineAt(range.location).kind.isTable() ? TableCellText::escape(*written) : written;
}

TextRange EditorTextView::rowAround(TextRange range) const
{
    const StructureLine line = context().lines.lineAt(range.location);
    return line.kind.isTable() ? line.contentRange() : range;
}

EditorHost::Piece EditorTextView::piece(TextRange selection) const
{
    // Blanks may stand before hidden marks at its end.
    const TextRange shown = shownPart(MarkdownSurface::piece(shownPart(selection)).range);
    // Without the marker of the line that it begins with.
    const qsizetype start = std::max(shown.location, SelectionRules::textStart(context(), context().lines.lineAt(shown.location)));
    // Capped at the end for a selection within the marker: from 0 to 1 with the text starting at
    // 2, both ends become 1 and the piece is empty.
    const TextRange range = TextRange::between(std::min(start, shown.end()), shown.end());
    const LetterEdits::Note note{text(), structure(), context().lines.titleLine()};
    return {range, context().reveal.mode() == SyntaxReveal::Mode::Always ? store().view(range).toString() : LetterEdits::copied(note, range, LetterEdits::Without::Styles)};
}

bool EditorTextView::takeCommand(Command command)
{
    // Stays true if the gate doesn't run the command, so that the key counts as handled and isn't
    // passed on.
    bool isDone = true; // also where it may do nothing
    const auto take = [&] { isDone = MarkdownSurface::takeCommand(command); };
    const auto meaning = meaningOf(command);
    meaning ? m_gate.pass(*meaning, take) : take();
    return isDone;
}

bool EditorTextView::performCommand(Command command)
{
    using enum Command;
    // If the deletions can bring back what is to be pasted, they do so in place of the ordinary
    // paste.
    if (command == paste && m_deletions.bringBack())
        return true;
    return MarkdownSurface::performCommand(command);
}

void EditorTextView::replacePiece(TextRange range, const QString &markdown)
{
    // The range that comes back may differ from the one asked for, so its own range and caret are
    // applied, not `range`.
    const auto replacement = KeptMarks::replacing(context(), range, markdown, true);
    if (replacement)
        apply({TextReplacement{replacement->range, replacement->text}, {replacement->caret, 0}});
    else
        MarkdownSurface::replacePiece(range, markdown);
}

std::optional<TextAttributes> EditorTextView::typingAttributes(TextRange range) const
{
    return context().folds.typingAttributes(range.location);
}

/// Nothing behind a picture that is selected: it shows that, and has round corners.
QList<QRectF> EditorTextView::selectionRects(const QRectF &area) const
{
    if (SelectionRules::isWithinBlock(context(), selectedRange()))
        return {};
    QList<QRectF> rects = MarkdownSurface::selectionRects(area);
    // Both ends are checked, as each may cut a different block.
    for (const qsizetype end : {selectedRange().location, selectedRange().end()}) {
        const PlacedBlock *placed = SelectionRules::cutBlock(context(), selectedRange(), end);
        const auto frame = placed ? DrawnBlocks::frame(flow(), *placed) : std::nullopt;
        // Whatever overlaps the frame in height is dropped. With a frame from 100 to 180, a
        // rectangle from 170 to 190 goes, but one that starts at 180 only touches it and stays.
        if (frame)
            rects.removeIf([&frame](const QRectF &rect) { return rect.top() < frame->bottom() && frame->top() < rect.bottom(); });
    }
    return rects;
}

// Mouse

TextRange EditorTextView::selectionRange(TextRange proposed, SelectionGranularity granularity) const
{
    return textOfLine(MarkdownSurface::selectionRange(proposed, granularity));
}

/// What is selected within one line is its text: an item stays an item, a heading a heading, when something else is written there.
TextRange EditorTextView::textOfLine(TextRange range) const
{
    const StructureLine &line = context().lines.lineAt(range.location);
    const auto marker = context().reveal.syntax(line).marker;
    // The marker must be covered to its end and the range must stay in the line. With a marker
    // from 0 to 2 and content up to 6, 0 to 6 becomes 2 to 6, but 0 to 1 and 0 to 9 stay as they
    // are.
    const bool isAhead = marker && range.location < marker->end() && marker->end() <= range.end() && range.end() <= line.contentEnd();
    return isAhead ? TextRange::between(marker->end(), range.end()) : range;
}
