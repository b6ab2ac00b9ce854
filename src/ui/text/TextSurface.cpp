/*
 * Keeps the selection, the edits and the scrolling of a text widget in step with a store that
 * holds the text and a flow that lays it out. A command is looked up in a table and runs a method;
 * an edit asks the tools, replaces in the store, sets the selection and then emits `textChanged`.
 * The store answers with `settled`, where `storeSettled` carries the selection along unless
 * `m_changing` says that the surface will place it itself. Offsets count in the store's text,
 * while points and rectangles are converted between surface and flow by `textOrigin`.
 */
#include "ui/text/TextSurface.h"

#include "base/Characters.h"
#include "ui/text/AccessibleTextSurface.h"
#include "ui/text/EchoedLetters.h"
#include "ui/text/TextScrollArea.h"

#include <QScrollBar>
#include <QStringBuilder>

#include <cmath>

using namespace Qt::StringLiterals;

TextSurface::TextSurface(TextStore &store, TextFlow &flow, QWidget *parent)
    : QWidget(parent), m_store(store), m_flow(flow)
{
    AccessibleTextSurface::install();
    EchoedLetters::keepOut();
    setAttribute(Qt::WA_InputMethodEnabled);
    setAttribute(Qt::WA_StaticContents); // what stands above doesn't change when the text grows
    // A click gives the focus only where it ends in the text: `TextMouse::down` takes it.
    setFocusPolicy(Qt::TabFocus);
    setAcceptDrops(true);
    setCursor(Qt::IBeamCursor);
    m_colors.text = palette().color(QPalette::Text);
    m_colors.selection = palette().color(QPalette::Highlight);

    // The lambda holds `this`, and the store outlives the surface, so the destructor has to
    // replace it with an empty one.
    m_store.setSelectionSource([this] { return m_selection; });
    connect(&m_store, &TextStore::settled, this, &TextSurface::storeSettled);
    connect(&m_flow, &TextFlow::damaged, this, &TextSurface::updateBand);
}

TextSurface::~TextSurface()
{
    m_store.setSelectionSource({});
}

// Selection

TextRange TextSurface::clamped(TextRange range) const
{
    // The start is brought into the text first, so it can serve as the lower bound for the end.
    // With 10 characters, {8, 5} becomes {8, 2}, {-3, 5} becomes {0, 2} and {20, 3} becomes {10,
    // 0}.
    const qsizetype start = std::clamp<qsizetype>(range.location, 0, m_store.length());
    return TextRange::between(start, std::clamp(range.end(), start, m_store.length()));
}

/// Neither end may stand inside what a reader takes for one character.
TextRange TextSurface::wholeCharacters(TextRange range) const
{
    const QString &text = m_store.text();
    const auto inside = [&text](qsizetype offset) -> std::optional<TextRange> {
        // The two ends of the text are never inside a character; leaving here also keeps both
        // lookups below within the text.
        if (offset <= 0 || offset >= text.size())
            return {};
        const char16_t before = text[offset - 1].unicode(), after = text[offset].unicode();
        // A shortcut for the common case: combining marks start at U+0300 and surrogates lie
        // higher still, so a lower unit is taken to begin a character. Only the line feed of a CR
        // LF pair is an exception.
        if (after < 0x300 && !(before == u'\r' && after == u'\n'))
            return {};
        const TextRange character = Characters::range(text, offset);
        return character.location < offset ? std::optional(character) : std::nullopt;
    };
    const auto atStart = inside(range.location);
    const qsizetype start = atStart ? atStart->location : range.location;
    // A caret moves back to the start of its character and stays empty. A real selection grows at
    // both ends instead: with CR LF at 4 and 5, {5, 0} becomes {4, 0}, but {2, 3} becomes {2, 4}.
    if (range.isEmpty())
        return {start, 0};
    const auto atEnd = inside(range.end());
    return TextRange::between(start, atEnd ? atEnd->end() : range.end());
}

TextCaret TextSurface::caret() const
{
    // With {3, 4} selected, the caret is at 3 and the anchor at 7 if the head comes first, else
    // the other way round. Without a selection both are the same place.
    return {m_headFirst ? m_selection.location : m_selection.end(), m_affinity == TextAffinity::Upstream};
}

qsizetype TextSurface::anchor() const
{
    return m_headFirst ? m_selection.end() : m_selection.location;
}

void TextSurface::setSelectedRange(TextRange range, TextAffinity affinity, bool stillSelecting)
{
    // Good for one call only: whoever wants the head at the start sets the flag just before, and
    // the next call falls back to the end.
    const bool headFirst = std::exchange(m_nextHeadFirst, false);
    const TextRange before = m_selection;
    // The end of a drag counts as a change even if the range stays the same, so that listeners
    // hear of it.
    const bool isDone = std::exchange(m_stillSelecting, stillSelecting) && !stillSelecting;
    // The exchange must stand left of the `||`: behind it, it would be skipped whenever `isDone`
    // holds, and the new affinity would be lost.
    const bool changed = std::exchange(m_affinity, affinity) != affinity || isDone;
    m_selection = wholeCharacters(clamped(range));
    m_headFirst = headFirst && !m_selection.isEmpty();
    // Each call forgets the column, so a move up or down that wants to keep it has to set it again
    // afterwards.
    m_goalX.reset();
    // What is typed after the caret was elsewhere is a step of its own.
    if (!m_changing && m_selection != before)
        m_store.breakUndo();
    // `m_textMoved` stands for an edit that `storeSettled` left unannounced because `m_changing`
    // was set; it is made known here even if the selection has the same offsets as before.
    if (changed || m_selection != before || m_textMoved)
        selectionMoved(before);
    restartCaret(); // last: markup that shows at the caret may have moved it
}

void TextSurface::selectionMoved(TextRange before)
{
    m_textMoved = false;
    if (before != m_selection && isVisible()) {
        // The old range may reach beyond a text that has become shorter since.
        const TextRange old = clamped(before);
        const auto changed = [this](qsizetype one, qsizetype other) {
            if (one != other)
                updateRange(TextRange::between(std::min(one, other), std::max(one, other)));
        };
        // Between a caret and a selection, the whole selection is repainted. Between two
        // selections, only what lies between the old and new ends is: from {2, 5} to {2, 8}, that
        // is 7 to 10. Two carets need nothing here.
        if (old.isEmpty() != m_selection.isEmpty()) {
            updateRange(old.isEmpty() ? m_selection : old);
        } else if (!old.isEmpty()) {
            changed(old.location, m_selection.location);
            changed(old.end(), m_selection.end());
        }
    }
    AccessibleTextSurface::selectionMoved(*this);
    emit selectionChanged();
}

/// The selection stays on its text, whoever edits.
void TextSurface::storeSettled(const TextEdit &edit)
{
    // An edit from elsewhere ends the composing: the store tells that first.
    const bool endsComposing = !m_changing && m_isComposing && !hasMarkedText();
    if (endsComposing)
        stopInputMethod();
    // Without a change of the text all offsets still hold, so the selection can stay as it is.
    if (!edit.changesText) {
        if (endsComposing)
            goBehindComposed(edit.range);
        return;
    }
    m_textMoved = true;
    AccessibleTextSurface::textMoved(*this, m_announced, edit);
    const auto moved = [&edit](TextRange range) {
        return TextRange::between(edit.moved(range.location), edit.moved(range.end()));
    };
    // The mouse gets the same mapping as the selection, so that places it holds during a drag
    // follow the text too.
    m_mouse->follow(moved);
    const TextRange before = std::exchange(m_selection, clamped(moved(m_selection)));
    m_headFirst = m_headFirst && !m_selection.isEmpty();
    // While the surface itself is changing the text, its own call of `setSelectedRange` places the
    // selection and announces it; doing so here as well would show a state in between.
    if (!m_changing && before != m_selection) {
        selectionMoved(before);
        restartCaret();
    }
}

// Changing the text

bool TextSurface::shouldChangeText(TextRange range, const QString &text) const
{
    // The first tool that refuses ends the asking, so those behind it don't hear of the change.
    // Without tools everything is allowed.
    const bool isAllowed = std::ranges::all_of(m_tools, [&](const auto &tool) { return tool->allowsChange(range, text); });
    // A refusal stays noted through later changes that are allowed, until `wasRefused` reads and
    // clears it.
    m_wasRefused = m_wasRefused || !isAllowed;
    return isAllowed;
}

void TextSurface::didChangeText()
{
    emit textChanged();
}

bool TextSurface::changeText(TextRange range, const QString &text, std::optional<TextRange> selection, TextStore::EditKind kind)
{
    // Composing ends before the range is clamped and the tools are asked, so it has ended even
    // when the change is then refused.
    unmarkText();
    range = clamped(range);
    if (!shouldChangeText(range, text))
        return false;
    m_store.beginUndoGroup();
    // Adds one only if a selection is given. `storeSettled` then leaves the selection alone, and
    // `setSelectedRange` doesn't break the undo step; without one, `storeSettled` moves the old
    // selection along.
    m_changing += selection.has_value();
    m_store.replace(range, text, kind, typingAttributes(range));
    if (selection)
        setSelectedRange(*selection);
    m_changing -= selection.has_value();
    m_store.endUndoGroup();
    didChangeText();
    return true;
}

void TextSurface::takeBackTrial(TextRange selection)
{
    ++m_changing; // an input method goes on composing
    m_store.endTrial(false);
    setSelectedRange(selection);
    --m_changing;
    didChangeText();
}

qsizetype TextSurface::changeTexts(const QList<TextRange> &ranges, const QString &text)
{
    unmarkText();
    qsizetype caret = m_selection.location;
    QList<TextStore::Replacement> changes;
    // Each is asked about in the text as it is, with what changes behind it in the same row.
    TextStore::Replacement asked{{m_store.length(), 0}, {}};
    // Going from last to first keeps the offsets of the ranges still to come valid for the caret
    // sum below; `prepend` puts the changes back in ascending order.
    for (auto range = ranges.crbegin(); range != ranges.crend(); ++range) {
        const auto replacement = replacementFor(*range, text);
        if (!replacement)
            continue;
        TextStore::Replacement next{*range, *replacement};
        // Changes in one row are asked about as a single one. With {6, 1} accepted and {2, 1}
        // next, the question covers {2, 5}, and its text is the new piece, the unchanged text from
        // 3 to 6 and the piece accepted before.
        if (const TextRange row = rowAround(*range); row.contains(asked.range) && !changes.isEmpty())
            next = {range->united(asked.range), *replacement % m_store.view(TextRange::between(range->end(), asked.range.location)) % asked.text};
        if (!shouldChangeText(next.range, next.text))
            continue;
        asked = next;
        changes.prepend({*range, *replacement, typingAttributes(*range)});
        // A caret behind the range shifts by the difference in length: at 10, with {4, 3} replaced
        // by two characters, it goes to 9. A caret within the range, say at 5, ends up behind the
        // new text, at 6.
        if (range->location < caret)
            caret = std::max(caret, range->end()) + replacement->size() - range->length;
    }
    m_store.beginUndoGroup();
    ++m_changing;
    m_store.replace(changes);
    setSelectedRange({caret, 0});
    --m_changing;
    m_store.endUndoGroup();
    didChangeText();
    return changes.size();
}

/// Replaces without asking, and puts the caret where it belongs in the same undo step.
void TextSurface::edit(TextRange range, const QString &text, TextStore::EditKind kind, qsizetype caret)
{
    // Composed text that is exactly what gets replaced stays marked, so that it can be committed
    // below; any other composing ends first.
    if (markedRange() != range)
        unmarkText();
    ++m_changing;
    if (markedRange() == range) {
        m_store.commitMarkedText(text);
        setSelectedRange({caret, 0});
    } else {
        m_store.beginUndoGroup();
        m_store.replace(range, text, kind, typingAttributes(range));
        setSelectedRange({caret, 0});
        m_store.endUndoGroup();
    }
    --m_changing;
}

void TextSurface::insertText(const QString &text, std::optional<TextRange> replacementRange)
{
    const std::optional<TextRange> marked = markedRange();
    const TextRange range = clamped(replacementRange.value_or(marked.value_or(m_selection)));
    if (range.isEmpty() && text.isEmpty())
        return;
    // The tools are asked before `edit`, which doesn't ask.
    if (!shouldChangeText(range, text)) {
        // The input method is done with its text: rather keep it than lose it.
        if (marked == range)
            unmarkText();
        return;
    }
    edit(range, text, TextStore::EditKind::Typing, range.location + text.size());
    didChangeText();
    // An empty range at the caret's own offset makes `scrollRangeToVisible` respect its affinity,
    // which matters where a line wraps.
    scrollRangeToVisible({caret().offset, 0});
}

void TextSurface::replay(std::optional<TextRange> (TextStore::*step)())
{
    // Composed text isn't settled yet, so undo and redo do nothing until the composing has ended.
    if (hasMarkedText())
        return;
    // Keeps `storeSettled` from announcing a selection that the step's own is about to replace.
    // The count is down again before `setSelectedRange`, which therefore also breaks the undo step
    // if the selection moves.
    ++m_changing;
    const std::optional<TextRange> selection = (m_store.*step)();
    --m_changing;
    if (!selection)
        return;
    setSelectedRange(*selection);
    didChangeText();
    scrollRangeToVisible(m_selection);
}

void TextSurface::undo() { replay(&TextStore::undo); }
void TextSurface::redo() { replay(&TextStore::redo); }

// Focus

bool TextSurface::isFocused() const
{
    const QWidget *top = window();
    return m_hasInput && (!top->isVisible() || top->testAttribute(Qt::WA_DontShowOnScreen) || top->isActiveWindow());
}

void TextSurface::setHasInput(bool has)
{
    if (m_hasInput == has)
        return;
    m_hasInput = has;
    if (!has)
        unmarkText();
    restartCaret();
    updateRange(m_selection);
    emit focusChanged();
}

void TextSurface::takeInput()
{
    // In a window that isn't active, Qt keeps note of the focus but tells nobody.
    if (auto *other = dynamic_cast<TextSurface *>(window()->focusWidget()); other && other != this)
        other->setHasInput(false);
    // Set before `setFocus`, since in an inactive window no focus event would do it.
    setHasInput(true);
    setFocus(Qt::OtherFocusReason);
}

void TextSurface::dropInput()
{
    setHasInput(false);
    clearFocus();
}

// Geometry

TextScrollArea *TextSurface::scrollArea() const
{
    const QWidget *viewport = parentWidget();
    auto *area = viewport ? qobject_cast<TextScrollArea *>(viewport->parentWidget()) : nullptr;
    // Being two levels below a scroll area isn't enough: it has to name this surface as its
    // content.
    return area && area->surface() == this ? area : nullptr;
}

void TextSurface::setTextMargins(QMarginsF margins)
{
    if (margins == m_margins)
        return;
    m_margins = margins;
    // Margins wider than the widget would give a negative width, so the flow gets zero at least.
    m_flow.setWidth(std::max(0.0, width() - m_margins.left() - m_margins.right()));
    if (TextScrollArea *area = scrollArea())
        area->fit();
    tellLayout();
    update();
}

void TextSurface::setLift(int lift)
{
    if (std::exchange(m_lift, lift) == lift)
        return;
    // The lift shifts the text without moving the widget, so the visible band is worked out anew
    // by hand. The null is fine, as `moveEvent` ignores its argument.
    moveEvent(nullptr);
    tellLayout();
    update();
}

QRectF TextSurface::visiblePart() const
{
    const QRect all = rect();
    // The viewport's rectangle in surface coordinates: with the surface at y -300 in a viewport
    // 200 high, 300 to 500 is seen.
    return scrollArea() ? all & parentWidget()->rect().translated(-pos()) : all;
}

TextCaret TextSurface::caretAt(QPointF point) const
{
    // With a top margin of 8 and a lift of 1000, the origin is at -992, so a point at y 20 is at
    // 1012 in the flow.
    return m_flow.caretAt(point - textOrigin());
}

QList<QRectF> TextSurface::textRects(TextRange range) const
{
    QList<QRectF> rects = m_flow.textRects(range);
    for (QRectF &rect : rects)
        rect.translate(textOrigin());
    return rects;
}

void TextSurface::scrollRangeToVisible(TextRange range)
{
    range = clamped(range);
    const bool atCaret = range.isEmpty() && range.location == caret().offset;
    const QRectF start = m_flow.caretRect(atCaret ? caret() : TextCaret{range.location});
    // The end is taken upstream, so a range that ends at a wrap counts as ending on the upper line
    // and doesn't pull the next one into view.
    const QRectF all = range.isEmpty() ? start : start.united(m_flow.caretRect({range.end(), true}));
    scrollRectToVisible((all.height() > visiblePart().height() ? start : all).translated(textOrigin()));
}

void TextSurface::scrollRectToVisible(const QRectF &rect)
{
    QRectF wanted = rect;
    // Goes outwards one parent at a time, with `wanted` in the coordinates of `widget`, so nested
    // scroll areas each do their part.
    for (QWidget *widget = this; widget && !widget->isWindow(); widget = widget->parentWidget()) {
        QWidget *viewport = widget->parentWidget();
        auto *area = viewport ? qobject_cast<QScrollArea *>(viewport->parentWidget()) : nullptr;
        if (area && area->widget() == widget) {
            QScrollBar *bar = area->verticalScrollBar();
            const auto scrollTo = [area, bar](int value) {
                auto *text = qobject_cast<TextScrollArea *>(area);
                text ? text->scrollTo(value) : bar->setValue(value);
            };
            if (wanted.top() < bar->value())
                scrollTo(int(std::floor(wanted.top())));
            else if (wanted.bottom() > bar->value() + viewport->height())
                scrollTo(int(std::ceil(std::min(wanted.top(), wanted.bottom() - viewport->height()))));
        }
        // The position is read after the scrolling, which may have changed it.
        wanted.translate(widget->pos());
    }
}

void TextSurface::resizeEvent(QResizeEvent *event)
{
    // The new width comes before the visible band, as it can break the lines differently.
    m_flow.setWidth(std::max(0.0, width() - m_margins.left() - m_margins.right()));
    moveEvent(nullptr);
    QWidget::resizeEvent(event);
}

void TextSurface::moveEvent(QMoveEvent *)
{
    if (!scrollArea())
        return;
    const QRectF seen = visiblePart().translated(-textOrigin());
    m_flow.setVisibleBand(seen.top(), seen.bottom());
}

// Commands

namespace {

const QHash<Command, Motion> &motions()
{
    using enum Motion::By;
    using enum Motion::Way;
    // Each entry also needs a command with the same name plus `AndModifySelection`, as for
    // `moveLeft`, because `commands` looks one up for every motion here.
    static const QHash<Command, Motion> all{
        {Command::moveLeft, {Character, Left}},
        {Command::moveRight, {Character, Right}},
        {Command::moveUp, {Line, Backward}},
        {Command::moveDown, {Line, Forward}},
        {Command::moveBackward, {Character, Backward}},
        {Command::moveForward, {Character, Forward}},
        {Command::moveWordLeft, {Word, Left}},
        {Command::moveWordRight, {Word, Right}},
        {Command::moveWordBackward, {Word, Backward}},
        {Command::moveWordForward, {Word, Forward}},
        {Command::moveToBeginningOfLine, {LineEdge, Backward}},
        {Command::moveToEndOfLine, {LineEdge, Forward}},
        {Command::moveToLeftEndOfLine, {LineEdge, Left}},
        {Command::moveToRightEndOfLine, {LineEdge, Right}},
        {Command::moveToBeginningOfParagraph, {ParagraphEdge, Backward}},
        {Command::moveToEndOfParagraph, {ParagraphEdge, Forward}},
        {Command::moveParagraphBackward, {Paragraph, Backward}},
        {Command::moveParagraphForward, {Paragraph, Forward}},
        {Command::moveToBeginningOfDocument, {Document, Backward}},
        {Command::moveToEndOfDocument, {Document, Forward}},
        {Command::pageUp, {Page, Backward}},
        {Command::pageDown, {Page, Forward}},
    };
    return all;
}

/// Each motion has a twin that selects what it goes over.
Command selecting(Command motion) { return *CommandTable::named(CommandTable::name(motion) + u"AndModifySelection"_s); }

const QHash<Command, Motion> &deletions()
{
    using enum Motion::By;
    using enum Motion::Way;
    static const QHash<Command, Motion> all{
        {Command::deleteBackward, {Character, Backward}},
        {Command::deleteForward, {Character, Forward}},
        {Command::deleteWordBackward, {Word, Backward}},
        {Command::deleteWordForward, {Word, Forward}},
        {Command::deleteToBeginningOfLine, {LineEdge, Backward}},
        {Command::deleteToEndOfLine, {LineEdge, Forward}},
        {Command::deleteToBeginningOfParagraph, {ParagraphEdge, Backward}},
        {Command::deleteToEndOfParagraph, {ParagraphEdge, Forward}},
    };
    return all;
}

} // namespace

const QHash<Command, std::function<void(TextSurface &)>> &TextSurface::commands()
{
    // Built once, at the first call, and shared by all surfaces. Pointers to virtual methods such
    // as `insertNewline` still call the override of a derived class.
    static const auto all = [] {
        QHash<Command, std::function<void(TextSurface &)>> commands{
            {Command::selectAll, &TextSurface::selectAll},
            {Command::deleteSelection, &TextSurface::deleteSelection},
            {Command::transpose, &TextSurface::transpose},
            {Command::insertNewline, &TextSurface::insertNewline},
            {Command::insertLineBreak, &TextSurface::insertLineBreak},
            {Command::insertNewlineIgnoringFieldEditor, &TextSurface::insertNewlineIgnoringFieldEditor},
            {Command::insertTab, &TextSurface::insertTab},
            {Command::insertBacktab, &TextSurface::insertBacktab},
            {Command::undo, &TextSurface::undo},
            {Command::redo, &TextSurface::redo},
            {Command::cut, &TextSurface::cut},
            {Command::copy, &TextSurface::copy},
            {Command::paste, &TextSurface::paste},
            {Command::pasteAsPlainText, &TextSurface::pasteAsPlainText},
        };
        for (const auto &[command, motion] : motions().asKeyValueRange()) {
            commands[command] = [motion](TextSurface &surface) { surface.moveCaret(motion); };
            commands[selecting(command)] = [motion](TextSurface &surface) { surface.moveCaret(motion, true); };
        }
        for (const auto &[command, motion] : deletions().asKeyValueRange())
            commands[command] = [motion](TextSurface &surface) { surface.deleteTo(motion); };
        return commands;
    }();
    return all;
}

bool TextSurface::performCommand(Command command)
{
    const auto function = commands().constFind(command);
    // False means that the surface doesn't know the command. True only says that its method ran,
    // even if that did nothing, like `undo` during composing.
    if (function == commands().cend())
        return false;
    (*function)(*this);
    return true;
}
