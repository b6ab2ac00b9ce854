// What arrives from the keyboard and the input method, and the focus that brings it.
#include "base/Lines.h"
#include "ui/commands/HeldKeys.h"
#include "ui/text/TextSurface.h"

#include <QApplication>
#include <QInputMethod>
#include <QInputMethodEvent>
#include <QKeyEvent>

using namespace Qt::StringLiterals;

namespace {

/// Whether the key writes something, rather than being a command.
bool writes(const QKeyEvent &event)
{
    if (event.text().isEmpty())
        return false;
    const Qt::KeyboardModifiers held = event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
    // AltGr arrives as Ctrl+Alt on some keyboards; its characters are typed.
    if (held && (held != (Qt::ControlModifier | Qt::AltModifier) || CommandTable::ofKey(event, KeyScope::Menu)))
        return false;
    const QChar first = event.text().front();
    return first.isPrint() || first.isSurrogate() || first.category() == QChar::Other_Format || first.category() == QChar::Other_PrivateUse;
}

/// Arabic keyboards have keys that write two letters at once. Qt's own input method writes them with Ctrl held, too, and tells
/// nobody of the key: Ctrl+B would put letters into the text.
std::optional<Command> commandBehind(const QString &written)
{
    static const QHash<QString, QKeyCombination> keys{
        {u"لا"_s, Qt::Key_B}, {u"لآ"_s, Qt::SHIFT | Qt::Key_B}, {u"لأ"_s, Qt::SHIFT | Qt::Key_G}, {u"لإ"_s, Qt::SHIFT | Qt::Key_T}};
    const auto key = keys.constFind(written);
    if (key == keys.cend() || !QGuiApplication::queryKeyboardModifiers().testFlag(Qt::ControlModifier))
        return {};
    return CommandTable::ofKey(QKeyEvent(QEvent::KeyPress, key->key(), key->keyboardModifiers() | Qt::ControlModifier), KeyScope::Menu);
}

/// A key that is held down while the keyboard comes here was meant for where it was pressed: Return that opened a note, say,
/// writes nothing there.
bool ignoresRepeats = false;
/// From text to text, as from cell to cell, held keys go on.
bool comesFromText = false;

} // namespace

/// The command of a key, if somebody from the surface upwards takes it.
std::optional<Command> TextSurface::commandFor(const QKeyEvent &event)
{
    for (const KeyScope scope : {KeyScope::Text, KeyScope::Cell}) {
        const std::optional<Command> command = CommandTable::ofKey(event, scope);
        if (command && Commands::isTaken(*command, this))
            return command;
    }
    return {};
}

bool TextSurface::event(QEvent *event)
{
    switch (event->type()) {
    case QEvent::ShortcutOverride: {
        // What is typed here, and the keys of text commands, must not open a menu's item.
        auto *key = static_cast<QKeyEvent *>(event);
        if (writes(*key) || commandFor(*key) || offer([key](const TextTool &tool) { return tool.wantsKey(*key); })) {
            event->accept();
            return true;
        }
        break;
    }
    case QEvent::FocusAboutToChange: // later the input method speaks to somebody else already
        finishComposing();
        break;
    case QEvent::WindowActivate:
    case QEvent::WindowDeactivate: {
        if (event->type() == QEvent::WindowDeactivate)
            bringBackVanished();
        const bool handled = QWidget::event(event);
        // Another widget may have got the focus while the window had no keys to give.
        if (event->type() == QEvent::WindowActivate && m_hasInput && window()->focusWidget() != this)
            setHasInput(false);
        if (m_hasInput) {
            restartCaret();
            updateRange(m_selection);
            emit focusChanged();
        }
        return handled;
    }
    default:
        break;
    }
    return QWidget::event(event);
}

/// What the mouse is over may mean something else with another key held.
void TextSurface::keyReleaseEvent(QKeyEvent *event)
{
    m_vanished.clear();
    if (event->key() == Qt::Key_Control && underMouse())
        hover(mapFromGlobal(QPointF(QCursor::pos())));
    QWidget::keyReleaseEvent(event);
}

void TextSurface::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Control && underMouse())
        hover(mapFromGlobal(QPointF(QCursor::pos())));
    ignoresRepeats &= HeldKeys::isRepeat();
    if (ignoresRepeats)
        return;
    if (!hasMarkedText() && offer([event](TextTool &tool) { return tool.keyPressed(*event); }))
        return;
    const std::optional<Command> command = commandFor(*event);
    // Some input methods let keys through that they have already answered: nothing else may take them.
    if (command && hasMarkedText())
        return;
    if (command) {
        const TextRange before = m_selection;
        Commands::send(*command, this);
        if (before != m_selection)
            offerPrimarySelection();
        return;
    }
    if (!writes(*event)) {
        event->ignore();
        return;
    }
    unmarkText();
    type(event->text());
}

void TextSurface::insertNewline() { insertText(u"\n"_s); }
// A file knows no other line ends.
void TextSurface::insertLineBreak() { insertText(u"\n"_s); }
void TextSurface::insertNewlineIgnoringFieldEditor() { insertText(u"\n"_s); }
void TextSurface::insertTab() { insertText(u"\t"_s); }
void TextSurface::insertBacktab() {}

// Composing

void TextSurface::setMarkedText(const QString &text, TextRange selectedRange, std::optional<TextRange> replacementRange)
{
    const std::optional<TextRange> marked = markedRange();
    if (text.isEmpty() && !marked)
        return;
    const TextRange range = clamped(replacementRange.value_or(marked.value_or(m_selection)));
    if (!shouldChangeText(range, text))
        return;
    ++m_changing;
    m_store.setMarkedText(range, text);
    const std::optional<TextRange> now = markedRange();
    setSelectedRange(now ? selectedRange.shifted(now->location) : TextRange{range.location, 0});
    --m_changing;
    if (!now)
        m_clauses.clear();
    didChangeText();
    scrollRangeToVisible({caret().offset, 0});
}

void TextSurface::unmarkText()
{
    const std::optional<TextRange> marked = markedRange();
    if (!marked)
        return;
    m_store.unmarkText();
    stopInputMethod();
    goBehindComposed(*marked);
    updateRange(*marked);
    restartCaret();
    didChangeText();
}

/// While it was composed, the caret stood where the input method wanted it: at the clause that is being converted.
void TextSurface::goBehindComposed(TextRange composed)
{
    if (composed.contains(m_selection))
        setSelectedRange({composed.end(), 0});
}

/// The composed text is kept or gone without the input method's doing: it must not bring it once more.
void TextSurface::stopInputMethod()
{
    m_clauses.clear();
    m_composingHidesCaret = false;
    if (!std::exchange(m_isComposing, false) || QGuiApplication::focusObject() != this)
        return;
    m_ignoresInputMethod = true;
    QGuiApplication::inputMethod()->commit();
    QGuiApplication::inputMethod()->reset(); // some commit only here
    m_ignoresInputMethod = false;
}

/// Blanks behind a word are typed by themselves: they stay out of what the word is written in.
void TextSurface::typeCommitted(const QString &text)
{
    const qsizetype length = std::find_if(text.crbegin(), text.crend(), [](QChar unit) { return unit != u' '; }) - text.crbegin();
    if (length == 0 || length == text.size())
        return type(text);
    m_store.beginUndoGroup();
    type(text.chopped(length));
    type(text.last(length));
    m_store.endUndoGroup();
}

/// A click into another program's window makes some input methods take back what they were composing, shortly before the click is
/// known here. Whoever deletes it with a key has let go of that by then.
void TextSurface::bringBackVanished()
{
    constexpr int delay = 300; // ms
    const QString text = std::exchange(m_vanished, {});
    if (m_hasInput && !text.isEmpty() && !m_sinceVanished.hasExpired(delay))
        insertText(text);
}

/// Whether the input method deletes just what is selected, which it counts from the caret.
bool TextSurface::isSelectionTaken(const QInputMethodEvent &event) const
{
    const qsizetype length = convertibleWords().size();
    return length > 0 && event.replacementLength() == length && event.replacementStart() == (m_headFirst ? 0 : -length);
}

void TextSurface::inputMethodEvent(QInputMethodEvent *event)
{
    event->accept();
    if (m_ignoresInputMethod)
        return;
    if (!event->preeditString().isEmpty() || !event->commitString().isEmpty())
        m_vanished.clear();
    if (const auto command = commandBehind(event->commitString())) {
        Commands::send(*command, this);
        return;
    }
    const QString composed = withLineFeeds(event->preeditString()), committed = withLineFeeds(event->commitString());
    const bool begins = !m_isComposing;
    m_isComposing &= !composed.isEmpty();
    ignoresRepeats &= composed.isEmpty() && committed.isEmpty();
    if (committed.isEmpty() && isSelectionTaken(*event)) {
        // What comes next takes its place by itself, and keeps what it was written in.
    } else if (event->replacementLength() > 0) {
        setMarkedText({}, {});
        insertText(committed, clamped({m_selection.location + event->replacementStart(), event->replacementLength()}));
    } else if (!committed.isEmpty()) {
        typeCommitted(committed);
    }

    if (composed.isEmpty()) {
        m_composingHidesCaret = false;
        if (const auto marked = markedRange()) {
            m_vanished = m_store.view(*marked).toString();
            m_sinceVanished.start();
        }
        setMarkedText({}, {});
        return;
    }
    m_clauses.clear();
    TextRange selected{composed.size(), 0};
    m_composingHidesCaret = false;
    for (const QInputMethodEvent::Attribute &attribute : event->attributes()) {
        const TextRange range = TextRange{attribute.start, attribute.length}.intersection({0, composed.size()});
        if (attribute.type == QInputMethodEvent::Cursor) {
            selected = {std::min<qsizetype>(attribute.start, composed.size()), 0};
            m_composingHidesCaret = attribute.length == 0;
        } else if (attribute.type == QInputMethodEvent::TextFormat && !range.isEmpty()) {
            m_clauses.append({range, qvariant_cast<QTextFormat>(attribute.value).toCharFormat()});
        }
    }
    setMarkedText(composed, selected);
    m_isComposing |= begins; // only now: the edits that made room for it don't end it
}

/// What input methods are told to be selected. Text that is written for several lines would replace them all, but they know only one.
QString TextSurface::convertibleWords() const
{
    const bool isOneLine = Lines::paragraphBounds(text(), {m_selection.location, 0}).contentEnd >= m_selection.end();
    return m_selection.isEmpty() || hasMarkedText() || !isOneLine ? QString() : selectedWords();
}

QVariant TextSurface::inputMethodQuery(Qt::InputMethodQuery query) const
{
    // Input methods know nothing of what they are composing here: their text is the committed one.
    const QString words = convertibleWords();
    const TextRange own = markedRange().value_or(words.isEmpty() ? TextRange{caret().offset, 0} : m_selection);
    const Lines::Bounds line = Lines::paragraphBounds(text(), own);
    const auto before = [&] { return m_store.view(TextRange::between(line.start, own.location)).toString(); };
    const auto after = [&] { return m_store.view(TextRange::between(own.end(), std::max(own.end(), line.contentEnd))).toString(); };
    const qsizetype start = own.location - line.start, end = start + words.size();
    switch (query) {
    case Qt::ImEnabled:
        return true;
    case Qt::ImHints:
        return int(Qt::ImhMultiLine);
    case Qt::ImFont:
        return font();
    case Qt::ImCursorRectangle: // without a width it would count as none
        return caretShape(caret()).translated(textOrigin());
    case Qt::ImAnchorRectangle:
        return caretShape({anchor()}).translated(textOrigin());
    case Qt::ImSurroundingText:
        return before() + words + after();
    case Qt::ImTextBeforeCursor:
        return m_headFirst ? before() : before() + words;
    case Qt::ImTextAfterCursor:
        return m_headFirst ? words + after() : after();
    case Qt::ImCursorPosition:
        return int(m_headFirst ? start : end);
    case Qt::ImAnchorPosition:
        return int(m_headFirst ? end : start);
    case Qt::ImAbsolutePosition:
        return int(markedRange().value_or(TextRange{caret().offset, 0}).location);
    case Qt::ImCurrentSelection:
        return words;
    default:
        return QWidget::inputMethodQuery(query);
    }
}

// Focus

void TextSurface::focusInEvent(QFocusEvent *)
{
    ignoresRepeats |= !std::exchange(comesFromText, false);
    setHasInput(true);
    restartCaret();
}

void TextSurface::focusOutEvent(QFocusEvent *event)
{
    // Whatever comes to the front, nothing is composed any further here.
    finishComposing();
    const auto *next = qobject_cast<TextSurface *>(QApplication::focusWidget());
    comesFromText = next && next != this;
    const Qt::FocusReason reason = event->reason();
    if (reason != Qt::ActiveWindowFocusReason && reason != Qt::PopupFocusReason && reason != Qt::MenuBarFocusReason)
        setHasInput(false);
}
