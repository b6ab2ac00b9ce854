// What passes between the surface and the tools over it.
#include "ui/text/TextSurface.h"

#include <QContextMenuEvent>
#include <QCoreApplication>
#include <QMenu>
#include <QMouseEvent>

void TextSurface::addTool(std::unique_ptr<TextTool> tool)
{
    // Connected once, with the first tool: `tell` goes through the whole list, so later tools are
    // reached by the same connections.
    if (m_tools.empty()) {
        setMouseTracking(true);
        connect(this, &TextSurface::textChanged, this, [this] { tell(&TextTool::textChanged); });
        connect(this, &TextSurface::selectionChanged, this, [this] { tell(&TextTool::selectionChanged); });
        connect(this, &TextSurface::focusChanged, this, [this] { tell(&TextTool::focusChanged); });
        connect(&m_flow, &TextFlow::damaged, this, &TextSurface::tellLayout);
    }
    m_tools.push_back(std::move(tool));
    // Only after the tool is in the list: with an empty one this returns at once, and the first
    // tool wouldn't be told.
    tellLayout();
}

QList<CommandTarget *> TextSurface::helpers() const
{
    QList<CommandTarget *> tools;
    for (const auto &tool : m_tools)
        tools.append(tool.get());
    return tools;
}

void TextSurface::tell(void (TextTool::*event)())
{
    for (const auto &tool : m_tools)
        (tool.get()->*event)();
}

/// Later in the turn: this may be the middle of a layout, or of painting.
void TextSurface::tellLayout()
{
    // `exchange` returns the old value: of three calls in one turn, the first queues the message
    // and the other two return here.
    if (m_tools.empty() || std::exchange(m_layoutIsNews, true))
        return;
    QMetaObject::invokeMethod(this, [this] {
        // Cleared before the tools are told, so that a layout they cause themselves queues another
        // round.
        m_layoutIsNews = false;
        tell(&TextTool::laidOut);
    }, Qt::QueuedConnection);
}

void TextSurface::type(const QString &text)
{
    if (!offer([&text](TextTool &tool) { return tool.typed(text); }))
        insertText(text);
}

void TextSurface::hover(QPointF point)
{
    std::optional<Qt::CursorShape> shape;
    // `shape` holds the answer of the tool asked last; when none takes the point it is empty, and
    // the I-beam stands.
    offer([&](TextTool &tool) { return (shape = tool.cursorAt(point)).has_value(); });
    if (const Qt::CursorShape now = shape.value_or(Qt::IBeamCursor); cursor().shape() != now)
        setCursor(now);
    for (const auto &tool : m_tools)
        tool->hovered(point);
}

void TextSurface::leaveEvent(QEvent *event)
{
    tell(&TextTool::hoverEnded);
    QWidget::leaveEvent(event);
}

void TextSurface::hideEvent(QHideEvent *event)
{
    // A spontaneous event comes from the window system, as when the window is minimised: tools
    // aren't told, and menus stay open.
    if (!event->spontaneous()) {
        tell(&TextTool::hidden);
        // Another note may come in front below an open menu, which would go on changing this one.
        for (QMenu *menu : findChildren<QMenu *>())
            menu->close();
    }
    QWidget::hideEvent(event);
}

bool TextSurface::passOn(const QContextMenuEvent &event)
{
    QWidget *taker = nullptr;
    // A menu asked for by key is no click at a place, so no tool is asked.
    if (event.reason() != QContextMenuEvent::Mouse
        || !offer([&](TextTool &tool) { return (taker = tool.widgetFor({event.pos(), 1, event.modifiers()})) != nullptr; }))
        return false;
    // The widget counts positions from its own corner; the global one stays.
    QContextMenuEvent passed(event.reason(), taker->mapFrom(this, event.pos()), event.globalPos(), event.modifiers());
    QCoreApplication::sendEvent(taker, &passed);
    return true;
}
