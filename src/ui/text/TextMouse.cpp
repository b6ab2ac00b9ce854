/*
 * Turns mouse events on a surface into selections, tool clicks and text drags. A press first goes
 * to a tool's widget, which then keeps the mouse until the release; next a tool may claim the
 * click, which runs on release; otherwise `down` starts selecting or waits on the selection for a
 * drag. `m_state` carries that choice from `press` to `move` and `release`. While selecting,
 * `selectTo` stretches `m_origin` to the pointer, and a timer repeats that while the pointer is
 * outside the visible part. A drag keeps its range and text in `m_dragged`, so that `drop` can
 * tell a move from a copy.
 */
#include "ui/text/TextMouse.h"

#include "ui/commands/CopiedData.h"
#include "ui/text/DragStart.h"
#include "ui/text/DraggedText.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QApplication>
#include <QClipboard>
#include <QDrag>
#include <QMimeData>
#include <QScrollBar>

TextMouse::TextMouse(TextSurface &surface) : m_surface(surface)
{
    m_autoScroll.setInterval(16);
    m_autoScroll.setTimerType(Qt::PreciseTimer);
    // The timer is the connection's context as well, so the connection ends with this object,
    // whose member the timer is.
    QObject::connect(&m_autoScroll, &QTimer::timeout, &m_autoScroll, [this] { scrollWhileSelecting(); });
}

void TextMouse::press(QMouseEvent &event)
{
    if (passOn(event))
        return;
    // Platforms without a primary selection don't come in here: there the middle button is ignored
    // below like any other that isn't the left.
    if (event.button() == Qt::MiddleButton && QApplication::clipboard()->supportsSelection()) {
        const QMimeData *data = copiedData(QClipboard::Selection);
        m_surface.finishComposing();
        m_surface.takeInput();
        if (data && m_surface.canRead(*data)) {
            m_surface.setSelectedRange({m_surface.caretAt(event.position()).offset, 0});
            m_surface.readSelection(*data);
        }
        return;
    }
    if (event.button() != Qt::LeftButton)
        return event.ignore();
    countClick(event);
    if (pressTool(event)) {
        m_state = State::OnTool;
        m_surface.takeInput(); // what is undone next is what was done here
    } else {
        down(event, m_clicks);
    }
}

/// Qt tells a double click, then begins anew.
void TextMouse::countClick(const QMouseEvent &event)
{
    // A click goes on with the series when it comes within the double click interval and near the
    // last one. Four quick clicks arrive as press, double click, press, double click, and count 1,
    // 2, 3, 4.
    const bool same = event.timestamp() - m_clickTime < quint64(QApplication::doubleClickInterval())
        && (event.position() - m_click).manhattanLength() < QApplication::startDragDistance();
    if (event.type() == QEvent::MouseButtonDblClick)
        m_clicks = same && m_clicks >= 3 ? m_clicks + 1 : 2;
    else
        m_clicks = same && m_clicks >= 2 ? m_clicks + 1 : 1;
    if (!same || m_clicks == 1) // not the gap that is nearest, but the character
        m_hit = m_surface.flow().characterAt(event.position() - m_surface.textOrigin()).value_or(m_surface.caretAt(event.position()).offset);
    m_click = event.position();
    m_clickTime = event.timestamp();
}

void TextMouse::down(const QMouseEvent &event, int clicks)
{
    m_surface.finishComposing();
    m_surface.m_stillSelecting = true;
    m_surface.takeInput();
    m_pointer = event.globalPosition();
    m_granularity = clicks == 1 ? SelectionGranularity::Character : clicks == 2 ? SelectionGranularity::Word : SelectionGranularity::Paragraph;
    const TextCaret place = m_surface.caretAt(event.position());
    // Extends from the anchor that is already there: the origin is empty, so the selection runs
    // from the anchor to the pointer.
    if (clicks == 1 && event.modifiers().testFlag(Qt::ShiftModifier)) {
        m_state = State::Selecting;
        m_origin = {m_surface.anchor(), 0};
        selectTo(event.position());
        return;
    }
    // The selection is left as it is for now: moving may still drag it away, and a release without
    // a drag places the caret.
    if (clicks == 1 && isOnSelection(event.position())) {
        m_state = State::OnSelection;
        return;
    }
    m_state = State::Selecting;
    if (clicks == 1) {
        m_origin = {place.offset, 0};
        m_surface.select(place.offset, place, true);
    } else {
        m_origin = m_surface.selectionRange(m_surface.clamped({m_hit, 0}), m_granularity);
        m_surface.setSelectedRange(m_origin, TextAffinity::Downstream, true);
    }
}

bool TextMouse::isOnSelection(QPointF point) const
{
    // Asks for a character, not for the nearest caret: a point with no character below it is not
    // on the selection, however near.
    const std::optional<qsizetype> hit = m_surface.flow().characterAt(point - m_surface.textOrigin());
    return hit && m_surface.selectedRange().contains(*hit);
}

void TextMouse::move(QMouseEvent &event)
{
    if (event.buttons() == Qt::NoButton)
        return m_surface.hover(event.position());
    if (passOn(event) || !event.buttons().testFlag(Qt::LeftButton))
        return;
    if (m_state == State::OnTool) {
        // A small tremor of the hand leaves it a click.
        if ((event.position() - m_toolClick.press->position()).manhattanLength() < QApplication::startDragDistance())
            return;
        // The kept press is played to `down` with its own position and count, so the selection
        // begins where the button went down. The state that `down` sets is then handled below with
        // this same move.
        const std::unique_ptr<QMouseEvent> press = std::move(m_toolClick.press);
        m_state = State::Idle;
        down(*press, m_toolClick.count);
    }
    if (m_state == State::OnSelection) {
        if (isDragStart(event.globalPosition() - m_pointer, event.timestamp() - m_clickTime)) {
            m_state = State::Idle;
            startDrag();
        }
    } else if (m_state == State::Selecting) {
        m_pointer = event.globalPosition();
        selectTo(event.position());
        const QRectF seen = m_surface.visiblePart();
        // The lower edge itself counts as outside already, which is why `scrollWhileSelecting`
        // adds 1 there.
        const bool isOutside = m_surface.scrollArea() && (event.position().y() < seen.top() || event.position().y() >= seen.bottom());
        if (!isOutside)
            m_autoScroll.stop();
        else if (!m_autoScroll.isActive())
            m_autoScroll.start();
    }
}

void TextMouse::release(QMouseEvent &event)
{
    if (passOn(event) || event.button() != Qt::LeftButton)
        return;
    m_autoScroll.stop();
    // Idle before anything else runs, so that whatever the action or the surface sets off finds no
    // gesture under way.
    const State state = std::exchange(m_state, State::Idle);
    if (state == State::OnTool) {
        m_surface.unmarkText();
        // The action is taken out of the member before it runs, so it is gone from there even
        // while it is at work.
        std::exchange(m_toolClick.action, {})();
    } else if (state == State::OnSelection) {
        // The press on the selection didn't become a drag, so it was a plain click after all.
        const TextCaret place = m_surface.caretAt(event.position());
        m_surface.select(place.offset, place);
    } else if (state == State::Selecting) {
        // The same selection once more, now that it is done.
        m_surface.select(m_surface.anchor(), m_surface.caret());
        m_surface.offerPrimarySelection();
    }
}

/// Extends the selection from what the press took to the pointer.
void TextMouse::selectTo(QPointF point)
{
    // If a double click took 4 to 9 and the pointer is at 2, the union is 2 to 9, which is then
    // widened to whole words. The word that was pressed stays selected in either direction.
    const TextCaret at = m_surface.caretAt(point);
    const TextRange between = m_origin.united({at.offset, 0});
    // Has to be set before the range, which by itself doesn't tell at which end the caret is.
    m_surface.m_nextHeadFirst = at.offset < m_origin.location;
    const TextAffinity affinity = at.upstream ? TextAffinity::Upstream : TextAffinity::Downstream;
    m_surface.setSelectedRange(m_surface.selectionRange(between, m_granularity), affinity, true);
}

/// The farther the pointer is outside, the faster.
void TextMouse::scrollWhileSelecting()
{
    const TextScrollArea *area = m_surface.scrollArea();
    if (!area || m_state != State::Selecting)
        return m_autoScroll.stop();
    // The pointer may rest while the text moves below it, so its place in the surface is worked
    // out anew at each tick.
    const QPointF pointer = m_surface.mapFromGlobal(m_pointer);
    const QRectF seen = m_surface.visiblePart();
    // Negative above the visible part, positive below it, 0 inside.
    const qreal beyond = pointer.y() < seen.top() ? pointer.y() - seen.top() : std::max(0.0, pointer.y() - seen.bottom() + 1);
    QScrollBar *bar = area->verticalScrollBar();
    // The extra pixel keeps it moving close to the edge, where a quarter of the distance rounds to
    // 0. 40 above scrolls by -11, 400 below by 61.
    bar->setValue(bar->value() + int(std::clamp(beyond / 4, -60.0, 60.0) + (beyond < 0 ? -1 : 1)));
    // Mapped once more, as the scrolling has just moved the surface.
    selectTo(m_surface.mapFromGlobal(m_pointer));
}

// Tools

/// Whether a tool has something there: it waits for the button to be let go.
bool TextMouse::pressTool(const QMouseEvent &event)
{
    const TextTool::Click click{event.position(), m_clicks, event.modifiers()};
    // Stores the tool's answer and tells in the same breath whether it is an action; an empty
    // function is a no.
    if (!m_surface.offer([&](TextTool &tool) { return bool(m_toolClick.action = tool.clickAction(click)); }))
        return false;
    // Qt's event ends with its handler, but `move` may need the press later.
    m_toolClick.press.reset(event.clone());
    m_toolClick.count = m_clicks;
    return true;
}

// The widget is chosen at the press and kept until the release, so moves reach it even when the
// pointer has left it.
bool TextMouse::passOn(const QMouseEvent &event)
{
    const bool isPress = event.type() == QEvent::MouseButtonPress || event.type() == QEvent::MouseButtonDblClick;
    if (isPress && m_surface.childAt(event.position().toPoint())) // a widget there had no use for it
        return false;
    if (isPress)
        m_surface.offer([&](TextTool &tool) { return (m_taker = tool.widgetFor({event.position(), 1, event.modifiers()})) != nullptr; });
    if (!m_taker)
        return false;
    // Held apart, since a release clears `m_taker` before the event is sent.
    QWidget *taker = m_taker;
    if (event.type() == QEvent::MouseButtonRelease)
        m_taker.clear();
    // A new event, because the widget expects the position in its own coordinates; the timestamp
    // isn't among the arguments and is set separately.
    QMouseEvent passed(event.type(), taker->mapFrom(&m_surface, event.position()), event.globalPosition(), event.button(), event.buttons(),
                       event.modifiers());
    passed.setTimestamp(event.timestamp());
    QCoreApplication::sendEvent(taker, &passed);
    return true;
}

// Dragged text

void TextMouse::startDrag()
{
    std::unique_ptr<QMimeData> data = m_surface.writeSelection();
    if (!data)
        return;
    const QPointer surface(&m_surface); // its note may be closed before the button is let go
    // Belongs to the application, not to the surface: `exec` runs an event loop in which the
    // surface may be deleted.
    auto *drag = new QDrag(qApp);
    drag->setMimeData(data.release());
    const TextRange range = m_surface.selectedRange();
    m_dragged = {range, m_surface.text().sliced(range.location, range.length)};
    // A copy is all that others may have; within the surface, `drop` moves the text.
    drag->exec(Qt::CopyAction);
    // Without the surface, no member is touched any more.
    if (!surface)
        return;
    m_dragged.reset();
    if (m_surface.isStillSelecting()) // it was dropped elsewhere
        m_surface.select(m_surface.anchor(), m_surface.caret());
}

// Has to hear of edits during the drag, or `drop` would compare and take away text at an outdated
// place.
void TextMouse::follow(const std::function<TextRange(TextRange)> &moved)
{
    if (m_dragged)
        m_dragged->range = moved(m_dragged->range);
    if (m_dropCaret)
        m_dropCaret->offset = moved({m_dropCaret->offset, 0}).location;
}

void TextMouse::setDropCaret(std::optional<TextCaret> caret)
{
    // Both the old and the new place are repainted; `toAlignedRect` rounds outwards, so no edge of
    // the caret is left behind.
    for (const auto &changed : {m_dropCaret, caret}) {
        if (changed)
            m_surface.update(m_surface.caretShape(*changed).translated(m_surface.textOrigin()).toAlignedRect());
    }
    m_dropCaret = caret;
}

void TextMouse::dragTo(QPointF point)
{
    setDropCaret(m_surface.caretAt(point));
    // Near the edge, the text comes along.
    m_surface.scrollRectToVisible({point.x(), point.y() - 24, 1, 48});
}

/// Like pasting at that place; one undo step together with taking moved text away from its old one.
void TextMouse::drop(const QMimeData &data, QPointF point, bool copies)
{
    setDropCaret({});
    m_surface.takeInput();
    const TextCaret place = m_surface.caretAt(point);
    // Another program may have rewritten its old place since: what stands there now stays.
    const bool moves = m_dragged && !copies && m_surface.text().sliced(m_dragged->range.location, m_dragged->range.length) == m_dragged->text;
    // Dropped into itself or at its own edge, the text would end up where it is: for 5 to 9, the
    // offsets 5 and 9 count too.
    if (moves && place.offset >= m_dragged->range.location && place.offset <= m_dragged->range.end())
        return;
    // The range is read when the function is called, not now, and so includes what `follow` has
    // done to it by then.
    putDragged(m_surface, data, place.offset, [this, moves] { return moves ? std::optional(m_dragged->range) : std::nullopt; });
}
