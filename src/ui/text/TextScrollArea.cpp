#include "ui/text/TextScrollArea.h"

#include "ui/text/TextSurface.h"

#include <QApplication>
#include <QScrollBar>
#include <QWheelEvent>

TextScrollArea::TextScrollArea(QWidget *parent) : QScrollArea(parent)
{
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::NoFocus); // the text has it
}

void TextScrollArea::setSurface(TextSurface *surface)
{
    m_surface = surface;
    setWidget(surface);
    surface->fitToScrollArea();
}

/// The line at the top stays there, however the text wraps now.
void TextScrollArea::resizeEvent(QResizeEvent *event)
{
    if (m_surface && event->size().width() != event->oldSize().width() && verticalScrollBar()->value() > 0) {
        TextFlow &flow = m_surface->flow();
        const qreal top = verticalScrollBar()->value() - m_surface->textOrigin().y();
        const std::optional<TextFlow::PlacedLine> line = flow.lineAt(top);
        const qsizetype offset = line ? line->range.location : 0;
        const qreal hidden = line ? (top - line->top) / std::max(1.0, line->layout->height()) : 0;
        m_surface->fitToScrollArea();
        if (const auto now = line ? flow.lineFor(offset) : std::nullopt)
            verticalScrollBar()->setValue(qRound(now->top + hidden * now->layout->height() + m_surface->textOrigin().y()));
    } else if (m_surface) {
        m_surface->fitToScrollArea();
    }
    QScrollArea::resizeEvent(event);
}

void TextScrollArea::wheelEvent(QWheelEvent *event)
{
    if (event->modifiers().testFlag(Qt::ControlModifier))
        return event->ignore();
    // X11 tells pixels that mean nothing; its angles are as fine.
    const bool inPixels = !event->pixelDelta().isNull() && QGuiApplication::platformName() != QLatin1String("xcb");
    const qreal line = 20;
    const qreal distance = inPixels ? event->pixelDelta().y() : event->angleDelta().y() / 120.0 * QApplication::wheelScrollLines() * line;
    if (distance * m_rest < 0)
        m_rest = 0;
    m_rest += distance;
    const int whole = int(m_rest);
    m_rest -= whole;
    verticalScrollBar()->setValue(verticalScrollBar()->value() - whole);
    event->accept();
}
