// Clicking, selecting and scrolling with the mouse.
#include "base/Characters.h"
#include "base/Lines.h"
#include "ui/commands/CopiedData.h"
#include "ui/text/DragStart.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QApplication>
#include <QClipboard>
#include <QMouseEvent>
#include <QScrollBar>

void TextSurface::mousePressEvent(QMouseEvent *event)
{
    if (passOn(*event))
        return;
    if (event->button() == Qt::MiddleButton && QApplication::clipboard()->supportsSelection()) {
        const QMimeData *data = copiedData(QClipboard::Selection);
        unmarkText();
        takeInput();
        if (data && canRead(*data)) {
            setSelectedRange({caretAt(event->position()).offset, 0});
            readSelection(*data);
        }
        return;
    }
    if (event->button() != Qt::LeftButton)
        return event->ignore();
    countClick(*event);
    if (pressTool(*event, m_mouse.clicks)) {
        m_mouse.state = Mouse::State::OnTool;
        takeInput(); // what is undone next is what was done here
    } else {
        mouseDown(event, m_mouse.clicks);
    }
}

void TextSurface::mouseDoubleClickEvent(QMouseEvent *event) { mousePressEvent(event); }

/// Qt tells a double click, then begins anew.
void TextSurface::countClick(const QMouseEvent &event)
{
    const bool same = event.timestamp() - m_mouse.clickTime < quint64(QApplication::doubleClickInterval())
        && (event.position() - m_mouse.click).manhattanLength() < QApplication::startDragDistance();
    if (event.type() == QEvent::MouseButtonDblClick)
        m_mouse.clicks = same && m_mouse.clicks >= 3 ? m_mouse.clicks + 1 : 2;
    else
        m_mouse.clicks = same && m_mouse.clicks >= 2 ? m_mouse.clicks + 1 : 1;
    if (!same || m_mouse.clicks == 1) // not the gap that is nearest, but the character
        m_mouse.hit = m_flow.characterAt(event.position() - textOrigin()).value_or(caretAt(event.position()).offset);
    m_mouse.click = event.position();
    m_mouse.clickTime = event.timestamp();
}

void TextSurface::mouseDown(QMouseEvent *event, int clicks)
{
    unmarkText();
    m_stillSelecting = true;
    takeInput();
    m_mouse.pointer = event->globalPosition();
    m_mouse.granularity = clicks == 1 ? SelectionGranularity::Character
        : clicks == 2                 ? SelectionGranularity::Word
                                      : SelectionGranularity::Paragraph;
    const TextCaret place = caretAt(event->position());
    if (clicks == 1 && event->modifiers().testFlag(Qt::ShiftModifier)) {
        m_mouse.state = Mouse::State::Selecting;
        m_mouse.origin = {anchor(), 0};
        selectTo(event->position(), true);
        return;
    }
    if (clicks == 1 && isOnSelection(event->position())) {
        m_mouse.state = Mouse::State::OnSelection;
        return;
    }
    m_mouse.state = Mouse::State::Selecting;
    if (clicks == 1) {
        m_mouse.origin = {place.offset, 0};
        select(place.offset, place, true);
    } else {
        m_mouse.origin = selectionRange(clamped({m_mouse.hit, 0}), m_mouse.granularity);
        setSelectedRange(m_mouse.origin, TextAffinity::Downstream, true);
    }
}

bool TextSurface::isOnSelection(QPointF point) const
{
    const std::optional<qsizetype> hit = m_flow.characterAt(point - textOrigin());
    return hit && m_selection.contains(*hit);
}

void TextSurface::mouseMoveEvent(QMouseEvent *event)
{
    if (event->buttons() == Qt::NoButton)
        return hover(event->position());
    if (passOn(*event) || !event->buttons().testFlag(Qt::LeftButton))
        return;
    if (m_mouse.state == Mouse::State::OnTool) {
        if ((event->position() - m_toolClick.press->position()).manhattanLength() < QApplication::startDragDistance())
            return;
        const std::unique_ptr<QMouseEvent> press = std::move(m_toolClick.press);
        m_mouse.state = Mouse::State::Idle;
        mouseDown(press.get(), m_toolClick.count);
    }
    if (m_mouse.state == Mouse::State::OnSelection) {
        if (isDragStart(event->globalPosition() - m_mouse.pointer, event->timestamp() - m_mouse.clickTime)) {
            m_mouse.state = Mouse::State::Idle;
            startDrag();
        }
    } else if (m_mouse.state == Mouse::State::Selecting) {
        m_mouse.pointer = event->globalPosition();
        selectTo(event->position(), true);
        const QRectF seen = visiblePart();
        if (scrollArea() && (event->position().y() < seen.top() || event->position().y() >= seen.bottom())) {
            if (!m_autoScroll.isActive())
                m_autoScroll.start(16, Qt::PreciseTimer, this);
        } else {
            m_autoScroll.stop();
        }
    }
}

void TextSurface::mouseReleaseEvent(QMouseEvent *event)
{
    if (passOn(*event) || event->button() != Qt::LeftButton)
        return;
    m_autoScroll.stop();
    const Mouse::State state = std::exchange(m_mouse.state, Mouse::State::Idle);
    if (state == Mouse::State::OnTool) {
        unmarkText();
        std::exchange(m_toolClick.action, {})();
    } else if (state == Mouse::State::OnSelection) {
        const TextCaret place = caretAt(event->position());
        select(place.offset, place);
    } else if (state == Mouse::State::Selecting) {
        // The same selection once more, now that it is done.
        select(anchor(), caret());
        offerPrimarySelection();
    }
}

/// Extends the selection from what the press took to the pointer.
void TextSurface::selectTo(QPointF point, bool stillSelecting)
{
    const TextCaret at = caretAt(point);
    const TextRange origin = m_mouse.origin;
    const TextRange between = origin.united({at.offset, 0});
    m_nextHeadFirst = at.offset < origin.location;
    const TextAffinity affinity = at.upstream ? TextAffinity::Upstream : TextAffinity::Downstream;
    setSelectedRange(selectionRange(between, m_mouse.granularity), affinity, stillSelecting);
}

TextRange TextSurface::selectionRange(TextRange proposed, SelectionGranularity granularity) const
{
    if (granularity == SelectionGranularity::Character)
        return proposed;
    if (granularity == SelectionGranularity::Paragraph) {
        // Without its line end: what is typed in its place shouldn't join the next one.
        const Lines::Bounds lines = Lines::paragraphBounds(text(), proposed);
        return TextRange::between(lines.start, lines.contentEnd);
    }
    const auto wordAt = [this](qsizetype offset) {
        // Behind a line's last character its last word is meant, not the line's end.
        const Lines::Bounds line = Lines::paragraphBounds(text(), {offset, 0});
        if (line.start == line.contentEnd)
            return TextRange{line.start, 0};
        return Words::range(text(), std::min(offset, line.contentEnd - 1));
    };
    const TextRange first = wordAt(proposed.location);
    return proposed.isEmpty() ? first : first.united(wordAt(proposed.end() - 1));
}

/// The farther the pointer is outside, the faster.
void TextSurface::scrollWhileDragging()
{
    const TextScrollArea *area = scrollArea();
    if (!area || m_mouse.state != Mouse::State::Selecting)
        return m_autoScroll.stop();
    const QPointF pointer = mapFromGlobal(m_mouse.pointer);
    const QRectF seen = visiblePart();
    const qreal beyond = pointer.y() < seen.top() ? pointer.y() - seen.top() : std::max(0.0, pointer.y() - seen.bottom() + 1);
    QScrollBar *bar = area->verticalScrollBar();
    bar->setValue(bar->value() + int(std::clamp(beyond / 4, -60.0, 60.0) + (beyond < 0 ? -1 : 1)));
    selectTo(mapFromGlobal(m_mouse.pointer), true);
}
