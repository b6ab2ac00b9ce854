#include "ui/note-editor/EditorTextView.h"

#include "base/Trim.h"
#include "core/markdown/CarriedFootnotes.h"
#include "core/markdown/CodeBlocks.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/FootnoteEditing.h"
#include "core/markdown/InlineMarks.h"
#include "core/markdown/ListNumbers.h"
#include "core/markdown/TableCellText.h"
#include "ui/commands/CopiedData.h"
#include "ui/writing/BlockInsertion.h"
#include "ui/note-editor/CopyRules.h"
#include "ui/note-editor/DeletionRules.h"
#include "ui/note-editor/LineBlocks.h"
#include "ui/note-editor/PasteRules.h"
#include "ui/note-editor/ShownWords.h"

#include <QMimeData>
#include <QSet>
#include <QTextStream>

using namespace Qt::StringLiterals;

namespace {

/// For whoever looks into why the caret went somewhere.
void trace(TextRange from, TextRange wanted, TextRange adjusted)
{
    static const bool isOn = qEnvironmentVariableIsSet("NEXT_TRACE");
    if (!isOn)
        return;
    const auto told = [](TextRange range) { return u"{%1, %2}"_s.arg(range.location).arg(range.length); };
    QTextStream(stdout) << u"選択: "_s << told(from) << u" → 希望 "_s << told(wanted) << u" → 決定 "_s << told(adjusted) << Qt::endl;
}

} // namespace

EditorTextView::EditorTextView(MarkdownEditor &editor, QWidget *parent)
    : MarkdownSurface(editor.store(), editor.flow(), parent)
    , m_editor(editor)
    , m_begunLine(editor.context())
    , m_dividedLines(editor.context())
{
    connect(this, &TextSurface::selectionChanged, this, &EditorTextView::tellCaret);
    connect(this, &TextSurface::selectionChanged, this, [this] {
        m_gap.reset();
        m_typedMarks = {};
        m_hasBegunNote = false;
        m_begunLine.caretMoved();
    });
    connect(this, &TextSurface::focusChanged, this, &EditorTextView::tellCaret);
    connect(this, &TextSurface::textChanged, &m_editor, &MarkdownEditor::textDidChange);
    connect(&m_editor.folds(), &HeadingFolds::caretPushedOut, this, [this](qsizetype place) { setSelectedRange({place, 0}); });
    connect(&m_editor, &MarkdownEditor::styleChanged, this, &EditorTextView::applyStyle);
    applyStyle();
}

void EditorTextView::tellCaret()
{
    m_editor.setCaret({selectedRange(), hasMarkedText(), isFocused(), isStillSelecting()});
}

// What others may ask

bool EditorTextView::isFolded(TextRange lines) const
{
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
    const TextRange selection = selectedRange();
    const int edge = context().manner.addressesHoldTheirEnds && link.open.isEmpty() ? 0 : 1;
    return isFocused() && link.range.location + edge <= selection.location && selection.end() + edge <= link.range.end();
}

/// Where a drawn block shows a part of its text.
std::optional<QRectF> EditorTextView::rectInBlock(TextRange range) const
{
    const PlacedBlock *placed = blocks().at(range.location);
    if (!placed || range.isEmpty() || !placed->range.contains(range))
        return {};
    const auto frame = DrawnBlocks::frame(flow(), *placed);
    const auto part = frame ? placed->block->rectOf(range.shifted(-placed->range.location)) : std::nullopt;
    return part ? std::optional(part->translated(frame->topLeft() + textOrigin())) : std::nullopt;
}

/// Among pictures, the nearest place where it can stand. Whoever points below the text wants to go on at its end.
TextCaret EditorTextView::caretAt(QPointF point) const
{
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
    if (const auto inBlock = rectInBlock(range))
        scrollRectToVisible(inBlock->adjusted(0, -TextColumn::topMargin, 0, TextColumn::topMargin));
    else
        MarkdownSurface::scrollRangeToVisible(range);
}

// Selection and motions

void EditorTextView::setSelectedRange(TextRange range, TextAffinity affinity, bool stillSelecting)
{
    if (!hasMarkedText()) {
        const TextRange wanted = std::exchange(range, SelectionRules::adjusted(context(), selectedRange(), range, m_takesHiddenMarkers));
        trace(selectedRange(), wanted, range);
    }
    MarkdownSurface::setSelectedRange(range, affinity, stillSelecting);
}

void EditorTextView::moveCaret(Motion motion, bool extends)
{
    if (motion.by == Motion::Character)
        return moveSeen(motion, extends);
    if (extends)
        return MarkdownSurface::moveCaret(motion, extends);
    if (motion.by == Motion::Line)
        return moveToLine(motion);
    const TextRange before = selectedRange();
    MarkdownSurface::moveCaret(motion);
    // A marker that holds a word, as "1." does, would throw the caret back to where it was.
    const bool steps = motion.by == Motion::Word || motion.by == Motion::Paragraph;
    if (steps && selectedRange() == before)
        moveCaret({Motion::Character, motion.way});
}

/// Goes on while a key press would seem to do nothing, because it only passed hidden markup.
void EditorTextView::moveSeen(Motion motion, bool extends)
{
    m_takesHiddenMarkers = extends && (motion.way == Motion::Left || motion.way == Motion::Right);
    TextRange before = selectedRange();
    QList<TextRange> revealed = context().reveal.revealedSpans();
    MarkdownSurface::moveCaret(motion, extends);
    for (int i = 0; i < 4 && SelectionRules::crossedOnlyHidden(context(), before, selectedRange(), revealed); ++i) {
        revealed = context().reveal.revealedSpans();
        before = selectedRange();
        MarkdownSurface::moveCaret(motion, extends);
    }
    m_takesHiddenMarkers = false;
}

/// Keeps the column, also in a line whose markup shows only once the caret is there.
void EditorTextView::moveToLine(Motion motion)
{
    const LiveStructure &lines = context().lines;
    const qsizetype from = lines.lineIndex(selectedRange().location);
    MarkdownSurface::moveCaret(motion);
    const qsizetype to = lines.lineIndex(selectedRange().location);
    if (to == from)
        return;
    const StructureLine line = lines.lines()[to];
    // Whoever leaves code stands below it there, and writes on below it.
    if (line.kind.type == StructureLineKind::Fence && DeletionRules::blockEdge(context(), line.contentEnd()) == DeletionRules::BlockEdge::End)
        aimAgain(line.contentEnd());
    else if (context().reveal.mode() == SyntaxReveal::Mode::Editing)
        aimAgain(line.start + line.kind.marker);
}

// Deletions

/// What reaches into code blocks goes part by part; the first one is left to be deleted.
TextRange EditorTextView::withoutCode(TextRange range, bool selectsRest)
{
    const QList<TextRange> parts = DeletionRules::partsBesideCode(context(), range);
    for (qsizetype i = parts.size() - 1; i > 0; --i)
        takeAway(parts[i]);
    if (selectsRest && parts.first() != range)
        setSelectedRange(parts.first());
    return parts.first();
}

/// Lines that are deleted from their beginning on go with their markers, and the last one keeps its own. The rest of the range
/// is left to be deleted.
TextRange EditorTextView::withoutWholeLines(TextRange range, bool selectsRest)
{
    if (!hasMarkedText())
        range = withoutCode(DeletionRules::withoutHalfMarker(context(), range), selectsRest);
    if (const TextRange apart = hasMarkedText() ? range : blocks().withoutLineEnds(withoutPictures(range)); apart != range) {
        if (selectsRest)
            setSelectedRange(apart);
        range = apart;
    }
    const auto lines = hasMarkedText() ? std::nullopt : DeletionRules::wholeLines(context(), range);
    if (!lines)
        return hasMarkedText() ? range : DeletionRules::withJoinedMarker(context(), range);
    const qsizetype start = SelectionRules::textStart(context(), context().lines.lineAt(range.end()));
    const TextRange rest = TextRange::between(start, std::max(start, range.end())).shifted(-lines->length);
    const bool isDone = changeText(*lines, {}, selectsRest ? std::optional(rest) : std::nullopt);
    return isDone ? rest : range;
}

/// Where a range ends among pictures, those in it go by themselves: what is left of their line joins no text.
TextRange EditorTextView::withoutPictures(TextRange range)
{
    const auto rowAt = [this](qsizetype offset) {
        const PlacedBlock *placed = context().reveal.drawnBlock(context().lines.lineAt(offset));
        return placed && placed->block->isRow() ? placed->range : TextRange{offset, 0};
    };
    const TextRange last = rowAt(range.end());
    const bool beginsInLine = range.location > context().lines.lineAt(range.location).start;
    if (beginsInLine && range.location < last.location && range.end() > last.location && range.end() < last.end()
        && changeText(TextRange::between(last.location, range.end()), {}))
        range = TextRange::between(range.location, last.location - 1);
    const TextRange first = rowAt(range.location);
    const bool endsInLine = range.end() < context().lines.lineAt(range.end()).contentEnd();
    if (endsInLine && range.location > first.location && range.location < first.end() && range.end() > first.end()
        && changeText(TextRange::between(range.location, first.end()), {}))
        range = TextRange::between(range.location + 1, range.end() - (first.end() - range.location));
    return range;
}

/// Where something goes in place of the selection. Text can't stand among pictures or beside them: what it replaces there goes
/// first, and leaves a place with a line of its own.
TextRange EditorTextView::placeForText()
{
    if (m_gap && selectedRange() == TextRange{m_gap->end(), 0} && !hasMarkedText()) {
        const TextRange gap = *m_gap;
        // Who deletes "end" in "\\end{" goes on with "begin".
        if (store().view(gap) == u"\\")
            changeText(gap, {}, TextRange{gap.location, 0});
        return {gap.location, 0};
    }
    const TextRange range = withoutWholeLines(selectedRange());
    // Nothing can stand above front matter, which begins with the note: it would be text from then on.
    const bool isAbove = range == TextRange{} && !hasMarkedText() && context().lines.frontMatterEnd() > 0;
    if (isAbove && context().reveal.mode() == SyntaxReveal::Mode::Hidden)
        return {context().lines.lineAt(0).contentEnd(), 0};
    const PlacedBlock *placed = hasMarkedText() || range.isEmpty() ? nullptr : context().reveal.drawnBlock(context().lines.lineAt(range.location));
    const bool staysThere = placed && (range.location > placed->range.location || range.end() < placed->range.end());
    return staysThere && changeText(range, {}, TextRange{range.location, 0}) ? selectedRange() : range;
}

/// Where hidden markup has to go or stay along with the text. False where nothing of it is concerned.
bool EditorTextView::replaceWithMarkup(TextRange range, const QString &text)
{
    const auto replacement = hasMarkedText() ? std::nullopt : KeptMarks::replacing(context(), range, text);
    if (!replacement)
        return false;
    const FormatState formats = text.isEmpty() ? formatState() : FormatState();
    // The letters that follow belong to the same step.
    const auto kind = text.isEmpty() ? TextStore::EditKind::Step : TextStore::EditKind::Typing;
    if (changeText(replacement->range, replacement->text, TextRange{replacement->caret, 0}, kind)) {
        // Another word in place of one that ended or began bold text is bold, too.
        if ((formats.bold || formats.italic) && KeptMarks::isBesideStyle(context(), replacement->caret))
            goOnWith(formats);
        scrollRangeToVisible(selectedRange());
    }
    return true;
}

/// The numbers of the list below a range that is going to be deleted, by their places afterwards: counted from the text's start in
/// the line where the range ends, whose text may change, and from the text's end below it.
QList<TextReplacement> EditorTextView::numbersWithout(TextRange range) const
{
    if (range.isEmpty() || hasMarkedText() || context().lines.lineAt(range.location).codeBlock)
        return {};
    const TextRange lines = DeletionRules::wholeLines(context(), range).value_or(range);
    QList<TextReplacement> numbers = ListNumbers::without(lines, text());
    const qsizetype lastEnd = context().lines.lineAt(range.end()).end();
    for (TextReplacement &number : numbers)
        number.range.location -= number.range.location < lastEnd ? lines.length : text().size();
    return numbers;
}

void EditorTextView::renumber(const QList<TextReplacement> &numbers)
{
    for (const TextReplacement &number : numbers) // each by itself, so that the caret stays
        changeText(number.range.shifted(number.range.location < 0 ? text().size() : 0), number.text);
}

/// A selection may come back: cut, or copied and deleted.
void EditorTextView::deleteText(TextRange range)
{
    if (range.isEmpty() || range != selectedRange() || hasMarkedText())
        return deletePart(range);
    const QString before = text(), copied = CopyRules::copied(context(), range).markdown;
    deletePart(range);
    m_cutText.remember(before, range, text(), selectedRange().location, copied);
}

void EditorTextView::deletePart(TextRange range)
{
    if (joinHalves(range))
        return;
    store().beginUndoGroup();
    const QList<TextReplacement> numbers = numbersWithout(range);
    const TextRange rest = withoutWholeLines(range);
    if (!replaceWithMarkup(rest, {}))
        MarkdownSurface::deleteText(rest);
    renumber(numbers);
    store().endUndoGroup();
    // The marker takes blanks at the text's start for its own: another first word has to come before them. A backslash there keeps
    // another one from the sign behind it.
    const TextRange gap = TextRange::between(rest.location, std::max(rest.location, selectedRange().location));
    const bool isAtStart = selectedRange().location == SelectionRules::textStart(context(), context().lines.lineAt(rest.location));
    if (!gap.isEmpty() && selectedRange().isEmpty() && ((isAtStart && Trim::blanks(store().view(gap)).isEmpty()) || store().view(gap) == u"\\"))
        m_gap = gap;
    if (rest.isEmpty())
        scrollRangeToVisible({caret().offset, 0});
}

/// Whether a line end goes that Return has put into a line, which then is what it was.
bool EditorTextView::joinHalves(TextRange deleted)
{
    const auto line = hasMarkedText() ? std::nullopt : m_dividedLines.joined(deleted);
    if (!line)
        return false;
    store().beginUndoGroup();
    QList<TextReplacement> numbers = ListNumbers::without(deleted, text());
    for (TextReplacement &number : numbers)
        number.range.location -= text().size(); // they stand below
    apply(*line);
    renumber(numbers);
    store().endUndoGroup();
    return true;
}

/// Nothing else goes along but the number of an item that joins the one above.
void EditorTextView::deleteAsRuled(TextRange range)
{
    store().beginUndoGroup();
    const QList<TextReplacement> numbers = numbersWithout(range);
    MarkdownSurface::deleteText(range);
    renumber(numbers);
    store().endUndoGroup();
}

bool EditorTextView::applyDeletionRule(bool forward)
{
    if (hasMarkedText() || !selectedRange().isEmpty())
        return false;
    const DeletionRules::Rule rule = DeletionRules::atCaret(context(), selectedRange().location, forward);
    // No text joins a title but what Return has taken from it.
    if (std::holds_alternative<DeletionRules::Nothing>(rule) && joinHalves({selectedRange().location - !forward, 1}))
        return true;
    if (const auto *deletion = std::get_if<DeletionRules::Delete>(&rule)) {
        const TextRange range = deletion->range;
        const bool isBehindMarks = !range.contains(TextRange{selectedRange().location, 0});
        if (isBehindMarks) // as from within them
            setSelectedRange({forward ? range.location : range.end(), 0});
        if (isBehindMarks)
            deleteText(range);
        else if (!joinHalves(range))
            deleteAsRuled(range);
    } else if (const auto *replacement = std::get_if<DeletionRules::Replace>(&rule)) {
        if (changeText(replacement->range, replacement->text, TextRange{replacement->caret, 0}))
            scrollRangeToVisible(selectedRange());
    } else if (const auto *move = std::get_if<DeletionRules::Move>(&rule)) {
        setSelectedRange({move->caret, 0});
        scrollRangeToVisible(selectedRange());
    } else if (const auto *unfold = std::get_if<DeletionRules::Unfold>(&rule)) {
        m_editor.folds().unfold(unfold->offset);
    }
    return !std::holds_alternative<DeletionRules::Standard>(rule);
}

/// Where markup or a block is near, larger deletions go by the rules for one character.
bool EditorTextView::deletesSingly(bool forward)
{
    if (hasMarkedText() || !selectedRange().isEmpty() || !DeletionRules::needsSingleSteps(context(), selectedRange().location, forward))
        return false;
    deleteTo({Motion::Character, forward ? Motion::Forward : Motion::Backward});
    return true;
}

/// The line keeps its marker.
bool EditorTextView::deleteToLineStart(qsizetype lineStart)
{
    if (hasMarkedText() || !selectedRange().isEmpty())
        return false;
    const qsizetype place = selectedRange().location;
    const auto start = DeletionRules::protectedLineStart(context(), place);
    if (!start)
        return deletesSingly(false);
    const TextRange range = TextRange::between(std::max(*start, lineStart), place);
    if (range.isEmpty()) // at the start of a wrapped line
        return false;
    deleteText(range);
    return true;
}

/// Who has typed a mark too early takes back that, and no letter before it.
bool EditorTextView::takesBackMark()
{
    const TextRange marks = m_typedMarks;
    if (marks.isEmpty() || selectedRange() != TextRange{marks.end(), 0} || hasMarkedText())
        return false;
    MarkdownSurface::deleteText({marks.end() - 1, 1});
    m_typedMarks = {marks.location, marks.length - 1};
    return true;
}

void EditorTextView::deleteTo(Motion motion)
{
    const bool isBackspace = motion.by == Motion::Character && motion.way == Motion::Backward;
    if (isBackspace && takesBackMark())
        return;
    if (isBackspace && hasWaitingStyles() && store().view({0, selectedRange().location}).endsWith(u' ')) {
        // A blank too many: what is written next has its styles all the same.
        const FormatState formats = formatState();
        forgetWaitingStyles();
        deleteTo(motion);
        return goOnWith(formats);
    }
    if (isBackspace && m_begunLine.isBehindNewMarks())
        setSelectedRange({SelectionRules::textStart(context(), context().lines.lineAt(selectedRange().location)), 0});
    const auto typing = blocks().typing();
    const bool forward = motion.way == Motion::Forward;
    const bool isDone = motion.by == Motion::Character        ? applyDeletionRule(forward)
        : forward || motion.by == Motion::Word                ? deletesSingly(forward)
        : motion.by == Motion::LineEdge                       ? deleteToLineStart(flow().visualLine(caret()).location)
                                                              : deleteToLineStart(0);
    if (!isDone)
        MarkdownSurface::deleteTo(motion);
}

qsizetype EditorTextView::wordEdge(qsizetype from, bool forward) const { return ShownWords::edge(context(), from, forward); }
qsizetype EditorTextView::deletedWordEdge(qsizetype from, bool forward) const { return ShownWords::edge(context(), from, forward, true); }

void EditorTextView::transpose()
{
    if (!hasMarkedText() && selectedRange().isEmpty() && DeletionRules::blocksTranspose(context(), selectedRange().location))
        return;
    MarkdownSurface::transpose();
    scrollRangeToVisible(selectedRange());
}

// Typing and pasting beside what is drawn as one

/// Right behind a quote's or a callout's marker, text needs a space to be one.
bool EditorTextView::needsSpace(qsizetype place, const QString &typed) const
{
    const StructureLine &line = context().lines.lineAt(place);
    // A sign that folds it belongs to a callout's marker.
    const auto callout = context().reveal.calloutMarker(line);
    if (callout && callout->end() == place)
        return !text().first(place).endsWith(u']') || (typed != u"-" && typed != u"+");
    const qsizetype composed = markedRange().value_or(TextRange{}).length;
    return line.contentLength - composed == 1 && place == line.start + 1 && text()[line.start] == u'>';
}

/// Who writes Markdown begins a title with its marker, which the line has already.
bool EditorTextView::repeatsTitleMarker(qsizetype place) const
{
    const StructureLine &line = context().lines.lineAt(place);
    return context().lines.isTitle(line) && place == SelectionRules::textStart(context(), line) + 1 && text()[place - 1] == u'#';
}

/// Where the text goes on that is typed; nothing while something is composed or selected.
std::optional<qsizetype> EditorTextView::typingPlace() const
{
    return hasMarkedText() || !selectedRange().isEmpty() ? std::nullopt : std::optional(selectedRange().location);
}

/// Whether there was an edit to be made, and it was.
bool EditorTextView::make(const std::optional<EditResult> &result)
{
    return result && changeText(result->edit->range, result->edit->text, result->selection);
}

/// A blank at the end of a style goes behind its marks, and the next letter goes on in the style.
bool EditorTextView::writeBehindStyles(const QString &blanks)
{
    const auto caret = typingPlace();
    const auto place = caret ? KeptMarks::behindStyles(context(), *caret) : std::nullopt;
    if (!place)
        return false;
    const FormatState formats = formatState();
    if (changeText({*place, 0}, blanks, TextRange{*place + blanks.size(), 0}))
        goOnWith(formats);
    return true;
}

void EditorTextView::insertText(const QString &text, std::optional<TextRange> replacementRange)
{
    if (!replacementRange)
        goOnBehindReference(text);
    const qsizetype place = markedRange().value_or(replacementRange.value_or(selectedRange())).location;
    if (text == u" " && !replacementRange && selectedRange().isEmpty() && repeatsTitleMarker(place)) {
        changeText({place - 1, 1}, {}, TextRange{place - 1, 0});
        return;
    }
    if (const auto caret = typingPlace(); text == u" " && !replacementRange && caret && make(m_begunLine.withoutRepeatedMarker(*caret)))
        return m_begunLine.markerIsRetyped(selectedRange().location);
    if ((text == u" " || text == u"\u3000") && !replacementRange && writeBehindStyles(text))
        return;
    const auto typing = blocks().typing();
    const QChar first = text.isEmpty() ? QChar() : text.front();
    const bool staysInLine = selectedRange().end() <= context().lines.lineAt(place).contentEnd();
    const bool isWord = staysInLine && !text.isEmpty() && first != u'\n' && first != u' ' && first != u'\t';
    const TextRange marks = m_typedMarks;
    MarkdownSurface::insertText(isWord && needsSpace(place, text) ? u' ' + text : text, replacementRange);
    if (text.size() == 1 && u"*_~=`])>"_s.contains(first) && selectedRange() == TextRange{place + 1, 0})
        m_typedMarks = marks.end() == place ? TextRange{marks.location, marks.length + 1} : TextRange{place, 1};
    if (text.endsWith(u']'))
        addMissingFootnote();
}

/// A reference that was just closed gets its note at the text's end, to be written next.
void EditorTextView::addMissingFootnote()
{
    const qsizetype caret = selectedRange().location;
    if (hasMarkedText() || !selectedRange().isEmpty() || !hasFootnotes())
        return;
    const LiveStructure &lines = context().lines;
    const StructureLine &line = lines.lineAt(std::max<qsizetype>(0, caret - 1));
    if (line.codeBlock || line.kind.isTable())
        return;
    const auto note = FootnoteEditing::missingNote(caret, text(), lines.hasTitleLine(), lines.structure().footnoteLines());
    if (!note)
        return;
    m_editor.folds().unfold(text().size());
    apply({note->tail, {note->tail.range.location + note->tail.text.size(), 0}});
    m_hasBegunNote = selectedRange() == TextRange{text().size(), 0};
}

/// Who goes on with a blank, a full stop or the like behind a reference writes the text, not its note: no note begins with these.
void EditorTextView::goOnBehindReference(const QString &typed)
{
    const bool goesOn = !typed.isEmpty() && (typed.front().isSpace() || u".,;:!?)]}。、，．：；！？）」』】…"_s.contains(typed.front()));
    if (goesOn && std::exchange(m_hasBegunNote, false) && !hasMarkedText())
        undo();
}

void EditorTextView::insertNewline()
{
    goOnBehindReference(u"\n"_s);
    const auto caret = typingPlace();
    const auto parted = caret ? m_begunLine.withPartedQuote(*caret) : std::nullopt;
    m_begunLine.forgetMarker();
    if (parted)
        return apply(*parted);
    const StructureLine before = context().lines.lineAt(selectedRange().location);
    const QString line = store().view(before.contentRange()).toString();
    const qsizetype count = context().lines.lines().size();
    MarkdownSurface::insertNewline();
    if (caret)
        m_dividedLines.add(line, *caret - before.start, count, selectedRange().location);
    m_begunLine.begin(before.kind.marker > 0, before.start, selectedRange());
}

bool EditorTextView::partFromItem()
{
    const auto parted = m_begunLine.partedFromItem(selectedRange().location);
    return !hasMarkedText() && make(parted);
}

bool EditorTextView::goOnWithItem(const QString &typed)
{
    const auto caret = typingPlace();
    return caret && make(m_begunLine.withoutMarker(*caret, typed));
}

void EditorTextView::insertFinished(const QString &text, std::optional<TextRange> replacementRange)
{
    if (hasMarkedText() || replacementRange.value_or(selectedRange()) != selectedRange())
        return MarkdownSurface::insertFinished(text, replacementRange);
    if (!text.startsWith(u'\n') && !partFromItem()) // a step by itself: the word that is typed here is another one
        goOnWithItem(text);
    store().beginUndoGroup();
    QList<TextReplacement> numbers = numbersWithout(selectedRange());
    const TextRange place = placeForText();
    const bool isText = place.isEmpty() && !text.isEmpty() && !text.startsWith(u'\n');
    if (const auto room = isText ? DeletionRules::roomFor(context(), place.location) : DeletionRules::Room(); room.isNeeded()) {
        MarkdownSurface::insertFinished(room.before + text + room.behind, room.place);
        setSelectedRange({room.place.location + room.before.size() + text.size(), 0});
    } else if (text.contains(u'\n') && !place.isEmpty()) {
        insertLines(text, std::exchange(numbers, {}));
    } else if (const TextRange letters = KeptMarks::typedOver(context(), place); !replaceWithMarkup(letters, text)) {
        MarkdownSurface::insertFinished(text, letters);
    }
    renumber(numbers);
    store().endUndoGroup();
}

/// In place of the selection, which goes first: then what stands around is divided as at a caret. `numbers`: those that follow when
/// the selection goes.
bool EditorTextView::insertLines(const QString &lines, const QList<TextReplacement> &numbers)
{
    TextRange place = placeForText();
    if (!place.isEmpty()) {
        if (!replaceWithMarkup(place, {}) && !changeText(place, {}, TextRange{place.location, 0}))
            return false;
        place = {selectedRange().location, 0};
    }
    if (!numbers.isEmpty()) {
        renumber(numbers);
        place = {selectedRange().location, 0};
    }
    const bool isProse = !context().lines.lineAt(place.location).codeBlock;
    const InlineMarks::Division division = isProse ? InlineMarks::division(place.location, text(), hasTitleLine()) : InlineMarks::Division{place.location, {}, {}};
    const DeletionRules::Replace fitting = PasteRules::fitting(context(), {division.place, 0}, lines);
    EditResult result{TextReplacement{fitting.range, fitting.text}, {fitting.caret, 0}};
    if (fitting.range == TextRange{division.place, 0})
        result = InlineMarks::divided(result, division, text(), hasTitleLine());
    if (isProse)
        result = EditedText::withNumbersGoingOn(*result.edit, result.selection, text());
    return changeText(result.edit->range, result.edit->text, result.selection);
}

void EditorTextView::setMarkedText(const QString &text, TextRange selectedRange, std::optional<TextRange> replacementRange)
{
    const auto typing = blocks().typing();
    if (text.isEmpty() && hasMarkedText())
        return giveUpComposing();
    if (!text.isEmpty() && !hasMarkedText()) {
        goOnBehindReference(text);
        const TextRange place = prepareComposing(text);
        if (!replacementRange && place != this->selectedRange())
            replacementRange = place;
    }
    MarkdownSurface::setMarkedText(text, selectedRange, replacementRange);
}

/// Makes room for what is going to be composed, as one step with it. Where that is.
TextRange EditorTextView::prepareComposing(const QString &text)
{
    store().beginUndoGroup();
    renumber(numbersWithout(selectedRange()));
    const bool isParted = partFromItem() || goOnWithItem(text);
    TextRange place = KeptMarks::typedOver(context(), placeForText());
    const DeletionRules::Room room = place.isEmpty() ? DeletionRules::roomFor(context(), place.location) : DeletionRules::Room();
    if (room.isNeeded())
        m_madeRoomToCompose = changeText(room.place, room.before + room.behind, TextRange{room.place.location + room.before.size(), 0});
    else
        m_madeRoomToCompose = place.isEmpty() && needsSpace(place.location, text) && changeText(place, u" "_s, TextRange{place.location + 1, 0});
    m_madeRoomToCompose = m_madeRoomToCompose || isParted;
    m_composesOverSelection = !place.isEmpty();
    // A letter holds the place among marks that go or are written anew.
    if (m_composesOverSelection && replaceWithMarkup(place, u"x"_s))
        place = {selectedRange().location - 1, 1};
    else if (m_madeRoomToCompose)
        place = selectedRange();
    if (store().endUndoGroup())
        store().continueStep();
    return place;
}

/// Nothing stays that was only there for the composed text.
void EditorTextView::giveUpComposing()
{
    const TextRange marked = *markedRange();
    // What was selected is deleted now, as by a key.
    const auto emptied = m_composesOverSelection ? KeptMarks::forSelection(context(), marked) : std::nullopt;
    store().beginUndoGroup();
    MarkdownSurface::setMarkedText({}, {});
    if (emptied)
        changeText({emptied->location, emptied->length - marked.length}, {});
    store().endUndoGroup();
    if (std::exchange(m_madeRoomToCompose, false)) {
        undo();
        m_begunLine.endItemAgain(selectedRange().location);
    }
}

/// The block at one end of the selection of which only a part is selected.
const PlacedBlock *EditorTextView::partAt(qsizetype place) const
{
    const PlacedBlock *placed = blocks().at(place);
    return placed && placed->block->selectableText() && selectedRange().intersects(placed->range) && !selectedRange().contains(placed->range) ? placed : nullptr;
}

/// A selection that ends within the text of a block, with what lies before and behind that.
QString EditorTextView::copiedParts(const PlacedBlock *first, const PlacedBlock *last) const
{
    const auto part = [this](const PlacedBlock *placed) {
        const TextRange selected = selectedRange().intersection(placed->range);
        return placed->block->selectableText()->copied(selected.shifted(-placed->range.location));
    };
    const TextRange between = TextRange::between(first ? first->range.end() : selectedRange().location, last ? last->range.location : selectedRange().end());
    return (first ? part(first) : QString()) + CopyRules::copied(context(), between).markdown + (last ? part(last) : QString());
}

std::unique_ptr<QMimeData> EditorTextView::writeSelection() const
{
    std::unique_ptr<QMimeData> data = MarkdownSurface::writeSelection();
    if (!data)
        return data;
    const PlacedBlock *first = partAt(selectedRange().location), *last = partAt(selectedRange().end());
    if (first || last) {
        const bool isWithin = first == last;
        data->setText(isWithin ? first->block->selectableText()->copied(selectedRange().shifted(-first->range.location)) : copiedParts(first, last));
        return data;
    }
    const CopyRules::Copied copied = CopyRules::copied(context(), selectedRange());
    data->setText(copied.plain);
    // In a line of code, stars are no marks.
    if (copied.markdown.contains(u'\n') || context().lines.lineAt(selectedRange().location).kind.type != StructureLineKind::Code)
        data->setData(markdownType, copied.markdown.toUtf8());
    if (const QString notes = hasFootnotes() ? CarriedFootnotes::citedIn(store().view(selectedRange()), text()) : QString(); !notes.isEmpty())
        data->setData(footnotesType, notes.toUtf8());
    if (selectsWithinBlock())
        data->setData(drawnBlockType, "1");
    return data;
}

std::optional<QString> EditorTextView::replacementFor(TextRange range, const QString &text) const
{
    if (!SelectionRules::isSeen(context(), range))
        return {};
    return context().lines.lineAt(range.location).kind.isTable() ? TableCellText::escape(text) : text;
}

EditorHost::Piece EditorTextView::piece(TextRange selection) const
{
    // Blanks may stand before hidden marks at its end.
    const TextRange shown = shownPart(MarkdownSurface::piece(shownPart(selection)).range);
    // Without the marker of the line that it begins with.
    const qsizetype start = std::max(shown.location, SelectionRules::textStart(context(), context().lines.lineAt(shown.location)));
    const TextRange range = TextRange::between(std::min(start, shown.end()), shown.end());
    return {range, CopyRules::copied(context(), range).plain};
}

bool EditorTextView::performCommand(Command command)
{
    using enum Command;
    if (command == paste && bringBackCut())
        return true;
    if (command == mdInlineCode) {
        store().beginUndoGroup();
        if (const auto letters = hasMarkedText() ? std::nullopt : KeptMarks::lettersForCode(context(), shownPart(selectedRange())))
            make(letters);
        const bool isDone = MarkdownSurface::performCommand(command);
        store().endUndoGroup();
        return isDone;
    }
    // Behind a code block, these mean a text that is going to stand below it.
    static const QSet<Command> forTexts{mdHeading1, mdHeading2, mdHeading3, mdHeading4, mdBulletList, mdNumberedList, mdTaskList, mdQuote, mdInsertFootnote};
    const qsizetype caret = selectedRange().location;
    const bool isBehindCode = selectedRange().isEmpty() && !hasMarkedText() && !context().reveal.drawnBlock(context().lines.lineAt(caret))
        && DeletionRules::blockEdge(context(), caret) == DeletionRules::BlockEdge::End;
    if (!isBehindCode || !forTexts.contains(command))
        return MarkdownSurface::performCommand(command);
    store().beginUndoGroup();
    changeText({caret, 0}, u"\n"_s, TextRange{caret + 1, 0});
    const bool isDone = MarkdownSurface::performCommand(command);
    store().endUndoGroup();
    return isDone;
}

void EditorTextView::replacePiece(TextRange range, const QString &markdown)
{
    if (const auto room = range.isEmpty() ? DeletionRules::roomFor(context(), range.location) : DeletionRules::Room(); room.isNeeded())
        return apply({TextReplacement{room.place, room.before + markdown + room.behind}, {room.place.location + room.before.size() + markdown.size(), 0}});
    const auto replacement = KeptMarks::replacing(context(), range, markdown, true);
    if (replacement)
        apply({TextReplacement{replacement->range, replacement->text}, {replacement->caret, 0}});
    else
        MarkdownSurface::replacePiece(range, markdown);
}

void EditorTextView::takeAway(TextRange range)
{
    const QList<TextReplacement> numbers = numbersWithout(range);
    const TextRange rest = withoutWholeLines(range, false);
    const auto replacement = KeptMarks::replacing(context(), rest, {});
    replacement ? void(changeText(replacement->range, replacement->text)) : MarkdownSurface::takeAway(rest);
    renumber(numbers);
}

/// Behind the fence that opens a block, lines would undo it: they go into its code.
QString EditorTextView::belowFence(const QString &pasted)
{
    const qsizetype place = selectedRange().location, index = context().lines.lineIndex(place);
    const auto block = LineBlocks::closedCodeBlock(structure(), index);
    const StructureLines &lines = structure().lines;
    if (!block || index != block->first || place == lines[index].start || !selectedRange().isEmpty() || !pasted.contains(u'\n'))
        return pasted;
    setSelectedRange({lines[index + 1].start, 0});
    return index + 1 < block->last && !pasted.endsWith(u'\n') ? pasted + u'\n' : pasted;
}

/// Signs that were text stay so where nobody sees marks. Who sees them may have copied one to write with it.
QString EditorTextView::textToPaste(const QMimeData &data, bool asPlainText) const
{
    const QString pasted = MarkdownSurface::textToPaste(data, asPlainText);
    const bool isProse = !asPlainText && data.hasFormat(markdownType) && !pasted.contains(u'\n') && !isInCode(selectedRange().location);
    return isProse && context().reveal.mode() == SyntaxReveal::Mode::Hidden ? InlineMarks::apart(pasted, selectedRange(), text(), hasTitleLine()) : pasted;
}

bool EditorTextView::insertPasted(const QString &pasted)
{
    if (pasted.isEmpty())
        return false;
    const TextRange replaced = selectedRange();
    const bool hasNotes = hasFootnotes() && !isInCode(replaced.location) && pasted.contains(u"[^");
    const QString around = hasNotes ? QString(text()).remove(replaced.location, replaced.length) : QString();
    // A whole note that is put into an empty one stays as it is.
    const bool isAlone = pastedNotes().isEmpty() && !around.contains(u"[^") && Trim::blanksAndNewlines(QStringView(around).sliced(std::min(replaced.location, around.size()))).isEmpty();
    const CarriedFootnotes::Fitted fitted = hasNotes && !isAlone ? CarriedFootnotes::fitted(pasted, pastedNotes(), around) : CarriedFootnotes::Fitted{pasted, {}};
    breakUndoCoalescing();
    store().beginUndoGroup();
    partFromItem();
    const QString piece = belowFence(fitted.text);
    lengthenFences(piece);
    const QList<TextReplacement> numbers = numbersWithout(selectedRange());
    const bool hasLines = piece.contains(u'\n'), isDone = hasLines ? insertLines(piece, numbers) : insertWords(piece);
    if (isDone && !hasLines)
        renumber(numbers);
    if (isDone && !fitted.notes.isEmpty()) {
        const TextReplacement end = FootnoteEditing::appended(fitted.notes, text());
        changeText(end.range, end.text, selectedRange());
    }
    store().endUndoGroup();
    breakUndoCoalescing();
    scrollRangeToVisible({caret().offset, 0});
    return isDone;
}

bool EditorTextView::bringBackCut()
{
    // The same words from elsewhere may bring another look.
    const QMimeData *data = hasMarkedText() ? nullptr : copiedData();
    const auto back = data ? m_cutText.pasted(QString::fromUtf8(data->data(markdownType)), selectedRange(), text()) : std::nullopt;
    if (back)
        apply(*back);
    return back.has_value();
}

bool EditorTextView::insertWords(const QString &words)
{
    const TextRange place = placeForText();
    if (replaceWithMarkup(place, words))
        return true;
    const DeletionRules::Replace fitting = PasteRules::fitting(context(), place, words);
    if (!fitting.text.contains(u'\n'))
        return changeText(fitting.range, fitting.text, TextRange{fitting.caret, 0});
    const EditResult result = EditedText::withNumbersGoingOn({fitting.range, fitting.text}, {fitting.caret, 0}, text());
    return changeText(result.edit->range, result.edit->text, result.selection);
}

/// Code that holds fences ends no block that it is pasted into.
void EditorTextView::lengthenFences(const QString &pasted)
{
    const qsizetype line = context().lines.lineIndex(selectedRange().location);
    const auto block = LineBlocks::closedCodeBlock(structure(), line);
    const StructureLines &lines = structure().lines;
    const bool isOutside = block && line == block->last && selectedRange().location == lines[line].contentEnd();
    if (!block || line == block->first || isOutside)
        return;
    for (const TextReplacement &fence : CodeBlocks::longerFences({lines[block->first].range(), lines[block->last].range()}, pasted, text()))
        changeText(fence.range, fence.text);
}

std::optional<TextAttributes> EditorTextView::typingAttributes(TextRange range) const
{
    return context().folds.typingAttributes(range.location);
}

/// Whether nothing but pictures or a card is selected.
bool EditorTextView::selectsWithinBlock() const
{
    const PlacedBlock *placed = blocks().at(selectedRange().location);
    return placed && placed->range.contains(selectedRange()) && placed->block->showsSelection();
}

/// Nothing behind a picture that is selected: it shows that, and has round corners.
QList<QRectF> EditorTextView::selectionRects(const QRectF &area) const
{
    if (selectsWithinBlock())
        return {};
    QList<QRectF> rects = MarkdownSurface::selectionRects(area);
    for (const qsizetype end : {selectedRange().location, selectedRange().end()}) {
        const PlacedBlock *placed = partAt(end);
        const auto frame = placed ? DrawnBlocks::frame(flow(), *placed) : std::nullopt;
        if (frame)
            rects.removeIf([&frame](const QRectF &rect) { return rect.top() < frame->bottom() && frame->top() < rect.bottom(); });
    }
    return rects;
}

// Mouse

/// A whole line is its text: an item stays an item, a heading a heading, when something else is written there.
TextRange EditorTextView::selectionRange(TextRange proposed, SelectionGranularity granularity) const
{
    const TextRange range = MarkdownSurface::selectionRange(proposed, granularity);
    if (granularity != SelectionGranularity::Paragraph)
        return range;
    const StructureLine &line = context().lines.lineAt(range.location);
    const auto marker = context().reveal.syntax(line).marker;
    return marker && range == line.contentRange() ? TextRange::between(marker->end(), range.end()) : range;
}
