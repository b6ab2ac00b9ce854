/*
 * Makes a TextSurface readable and editable for screen readers. After install(), Qt creates one of
 * these objects for a surface when a reader asks for it; its methods answer from the surface's
 * text and layout, and positions handed in are clamped by range() before they reach the text. In
 * the other direction, textMoved() and selectionMoved() report changes. forget() gives a surface a
 * new identity and holds these reports back until introduce() has named it, so the two belong
 * together in that order.
 */
#include "ui/text/AccessibleTextSurface.h"

#include "base/Characters.h"

#include <QPointer>
#include <QScrollArea>
#include <QStackedWidget>

#include <memory>

using namespace Qt::StringLiterals;

namespace {

/// Whatever it tells, a reader would take it for one that it knows already, and not say what it is.
QPointer<TextSurface> notIntroduced;

} // namespace

void AccessibleTextSurface::install()
{
    // A static is initialized once, so calling install() again doesn't add a second factory.
    static const bool done = [] {
        QAccessible::installFactory([](const QString &, QObject *object) -> QAccessibleInterface * {
            if (auto *surface = qobject_cast<TextSurface *>(object))
                return new AccessibleTextSurface(surface);
            // Of a scroll area, Qt's own hands out children that have gone meanwhile, and that of a stack is read out as if it
            // were of interest.
            const bool isFrame = qobject_cast<QScrollArea *>(object) || qobject_cast<QStackedWidget *>(object);
            // Null means that this factory has nothing to offer, and Qt goes on to its own.
            return isFrame ? new QAccessibleWidget(static_cast<QWidget *>(object), QAccessible::Pane) : nullptr;
        });
        return true;
    }();
    Q_UNUSED(done);
}

AccessibleTextSurface::AccessibleTextSurface(TextSurface *surface)
    : QAccessibleWidget(surface, QAccessible::EditableText)
{
}

void AccessibleTextSurface::forget(TextSurface &surface)
{
    if (!QAccessible::isActive())
        return;
    // Drops the object Qt keeps for the surface, so that the next query has to make a new one.
    QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(QAccessible::queryAccessibleInterface(&surface)));
    // Qt gives the number that is free now to the next one, and a reader takes what has the same number for the same thing.
    const auto other = std::make_unique<QWidget>();
    // `other` takes up the number just freed. It has to be alive while the surface is asked for on
    // the next line, or the surface could get its old number back.
    QAccessible::queryAccessibleInterface(other.get());
    QAccessible::queryAccessibleInterface(&surface);
    notIntroduced = &surface;
}

void AccessibleTextSurface::introduce(TextSurface &surface, const QString &name)
{
    // The name comes before the focus event, because a reader asks for it when that event arrives.
    surface.setAccessibleName(name);
    notIntroduced.clear();
    // Only for the surface that has the keyboard: a focus event for another would send the reader
    // to the wrong place.
    if (QAccessible::isActive() && surface.isFocused()) {
        QAccessibleEvent focused(&surface, QAccessible::Focus);
        QAccessible::updateAccessibility(&focused);
    }
}

void AccessibleTextSurface::selectionMoved(TextSurface &surface)
{
    if (!QAccessible::isActive() || notIntroduced == &surface)
        return;
    const TextRange range = surface.selectedRange();
    // Two events, because the range alone doesn't tell at which of its ends the caret is.
    QAccessibleTextSelectionEvent selected(&surface, int(range.location), int(range.end()));
    QAccessible::updateAccessibility(&selected);
    QAccessibleTextCursorEvent moved(&surface, int(surface.caret().offset));
    QAccessible::updateAccessibility(&moved);
}

void AccessibleTextSurface::textMoved(TextSurface &surface, QString &announced, const TextEdit &edit)
{
    // Without a reader no copy of the text is kept. The next one starts from an empty `announced`.
    if (!QAccessible::isActive()) {
        announced.clear();
        return;
    }
    // The store already holds the new text, so what was replaced can only come from `announced`.
    // If that is empty and 3 characters at 5 are replaced, the old end 8 lies beyond it and
    // nothing is reported. A plain insertion needs no old text and is reported anyway.
    const TextRange old = edit.oldRange();
    // Right after a reader came, nobody knows what stood there.
    if (notIntroduced != &surface && (old.isEmpty() || old.end() <= announced.size())) {
        // When "cat" at 4 becomes "dog", this carries 4, "cat" from the copy and "dog" from the
        // store.
        QAccessibleTextUpdateEvent changed(&surface, int(edit.range.location), announced.mid(old.location, old.length),
                                           surface.store().view(edit.range).toString());
        QAccessible::updateAccessibility(&changed);
    }
    // A copy of its own: sharing the text would make the next edit copy it inside the store.
    announced = QString(surface.text().constData(), surface.text().size());
}

QAccessible::State AccessibleTextSurface::state() const
{
    QAccessible::State state = QAccessibleWidget::state();
    state.editable = true;
    state.multiLine = true;
    state.selectableText = true;
    state.focusable = true;
    state.focused = surface().isFocused();
    return state;
}

void *AccessibleTextSurface::interface_cast(QAccessible::InterfaceType type)
{
    // Each cast moves the pointer to the right base class. Through a void pointer Qt couldn't do
    // that itself and would call into the wrong one.
    if (type == QAccessible::TextInterface)
        return static_cast<QAccessibleTextInterface *>(this);
    if (type == QAccessible::EditableTextInterface)
        return static_cast<QAccessibleEditableTextInterface *>(this);
    return QAccessibleWidget::interface_cast(type);
}

TextRange AccessibleTextSurface::range(int start, int end) const
{
    // A negative end means the end of the text. With 10 characters, (3, -1) gives 3 to 10, (8, 20)
    // gives 8 to 10, and (6, 2) gives an empty range at 6.
    const int length = characterCount(), from = std::clamp(start, 0, length);
    return TextRange::between(from, end < 0 ? length : std::clamp(end, from, length));
}

void AccessibleTextSurface::selection(int index, int *start, int *end) const
{
    // There is only one selection; any other index gets 0 and 0.
    const TextRange selected = index == 0 ? surface().selectedRange() : TextRange{};
    *start = int(selected.location);
    *end = int(selected.end());
}

int AccessibleTextSurface::selectionCount() const { return surface().selectedRange().isEmpty() ? 0 : 1; }
// Replaces the selection there is, as the surface holds just one.
void AccessibleTextSurface::addSelection(int start, int end) { setSelection(0, start, end); }

void AccessibleTextSurface::removeSelection(int index)
{
    // Selects nothing at the caret, which thereby stays where it is.
    if (index == 0)
        setCursorPosition(cursorPosition());
}

void AccessibleTextSurface::setSelection(int index, int start, int end)
{
    if (index == 0)
        surface().setSelectedRange(range(start, end));
}

int AccessibleTextSurface::cursorPosition() const { return int(surface().caret().offset); }
void AccessibleTextSurface::setCursorPosition(int position) { surface().setSelectedRange({range(position, position).location, 0}); }
QString AccessibleTextSurface::text(int start, int end) const { return surface().store().view(range(start, end)).toString(); }

// Qt takes Japanese text up to the next space for one word.

QString AccessibleTextSurface::textAtOffset(int offset, QAccessible::TextBoundaryType type, int *start, int *end) const
{
    // Only words are found differently here; characters, lines and the rest stay with Qt.
    if (type != QAccessible::WordBoundary)
        return QAccessibleTextInterface::textAtOffset(offset, type, start, end);
    return part(Words::range(surface().text(), range(offset, offset).location), start, end);
}

QString AccessibleTextSurface::textBeforeOffset(int offset, QAccessible::TextBoundaryType type, int *start, int *end) const
{
    if (type != QAccessible::WordBoundary)
        return QAccessibleTextInterface::textBeforeOffset(offset, type, start, end);
    const TextRange word = Words::range(surface().text(), range(offset, offset).location);
    // The character before this word belongs to the previous one: for a word from 5 to 8, position
    // 4 is looked up. Before the first word there is an empty range at 0.
    return part(word.location == 0 ? TextRange{} : Words::range(surface().text(), word.location - 1), start, end);
}

QString AccessibleTextSurface::textAfterOffset(int offset, QAccessible::TextBoundaryType type, int *start, int *end) const
{
    if (type != QAccessible::WordBoundary)
        return QAccessibleTextInterface::textAfterOffset(offset, type, start, end);
    const qsizetype next = Words::range(surface().text(), range(offset, offset).location).end(), length = surface().text().size();
    // The next word is looked up where this one ends. If that is the end of the text, the answer
    // is an empty range there.
    return part(next >= length ? TextRange{length, 0} : Words::range(surface().text(), next), start, end);
}

QString AccessibleTextSurface::part(TextRange range, int *start, int *end) const
{
    *start = int(range.location);
    *end = int(range.end());
    return surface().store().view(range).toString();
}

// Counts UTF-16 units, as QString does, so a character outside the basic plane counts as two.
int AccessibleTextSurface::characterCount() const { return int(surface().text().size()); }

QRect AccessibleTextSurface::characterRect(int offset) const
{
    const TextRange character = range(offset, offset + 1);
    // Behind the last character the range is empty. Where there is no rectangle, the caret's is
    // given instead.
    const QList<QRectF> rects = surface().flow().textRects(character);
    const QRectF rect = rects.isEmpty() ? surface().flow().caretRect({character.location}) : rects.first();
    // Rounded outwards to cover the whole character: 10.4 to 18.2 becomes 10 to 19. Layout
    // coordinates become the surface's by adding the text's origin, and then the screen's.
    const QRect placed = rect.translated(surface().textOrigin()).toAlignedRect();
    return {surface().mapToGlobal(placed.topLeft()), placed.size()};
}

int AccessibleTextSurface::offsetAtPoint(const QPoint &point) const
{
    // The way of characterRect() backwards. Where no character is found the answer is -1.
    const QPointF place = QPointF(surface().mapFromGlobal(point)) - surface().textOrigin();
    return int(surface().flow().characterAt(place).value_or(-1));
}

void AccessibleTextSurface::scrollToSubstring(int start, int end) { surface().scrollRangeToVisible(range(start, end)); }

QString AccessibleTextSurface::attributes(int offset, int *start, int *end) const
{
    *start = *end = offset;
    const std::optional<TextFlow::PlacedLine> line = surface().flow().lineFor(range(offset, offset).location);
    if (!line)
        return {};
    // Runs count from the start of the line's range. If that is 100, offset 107 is looked up as 7,
    // and a run from 5 to 12 is reported as 105 to 112.
    for (const StyledParagraph::Run &run : line->layout->paragraph().runs()) {
        if (!run.range.contains(offset - line->range.location))
            continue;
        *start = int(run.range.location + line->range.location);
        *end = int(run.range.end() + line->range.location);
        const QFont &font = run.style.font;
        return u"font-family:\"%1\";font-size:%2px;font-weight:%3;font-style:%4;"_s.arg(font.family()).arg(font.pixelSize())
            .arg(font.weight()).arg(font.italic() ? u"italic"_s : u"normal"_s);
    }
    return {};
}

// Deleting is replacing with nothing, and inserting is replacing an empty range, so all edits by a
// reader take the one path through replaceText().
void AccessibleTextSurface::deleteText(int start, int end) { replaceText(start, end, {}); }
void AccessibleTextSurface::insertText(int offset, const QString &text) { replaceText(offset, offset, text); }

void AccessibleTextSurface::replaceText(int start, int end, const QString &text)
{
    const TextRange replaced = range(start, end);
    // The caret goes behind the new text: replacing 4 to 7 with "horse" puts it at 9.
    surface().changeText(replaced, text, TextRange{replaced.location + text.size(), 0});
}
