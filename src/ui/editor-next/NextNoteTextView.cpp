/*
 * Turns keys and formatting commands into Markdown edits. Commands and special keys compute an
 * EditResult from the selection and the text, and apply makes the change; plain typing goes
 * through insertText and insertTyped to the base class. Styles chosen at a bare caret wait in
 * m_pending until text is typed there, and are dropped when the selection leaves that place. While
 * text is being composed, most of these rules stand back and leave it to the base class.
 */
#include "ui/editor-next/NextNoteTextView.h"

#include "base/Trim.h"
#include "core/markdown/EditingCommands.h"
#include "core/markdown/InlineFormatting.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/TextEditing.h"
#include "ui/editor-next/LineBlocks.h"

#include <QStringBuilder>

using namespace Qt::StringLiterals;
using Kind = StructureLineKind;

NextNoteTextView::NextNoteTextView(MarkdownEditor &editor, bool hasTitleLine, QWidget *parent)
    : EditorTextView(editor, parent)
    , m_hasTitleLine(hasTitleLine)
{
    // Dropping the parsed lines is enough, since formatState parses the text again when it next
    // needs them.
    connect(&store(), &TextStore::moved, this, [this] { m_lines.reset(); });
}

// Commands

void NextNoteTextView::apply(const EditResult &result, bool scrolls)
{
    if (result.edit) {
        // Only what really changes: folds and everything else that hangs on the text around it stay.
        const TextReplacement edit = result.edit->withoutCommonEnds(text());
        // Broken before and after, so that the change joins neither the typing before it nor the
        // typing that follows.
        breakUndoCoalescing();
        const bool isDone = changeText(edit.range, edit.text, result.selection);
        breakUndoCoalescing();
        if (!isDone)
            return;
    } else {
        setSelectedRange(result.selection);
    }
    if (scrolls)
        scrollRangeToVisible(selectedRange());
}

bool NextNoteTextView::performCommand(const QString &command)
{
    const QString marker = EditingCommands::inlineMarker(command);
    if (marker.isEmpty() && !EditingCommands::contains(command))
        return EditorTextView::performCommand(command);
    // These go on at another place, where what is being composed doesn't belong.
    if (hasMarkedText() && (command.startsWith(u"mdCallout") || command == u"mdInsertFootnote"))
        return true;
    // Ends the composition first, so that the command works on settled text and a real selection.
    unmarkText();
    if (!marker.isEmpty()) {
        toggleStyle(marker);
    } else if (command == u"mdInsertFootnote") {
        // Only the two move commands ask canMoveLines; for any other the condition holds without
        // it. A move that isn't allowed still counts as handled and does nothing.
        insertFootnote();
    } else if (const bool up = command == u"mdMoveLineUp"; (!up && command != u"mdMoveLineDown") || canMoveLines(up)) {
        if (const auto result = EditingCommands::run(command, selectedRange(), text(), m_hasTitleLine))
            apply(*result);
    }
    return true;
}

std::optional<CommandState> NextNoteTextView::commandState(const QString &command) const
{
    if (EditingCommands::contains(command) || !EditingCommands::inlineMarker(command).isEmpty())
        return CommandState{};
    return EditorTextView::commandState(command);
}

/// Folded headings stay where they are, and nothing moves into hidden text.
bool NextNoteTextView::canMoveLines(bool up) const
{
    const TextRange selection = selectedRange();
    const LiveStructure &lines = context().lines;
    // A selection that ends right behind a line break doesn't take in the next line. In "a\nb",
    // selecting 0 to 2 looks up offset 1 for its last line, which is still the first one.
    const bool endsBelow = !selection.isEmpty() && text()[selection.end() - 1] == u'\n';
    const qsizetype first = lines.lineIndex(selection.location);
    const qsizetype last = lines.lineIndex(std::max(selection.location, selection.end() - endsBelow));
    const auto isFolded = [this](const StructureLine &line) { return context().folds.isFolded(line); };
    if (std::any_of(lines.lines().begin() + first, lines.lines().begin() + last + 1, isFolded))
        return false;
    const qsizetype beside = up ? first - 1 : last + 1;
    // At the first or last line there is no neighbour to check, so the command itself decides.
    if (beside < 0 || beside >= lines.lines().size())
        return true;
    return !isFolded(lines.lines()[beside]) && !context().folds.isHidden(lines.lines()[beside].start);
}

/// The reference here, its note at the text's end, where the caret goes.
void NextNoteTextView::insertFootnote()
{
    const auto footnote = TextEditing::insertFootnoteParts(selectedRange(), text(), m_hasTitleLine);
    if (!footnote)
        return;
    editor().folds().unfold(text().size()); // where the note is written next
    breakUndoCoalescing();
    store().beginUndoGroup();
    // The note goes in first: it stands at the end, so the offset for the reference stays right.
    // The reference is written only if the note was, and the group makes both one undo step.
    if (changeText(footnote->tail.range, footnote->tail.text) && changeText({footnote->at, 0}, footnote->reference))
        setSelectedRange({text().size(), 0});
    store().endUndoGroup();
    breakUndoCoalescing();
    scrollRangeToVisible(selectedRange());
}

// Inline styles

void NextNoteTextView::toggleStyle(const QString &marker)
{
    const TextRange selection = selectedRange();
    const qsizetype caret = selection.location;
    if (!selection.isEmpty())
        return apply(TextEditing::wrap(marker, selection, text(), m_hasTitleLine), false);
    if (InlineFormatting::codePositions(text()).contains(caret))
        return;
    const QStringView all = text();
    // The caret stands between two markers with nothing in them, as at offset 2 of "****" for
    // bold.
    if (all.first(caret).endsWith(marker) && all.sliced(caret).startsWith(marker))
        return apply(TextEditing::wrap(marker, selection, text(), m_hasTitleLine), false);
    if (const auto result = InlineFormatting::toggleAtCaret(marker, caret, text())) {
        // The text itself has changed now, so styles that were waiting for it no longer apply.
        m_pending.reset();
        return apply(*result, false);
    }
    const QList<InlineSpan> spans = context().reveal.inlineSpans(context().lines.lineAt(caret));
    // Both ends count as outside: in a code span from 4 to 9, only carets 5 to 8 are inside.
    const bool isInCode = std::ranges::any_of(spans, [caret](const InlineSpan &span) {
        return span.kind == InlineSpan::Kind::Code && span.range.location < caret && caret < span.range.end();
    });
    if (marker == u"`" || !isInCode)
        togglePending(marker);
}

void NextNoteTextView::togglePending(const QString &marker)
{
    const qsizetype caret = selectedRange().location;
    // Styles left from another place don't count; the list starts afresh here.
    QStringList markers = m_pending && m_pending->location == caret ? m_pending->markers : QStringList();
    // Nothing removed means that the style was off and is to be switched on. Bold and then
    // strikethrough give "**", "~~"; code then replaces both, and code once more leaves the list
    // empty, which clears m_pending.
    if (markers.removeAll(marker) == 0) {
        // Code takes no other style.
        if (marker == u"`")
            markers.clear();
        else
            markers.removeAll(u"`"_s);
        markers.append(marker);
    }
    m_pending = markers.isEmpty() ? std::nullopt : std::optional(PendingStyles{caret, markers});
    emit selectionChanged(); // the formats in force are others now
}

FormatState NextNoteTextView::formatState() const
{
    if (!m_lines)
        m_lines = MarkdownParser::lines(text());
    FormatState state = FormatState::inspect(selectedRange(), text(), m_hasTitleLine, *m_lines);
    // Waiting styles count only for a bare caret at the place where they were chosen.
    if (!m_pending || selectedRange() != TextRange{m_pending->location, 0})
        return state;
    const std::pair<QString, bool FormatState::*> styles[] = {
        {u"**"_s, &FormatState::bold}, {u"*"_s, &FormatState::italic}, {u"~~"_s, &FormatState::strikethrough},
        {u"=="_s, &FormatState::highlight}, {u"`"_s, &FormatState::inlineCode},
    };
    for (const auto &[marker, isOn] : styles) {
        if (m_pending->markers.contains(marker))
            state.*isOn = !(state.*isOn);
    }
    return state;
}

void NextNoteTextView::setSelectedRange(TextRange range, TextAffinity affinity, bool stillSelecting)
{
    EditorTextView::setSelectedRange(range, affinity, stillSelecting);
    // Composing moves the selection too, so the styles are kept until it is over.
    if (m_pending && !hasMarkedText() && selectedRange() != TextRange{m_pending->location, 0})
        m_pending.reset();
}

// Typing

void NextNoteTextView::insertText(const QString &text, std::optional<TextRange> replacementRange)
{
    if (text.startsWith(u'\n') && !hasMarkedText())
        breakUndoCoalescing(); // undo takes back a paragraph at a time, not all that was ever typed
    insertTyped(text, replacementRange);
    // A closing bracket may have completed a footnote reference. This is checked once the bracket
    // is in the text.
    if (text.endsWith(u']'))
        addMissingFootnote();
}

/// Right behind a quote's or a callout's marker, text needs a space to be one.
bool NextNoteTextView::needsSpace(qsizetype place) const
{
    const StructureLine &line = context().lines.lineAt(place);
    if (const auto callout = context().reveal.calloutMarker(line); callout && callout->end() == place)
        return true;
    // Text being composed is already part of the line and has to be left out. For ">ka" with "ka"
    // marked, 3 - 2 leaves the marker alone, just as for a plain ">".
    const qsizetype composed = markedRange().value_or(TextRange{}).length;
    return line.contentLength - composed == 1 && place == line.start + 1 && text()[line.start] == u'>';
}

/// Return has already closed a new code block. Who closes it once more steps into that fence: a second one would open
/// another block, with all that is written below.
bool NextNoteTextView::closeFence(const QString &text)
{
    const TextRange place = selectedRange();
    const qsizetype index = context().lines.lineIndex(place.location);
    const QList<StructureLine> &lines = context().lines.lines();
    // Applies only with the caret at the end of the block's last inner line, directly above the
    // closing fence.
    const auto block = LineBlocks::closedCodeBlock(context().lines.structure(), index);
    if (hasMarkedText() || !block || block->last != index + 1 || place != TextRange{lines[index].contentEnd(), 0})
        return false;
    // The line as it would be with the typed text has to equal the closing fence exactly, or the
    // typing goes on as usual.
    const QString typed = store().view(lines[index].contentRange()) % text;
    if (store().view(lines[block->last].contentRange()) != typed)
        return false;
    const TextRange line = TextRange::between(lines[index].start, lines[block->last].start);
    // Removes the typed line with its break and puts the caret behind the fence. With "``" at 4
    // and the closing "```" at 7, typing "`" deletes 4 to 7; the fence now starts at 4 and the
    // caret goes to 7.
    apply({TextReplacement{line, {}}, {line.location + typed.size(), 0}});
    return true;
}

void NextNoteTextView::insertTyped(const QString &text, std::optional<TextRange> replacementRange)
{
    if (text.endsWith(u'`') && !replacementRange && closeFence(text))
        return;
    // Where the text will go: composed text is replaced first, then a given range, then the
    // selection.
    const qsizetype place = markedRange().value_or(replacementRange.value_or(selectedRange())).location;
    const QChar first = text.isEmpty() ? QChar() : text.front();
    // Breaks and blanks are let through, since a typed space already gives the marker what it
    // needs: "x" behind ">" becomes "> x".
    if (!text.isEmpty() && first != u'\n' && first != u' ' && first != u'\t' && needsSpace(place))
        return EditorTextView::insertText(u' ' + text, replacementRange);
    if (!m_pending || text.isEmpty())
        return EditorTextView::insertText(text, replacementRange);

    // Taken out before anything is inserted, so that the styles are used once at most.
    const PendingStyles pending = *std::exchange(m_pending, std::nullopt);
    if (first == u'\n' || place != pending.location)
        return EditorTextView::insertText(text, replacementRange);
    // Markers next to a blank don't open a style in Markdown, so the styles move on behind it: a
    // space typed at 12 leaves them waiting at 13.
    if (Trim::blanksAndNewlines(text).isEmpty()) {
        EditorTextView::insertText(text, replacementRange);
        m_pending = PendingStyles{selectedRange().location, pending.markers};
        return;
    }
    insertStyled(text, pending.markers, replacementRange);
}

/// The markers enclose the text, and spaces at its ends stay outside. The caret stays inside to go on, unless a space ended it.
void NextNoteTextView::insertStyled(const QString &text, const QStringList &markers, std::optional<TextRange> replacementRange)
{
    QString opening, closing;
    // Closing markers run in reverse, so that the styles nest. For "**" and "~~", typing "hi"
    // gives "**~~hi~~**".
    for (const QString &marker : markers) {
        opening += marker;
        closing.prepend(marker);
    }
    const QStringView core = Trim::spacesAndTabs(text);
    const qsizetype lead = Trim::leadingSpacesAndTabs(text).size();
    const QStringView trail = QStringView(text).sliced(lead + core.size());
    EditorTextView::insertText(text.first(lead) % opening % core % closing % trail, replacementRange);
    // Steps back over the closing markers: in the ten characters of "**~~hi~~**" the caret goes
    // from 10 to 6, right behind "hi". With a space at the end it stays behind everything, and the
    // style is over.
    if (trail.isEmpty())
        setSelectedRange({std::max<qsizetype>(0, selectedRange().location - closing.size()), 0});
}

/// A reference that was just closed gets its note at the text's end, to be written next.
void NextNoteTextView::addMissingFootnote()
{
    const qsizetype caret = selectedRange().location;
    if (hasMarkedText() || !selectedRange().isEmpty())
        return;
    // Looks at the character before the caret, which is the bracket just typed. In code and tables
    // a bracket gets no note.
    const StructureLine &line = context().lines.lineAt(std::max<qsizetype>(0, caret - 1));
    if (line.kind.type == Kind::Fence || line.kind.type == Kind::Code || line.kind.isTable())
        return;
    const auto note = TextEditing::footnoteNoteParts(caret, text(), m_hasTitleLine, context().lines.structure().footnoteLines);
    if (!note)
        return;
    // Opens a fold at the end of the text before the caret moves there.
    editor().folds().unfold(text().size());
    apply({note->tail, {note->tail.range.location + note->tail.text.size(), 0}});
}

void NextNoteTextView::insertNewline()
{
    if (hasMarkedText())
        return EditorTextView::insertNewline();
    const bool isInCode = context().lines.lineAt(selectedRange().location).kind.type == Kind::Code;
    // Without a result there is nothing special to continue or end here, and an ordinary line
    // break goes in.
    if (const auto result = TextEditing::newline(selectedRange(), text(), isInCode, m_hasTitleLine))
        apply(*result);
    else
        EditorTextView::insertNewline();
}

void NextNoteTextView::insertTab()
{
    const auto item = ListContinuation::match(TextEditing::line(selectedRange().location, text()).text);
    // Only list items shift; in quotes and other text, Tab keeps its usual meaning. An item that
    // can't shift gets no tab character either.
    if (!item || item->isQuote)
        return EditorTextView::insertTab();
    if (const auto result = TextEditing::shiftItems(1, selectedRange(), text(), m_hasTitleLine))
        apply(*result);
}

void NextNoteTextView::insertBacktab()
{
    // Needs no check for an item: without a result, nothing happens.
    if (const auto result = TextEditing::shiftItems(-1, selectedRange(), text(), m_hasTitleLine))
        apply(*result);
}
