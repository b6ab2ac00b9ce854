/*
 * Gives a text surface its Markdown behaviour: commands, typing, Return, Tab and the clipboard are
 * tried as Markdown first, and TextSurface takes over where that yields nothing. Most edits are
 * worked out elsewhere as an EditResult and carried out by apply(), as an undo step of their own.
 * A style that is switched with nothing to wrap waits in m_waiting and is put around what is typed
 * next at that place. Text that an input method is still composing is finished before a command
 * edits.
 */
#include "ui/writing/MarkdownSurface.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/CodeBlocks.h"
#include "core/markdown/FootnoteEditing.h"
#include "core/markdown/Indentation.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/InlineFormatting.h"
#include "core/markdown/InlineMarks.h"
#include "core/markdown/InlineStyles.h"
#include "core/markdown/LetterEdits.h"
#include "core/markdown/InlineWrapping.h"
#include "core/markdown/LineTransforms.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownText.h"
#include "core/markdown/ReturnKey.h"
#include "ui/writing/CopiedLinks.h"
#include "ui/writing/EditingCommands.h"
#include "ui/writing/EditorStyle.h"
#include "ui/writing/HitTests.h"
#include "ui/writing/Jump.h"

#include <QMimeData>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// A line without its styles and links: what people saw when they copied it.
QString shownLetters(const QString &line)
{
    QString shown;
    for (const Letters::Letter &letter : Letters::read(line, {0, line.size()}, {}).letters)
        shown += QChar(letter.unit);
    return shown;
}

/// Blanks between two words have the line or colour that goes on behind them: else a gap would show.
TextRange withGap(TextRange typed, const QString &marker, QStringView text)
{
    // The start of the run of matching letters that ends at `end`; `end` itself if there is none.
    const auto startOf = [text](qsizetype end, auto isOne) {
        while (end > 0 && isOne(text[end - 1]))
            --end;
        return end;
    };
    // Looks at the blanks before the typed text, then at the signs before those. In "==a== b" with
    // "b" typed at 6, the blanks start at 5 and the signs at 3; the signs hold "==", so the range
    // starts at 5 and takes the blank in. For other markers the range stays as it was typed.
    const qsizetype blanks = startOf(typed.location, [](QChar unit) { return unit == u' ' || unit == u'\u3000'; }), marks = startOf(blanks, InlineStyles::isSign);
    const bool goesOn = (marker == u"~~" || marker == u"==") && text.sliced(marks, blanks - marks).contains(marker);
    return goesOn ? TextRange::between(blanks, typed.end()) : typed;
}

} // namespace

MarkdownSurface::MarkdownSurface(TextStore &store, TextFlow &flow, QWidget *parent)
    : TextSurface(store, flow, parent)
    , m_column(*this)
{
    // The parsed lines hold for one state of the text only; writtenFormats() reads them anew when
    // they are asked for next.
    connect(&store, &TextStore::moved, this, [this] { m_lines.reset(); });
    connect(this, &TextSurface::selectionChanged, this, [this] {
        // Waiting styles belong to one place and end when the caret leaves it. While text is
        // composed they are kept, because finishComposing() still has to apply them.
        if (!hasMarkedText() && !m_waiting.isAt(selectedRange()))
            m_waiting.clear();
    });
}

void MarkdownSurface::applyStyle()
{
    const EditorStyle &style = editorStyle();
    setColors({style.background, style.text, style.caret, style.selection, {}});
    m_column.fit(style);
}

void MarkdownSurface::scrollRangeToVisible(TextRange range)
{
    // TextSurface scrolls only if the column hasn't done so.
    if (!m_column.scrollTo(range))
        TextSurface::scrollRangeToVisible(range);
}

FormatState MarkdownSurface::writtenFormats() const
{
    // Read once for each state of the text, however often the formats are asked for while only the
    // caret moves.
    if (!m_lines)
        m_lines = MarkdownParser::lines(text());
    return FormatState::inspect(selectedRange(), text(), hasTitleLine(), *m_lines);
}

FormatState MarkdownSurface::formatState() const
{
    const FormatState written = writtenFormats();
    // Waiting styles count only at the place for which they were chosen; anywhere else the text
    // alone decides.
    return m_waiting.isAt(selectedRange()) ? m_waiting.appliedTo(written) : written;
}

// What lies under the mouse

std::optional<InlineSpan> MarkdownSurface::linkUnder(QPointF point) const
{
    // Points come in the widget's coordinates, while the flow counts from the text's origin, so
    // that is taken off here and in the tests below.
    const auto character = HitTests::characterIndex(flow(), point - textOrigin());
    return character ? linkAt(*character) : std::nullopt;
}

std::optional<int> MarkdownSurface::calloutIconAt(QPointF point) const
{
    return HitTests::calloutIcon(structure(), flow(), point - textOrigin());
}

std::optional<QString> MarkdownSurface::footnoteNumberAt(QPointF point) const
{
    return HitTests::footnoteNumber(structure(), flow(), point - textOrigin());
}

std::optional<EditorHost::CodeBlock> MarkdownSurface::codeBlockAt(QPointF point) const
{
    const auto hit = HitTests::codeBlock(structure(), flow(), point - textOrigin());
    // The box comes back in the flow's coordinates and is moved into the widget's again.
    return hit ? std::optional(CodeBlock{hit->range, hit->box.translated(textOrigin())}) : std::nullopt;
}

EditorHost::Piece MarkdownSurface::piece(TextRange selection) const
{
    const QStringView selected = store().view(selection), words = Trim::blanksAndNewlines(selected);
    // A selection of blanks only becomes an empty piece at its start.
    if (words.isEmpty())
        return {{selection.location, 0}, {}};
    // `words` is a view into `selected`, so the distance between the two is the number of blanks
    // cut off in front. The selection of "  ab " at 10 gives the place 12 and the length 2.
    return {{selection.location + (words.data() - selected.data()), words.size()}, words.toString()};
}

void MarkdownSurface::replacePiece(TextRange range, const QString &markdown)
{
    apply({TextReplacement{range, markdown}, {range.location + markdown.size(), 0}});
}

void MarkdownSurface::putInLate(TextRange place, const Fitting &fitting)
{
    // `fitting` has to give an edit for the place. Unlike apply(), this sets no selection, doesn't
    // scroll and doesn't part the change from others in the undo history.
    const TextReplacement edit = *fitting(place).edit;
    changeText(edit.range, edit.text);
}

// Commands

void MarkdownSurface::apply(const EditResult &result, bool scrolls)
{
    if (result.edit) {
        // Only what really changes: folds and everything else that hangs on the text around it stay.
        const TextReplacement edit = result.edit->withoutCommonEnds(text());
        // With a break on both sides, the edit joins neither the typing before it nor the typing
        // after it, and one undo takes back just this.
        breakUndoCoalescing();
        const bool isDone = changeText(edit.range, edit.text, result.selection);
        breakUndoCoalescing();
        // A refused change leaves the view where it is, too.
        if (!isDone)
            return;
    } else {
        setSelectedRange(result.selection);
    }
    if (scrolls)
        scrollRangeToVisible(selectedRange());
}

void MarkdownSurface::jumpTo(qsizetype place)
{
    // First of all, so that the caret isn't set into folded text.
    unfold(place);
    takeInput();
    setSelectedRange({place, 0});
    // Made at the first jump and used again for later ones.
    if (!m_jump)
        m_jump = new Jump(*this);
    m_jump->to(place);
}

bool MarkdownSurface::performCommand(Command command)
{
    // Every inline style has a marker. A command with neither a marker nor a place in
    // EditingCommands is plain text editing.
    const QString marker = EditingCommands::inlineMarker(command);
    if (marker.isEmpty() && !EditingCommands::contains(command))
        return TextSurface::performCommand(command);
    // These go on at another place, where what is being composed doesn't belong.
    if (hasMarkedText() && (CommandTable::name(command).startsWith(u"mdCallout") || command == Command::mdInsertFootnote))
        return true;
    // Must come before the selection and the text are read below, as it can change both.
    finishComposing();
    if (!marker.isEmpty()) {
        toggleStyle(marker);
    } else if (command == Command::mdInsertFootnote) {
        insertFootnote();
    } else if (command == Command::mdWikiLink && !selectedRange().isEmpty() && !store().view(selectedRange()).contains(u'\n')) {
        // The blanks around the chosen words stay outside the brackets: " Plan " becomes "
        // [[Plan]] ". An empty selection, or one over several lines, goes to the last branch
        // instead.
        const Piece chosen = piece(selectedRange());
        replacePiece(chosen.range, u"[["_s + MarkdownText::plain(chosen.markdown, true) + u"]]"_s);
    } else if (const bool up = command == Command::mdMoveLineUp; up || command == Command::mdMoveLineDown) {
        // Each direction is the other's opposite. The move is worked out in the function handed
        // over, so it isn't even tried if the last step is simply taken back.
        applyStep(command, up ? Command::mdMoveLineDown : Command::mdMoveLineUp, [&] { return canMoveLines(up) ? EditingCommands::run(command, selectedRange(), text(), hasTitleLine()) : std::nullopt; });
    } else {
        const LetterEdits::Note note = LetterEdits::Note::of(text(), structure(), hasTitleLine());
        const auto run = [this, command](TextRange at) { return EditingCommands::run(command, at, text(), hasTitleLine()); };
        const TextRange selection = selectedRange();
        const bool isLink = command == Command::mdWikiLink && selection.isEmpty();
        // A rule goes through withBlock(), which is handed the command to run. A wiki link without
        // a selection starts where behindHolders() puts the caret; the other commands get the
        // selection as it is.
        const auto result = command == Command::mdHorizontalRule ? LetterEdits::withBlock(note, selection, run)
            : run(isLink ? TextRange{LetterEdits::behindHolders(note, selection.location), 0} : selection);
        if (result)
            apply(*result);
    }
    // Also when nothing was changed: the command belongs here and must not be tried as plain text
    // editing.
    return true;
}

/// An edit that another command takes back, or what that one has done just before is taken back.
void MarkdownSurface::applyStep(Command command, Command opposite, const std::function<std::optional<EditResult>()> &edit)
{
    // After a line was moved up, the step is stored under the command for down. If that comes
    // next, the stored state can be brought back instead of a new edit.
    if (const auto back = m_step.back(command, selectedRange(), text()))
        return apply(*back);
    const auto result = edit();
    if (!result)
        return;
    const QString before = text();
    const TextRange selection = selectedRange();
    apply(*result);
    // An edit may be refused or change nothing; then there is no step to take back, and nothing is
    // stored.
    if (text() != before)
        m_step.remember(opposite, before, selection, text(), selectedRange());
}

std::optional<CommandState> MarkdownSurface::commandState(Command command) const
{
    // Markdown commands get the default state whatever the text holds; only the others are asked
    // of TextSurface.
    if (EditingCommands::contains(command) || !EditingCommands::inlineMarker(command).isEmpty())
        return CommandState{};
    return TextSurface::commandState(command);
}

/// Folded headings stay where they are, and nothing moves into hidden text, or into code.
bool MarkdownSurface::canMoveLines(bool up) const
{
    const TextRange selection = selectedRange();
    // A selection that ends right behind a line break doesn't mean the line after it. Over "abc"
    // and its break, {0, 4} is shortened to {0, 3}, which leaves one line.
    const bool endsBelow = !selection.isEmpty() && text()[selection.end() - 1] == u'\n';
    const Lines::Bounds lines = Lines::paragraphBounds(text(), {selection.location, selection.length - endsBelow});
    if (isFolded(lines.range()))
        return false;
    // The last line is the one without a line break, where the end with the break and the end
    // without it are the same.
    const bool isAtEdge = up ? lines.start == 0 : lines.end == lines.contentEnd;
    const auto code = isAtEdge ? std::nullopt : lineAt(up ? lines.start - 1 : lines.end).codeBlock;
    // Two lines of one code block may change places. A neighbour in another block, or in a block
    // while the moved lines are in none, stops the move.
    if (code && code != lineAt(lines.start).codeBlock)
        return false;
    // At the text's edge there is no neighbour that could be folded, and EditingCommands decides
    // whether anything moves.
    return isAtEdge || !isFolded(Lines::paragraphRange(text(), {up ? lines.start - 1 : lines.end, 0}));
}

/// The reference here, its note at the text's end, where the caret goes.
void MarkdownSurface::insertFootnote()
{
    // Counted from the selection's end, so the reference follows the chosen words and doesn't
    // replace them.
    const qsizetype place = LetterEdits::behindHolders(LetterEdits::Note::of(text(), structure(), hasTitleLine()), selectedRange().end());
    const auto footnote = FootnoteEditing::insertParts({place, 0}, text(), hasTitleLine());
    if (!footnote)
        return;
    unfold(text().size()); // where the note is written next
    breakUndoCoalescing();
    // Reference and note form one undo group: taking back only one would leave the other without
    // its partner.
    store().beginUndoGroup();
    // The note goes in first because it stands further down: the reference would shift the range
    // that was worked out for it. If the note is refused, the reference isn't written either.
    if (changeText(footnote->tail.range, footnote->tail.text) && changeText({footnote->at, 0}, footnote->reference))
        setSelectedRange({text().size(), 0});
    store().endUndoGroup();
    breakUndoCoalescing();
    scrollRangeToVisible(selectedRange());
}

void MarkdownSurface::toggleStyle(const QString &marker)
{
    const TextRange selection = shownPart(selectedRange());
    // If there is something to wrap or unwrap, it is done at once and the waiting styles are
    // dropped. Without a result the style waits at the caret for the next text.
    if (const auto result = InlineWrapping::toggleStyle(marker, selection, text(), hasTitleLine(), seesMarks())) {
        m_waiting.clear();
        apply(*result, false);
    } else {
        m_waiting.toggle(marker, selection.location);
        emit selectionChanged(); // the formats in force are others now
    }
}

void MarkdownSurface::goOnWith(const FormatState &formats)
{
    // Compared with what the text itself holds, not with formatState(), which would count styles
    // that are only waiting.
    m_waiting.goOn(formats, writtenFormats(), selectedRange().location);
    emit selectionChanged(); // the formats in force are others now
}

// Typing

void MarkdownSurface::insertText(const QString &text, std::optional<TextRange> replacementRange)
{
    if (text.startsWith(u'\n') && !hasMarkedText())
        breakUndoCoalescing(); // undo takes back a paragraph at a time, not all that was ever typed
    // Only a sign that a fence is made of can close one. Text that replaces a given range is never
    // taken for that.
    if ((text.endsWith(u'`') || text.endsWith(u'~')) && !replacementRange && closeFence(text))
        return;
    // Where the new text will start: at the composed text if there is any, else at the range to
    // replace, else at the selection. It has to be read before the text goes in, which moves the
    // caret.
    const qsizetype place = markedRange().value_or(replacementRange.value_or(selectedRange())).location;
    const QStringList styles = m_waiting.taken(text, place);
    if (styles.isEmpty())
        return insertFinished(text, replacementRange);
    // The letters and the marks around them are one undo step.
    store().beginUndoGroup();
    insertFinished(text, replacementRange);
    styleTyped(text, styles);
    store().endUndoGroup();
}

/// Switches styles for what was just typed before the caret, which goes on in them.
void MarkdownSurface::styleTyped(const QString &typed, const QStringList &markers)
{
    // The typed text is expected right before the caret: two letters with the caret at 12 give
    // {10, 2}. If something else stands there, for instance because the text wasn't put in, no
    // marks are set.
    TextRange range{selectedRange().location - typed.size(), typed.size()};
    if (range.location < 0 || store().view(range) != typed)
        return;
    for (const QString &marker : markers) {
        const auto result = InlineFormatting::toggle(marker, withGap(range, marker, text()), text(), hasTitleLine());
        // The next marker works on the range as this one has left it, since new marks shift the
        // letters. The caret is put at the end of that range, not behind the marks, so typing goes
        // on in the style. A marker without an edit, or with a refused one, is passed over.
        if (result && result->edit && changeText(result->edit->range, result->edit->text, TextRange{result->selection.end(), 0}))
            range = result->selection;
    }
}

void MarkdownSurface::finishComposing()
{
    const std::optional<TextRange> marked = markedRange();
    if (!marked)
        return;
    // Read before composing ends, because the marked range is gone afterwards.
    const QString composed = store().view(*marked).toString();
    const QStringList styles = m_waiting.taken(composed, marked->location);
    store().beginUndoGroup();
    TextSurface::finishComposing();
    styleTyped(composed, styles);
    store().endUndoGroup();
}

// Straight to the plain surface, past the fence and the waiting styles that insertText() has dealt
// with.
void MarkdownSurface::insertFinished(const QString &text, std::optional<TextRange> replacementRange)
{
    TextSurface::insertText(text, replacementRange);
}

/// With its markup, but for what is in force already where it is put.
QString MarkdownSurface::textToPaste(const QMimeData &data, bool asPlainText) const
{
    const qsizetype place = selectedRange().location;
    const QString plain = TextSurface::textToPaste(data, asPlainText);
    if (asPlainText || isInCode(place))
        return plain;
    // Markdown that was copied as such is preferred to the plain text, which may lack the marks.
    const QString markdown = data.hasFormat(markdownType) ? QString::fromUtf8(data.data(markdownType)) : plain;
    QList<InlineSpan> around = InlineMarks::around(place, text(), hasTitleLine());
    around.removeIf([](const InlineSpan &span) { return span.kind == InlineSpan::Kind::Escape; }); // which holds only its sign
    // Several lines keep their markup, and so does anything put where no span is around it.
    if (markdown.contains(u'\n') || around.isEmpty())
        return markdown;
    // Every span around must be a style, and none of them code. One link around the caret is
    // enough for the text to go in without marks.
    const bool takesMarks = std::ranges::all_of(around, [](const InlineSpan &span) { return InlineStyles::of(span.kind) && span.kind != InlineSpan::Kind::Code; });
    if (takesMarks)
        return InlineFormatting::withoutStyles(around, markdown);
    // Copied Markdown such as "**a**" goes in as "a" here, with only the letters that were seen.
    return data.hasFormat(markdownType) ? shownLetters(markdown) : plain; // from elsewhere, stars may be meant as they are
}

/// Return has already closed a new code block. Who closes it once more steps into that fence: a second one would open
/// another block, with all that is written below.
bool MarkdownSurface::closeFence(const QString &text)
{
    // While text is composed, or with something selected, the sign is typed as usual.
    if (hasMarkedText() || !selectedRange().isEmpty())
        return false;
    const auto result = CodeBlocks::closeFence(selectedRange().location, text, this->text());
    if (result)
        apply(*result);
    // True tells insertText() that the sign has been dealt with and must not be typed as well.
    return result.has_value();
}

void MarkdownSurface::insertNewline()
{
    // While text is composed, Return is left to the plain surface, and so it is where ReturnKey
    // has no answer.
    const auto result = hasMarkedText() ? std::nullopt : ReturnKey::newline(selectedRange(), text(), structure(), hasTitleLine());
    result ? apply(*result) : TextSurface::insertNewline();
}

/// The text between the fences that hold all of the selection.
std::optional<TextRange> MarkdownSurface::selectedCode() const
{
    const DocumentStructure &structure = this->structure();
    const TextRange selection = selectedRange();
    const qsizetype first = structure.lineIndex(selection.location);
    // The last selected letter counts, not the place behind it, so a selection up to the start of
    // the closing fence still lies in the code. For a caret at 20, max() keeps 20 instead of 19.
    const qsizetype last = structure.lineIndex(std::max(selection.location, selection.end() - 1));
    const auto block = structure.codeBlockLines(first);
    const auto isCode = [&structure](qsizetype line) { return structure.lines[line].kind.type == StructureLineKind::Code; };
    // Both ends must be in the same block and on lines of code; its fences don't count.
    if (!block || last > block->last || !isCode(first) || !isCode(last))
        return {};
    return TextRange::between(structure.lines[block->first].end(), structure.lines[block->last].start);
}

void MarkdownSurface::insertTab()
{
    // In code the lines are indented as code, and the rules for list items don't apply.
    if (const auto code = hasMarkedText() ? std::nullopt : selectedCode())
        return apply(Indentation::inCode(true, selectedRange(), *code, text(), lineAt(selectedRange().location).codeBlock == 0));
    const auto result = LineTransforms::tab(selectedRange(), text(), hasTitleLine());
    // The edit is ready, so the function only hands it on; applyStep() may still take back a
    // Shift+Tab instead. If Tab has no meaning in Markdown here, the plain surface handles it.
    result ? applyStep(Command::insertTab, Command::insertBacktab, [&result] { return result; }) : TextSurface::insertTab();
}

void MarkdownSurface::insertBacktab()
{
    if (const auto code = selectedCode())
        return apply(Indentation::inCode(false, selectedRange(), *code, text(), lineAt(selectedRange().location).codeBlock == 0));
    // Unlike Tab, this has no plain variant: with nothing to shift, the text stays as it is.
    applyStep(Command::insertBacktab, Command::insertTab, [this] { return LineTransforms::shiftItems(-1, selectedRange(), text(), hasTitleLine()); });
}

std::unique_ptr<QMimeData> MarkdownSurface::writeSelection() const
{
    std::unique_ptr<QMimeData> data = TextSurface::writeSelection();
    // There may be no data at all, and then no origin to tell.
    if (data)
        CopiedLinks::tellOrigin(*data, m_surroundings);
    return data;
}

bool MarkdownSurface::readSelection(const QMimeData &data, bool asPlainText)
{
    const auto brought = CopiedLinks::brought(data, m_surroundings);
    // `fitting` may refer to what `brought` holds, so that has to live until the paste is over.
    const QMimeData &fitting = brought ? *brought : data;
    // Footnotes are carried along only if they come from elsewhere, which is asked of the original
    // data. They are set just for the call below and cleared after it, so that a later insertion
    // doesn't find them.
    m_pastedNotes = CopiedLinks::isFrom(data, m_surroundings) ? QString() : QString::fromUtf8(fitting.data(footnotesType));
    const bool isDone = TextSurface::readSelection(fitting, asPlainText);
    m_pastedNotes.clear();
    return isDone;
}
