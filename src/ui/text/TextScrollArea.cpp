/*
 * Gives the surface the size of its text and ties the scroll position to a caret instead of a
 * pixel. `rememberPlace` turns the position into `m_top` and `m_hidden` after scrolling, and `fit`
 * goes back from them when the width or a height changes. While `m_busy` is set, their own
 * scrolling isn't taken for the user's, and new heights are noted in `m_again`. Text too tall for
 * a widget is shifted inside it by a lift between 0 and `m_excess`.
 */
#include "ui/text/TextScrollArea.h"

#include "ui/text/TextSurface.h"
#include "ui/text/WheelDistance.h"

#include <QScrollBar>
#include <QWheelEvent>

#include <cmath>

TextScrollArea::TextScrollArea(QWidget *parent) : QScrollArea(parent)
{
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::NoFocus); // the text has it
}

/// A window that goes loses the keyboard first, and the text is laid out once more.
TextScrollArea::~TextScrollArea() { disconnect(m_heights); }

void TextScrollArea::setSurface(TextSurface *surface)
{
    m_surface = surface;
    setWidget(surface);
    m_heights = connect(&surface->flow(), &TextFlow::heightChanged, this, &TextScrollArea::heightChanged);
    connect(&surface->store(), &TextStore::moved, this, [this](const TextEdit &edit) {
        if (m_top && edit.changesText)
            m_top->offset = edit.moved(m_top->offset);
    });
    // `actionTriggered` comes from what the user does with the bar, not from `setValue`.
    connect(verticalScrollBar(), &QScrollBar::actionTriggered, surface, &TextSurface::tellScrolled);
    fit();
}

void TextScrollArea::heightChanged()
{
    if (m_busy)
        m_again = true;
    else
        fit();
}

void TextScrollArea::fit()
{
    if (!m_surface || m_busy)
        return;
    m_busy = true;
    const QMarginsF margins = m_surface->textMargins();
    TextFlow &flow = m_surface->flow();
    // Finding the place may lay out its line, which then has another height: rarely more than once.
    for (int round = 0; round < 4; ++round) {
        m_again = false;
        // The width comes first, as the height follows from it.
        flow.setWidth(std::max(0.0, viewport()->width() - margins.left() - margins.right()));
        const int needed = int(std::ceil(margins.top() + flow.height() + margins.bottom()));
        m_excess = std::max(0, needed - QWIDGETSIZE_MAX);
        m_surface->resize(viewport()->width(), std::max(viewport()->height(), needed - m_excess));
        m_surface->setLift(std::min(m_surface->lift(), m_excess));
        if (m_top)
            showAt(flow.caretRect(*m_top).top() + m_hidden + margins.top());
        if (!m_again)
            break;
    }
    m_busy = false;
}

/// At the upper edge: so much of the text, from its very top.
void TextScrollArea::showAt(qreal place)
{
    // At least 1, which keeps the division below from being one by 0. With a room of 1000 and an
    // excess of 500, place 750 is halfway: the lift is 250 and the bar stands at 500.
    const qreal room = std::max(1, m_surface->height() - viewport()->height());
    const int lift = int(m_excess * std::clamp(place / (room + m_excess), 0.0, 1.0));
    m_surface->setLift(lift);
    verticalScrollBar()->setValue(qRound(place) - lift);
}

void TextScrollArea::scrollTo(int y)
{
    // Here the bar's own change leads to `scrollContentsBy`, which remembers the place. Below,
    // `m_busy` holds that back, so it is done by hand.
    if (m_excess == 0)
        return verticalScrollBar()->setValue(y);
    m_busy = true;
    showAt(y + m_surface->lift());
    m_busy = false;
    rememberPlace();
}

void TextScrollArea::rememberPlace()
{
    m_busy = true;
    m_again = false;
    m_top.reset();
    const qreal top = verticalScrollBar()->value() - m_surface->textOrigin().y();
    // In the margin above the text nothing is held, so the view stays at the top when heights
    // change.
    if (top > 0) {
        m_top = m_surface->flow().caretAt({0, top});
        m_hidden = top - m_surface->flow().caretRect(*m_top).top();
    }
    m_busy = false;
    if (m_again)
        fit();
}

void TextScrollArea::scrollContentsBy(int dx, int dy)
{
    QScrollArea::scrollContentsBy(dx, dy);
    if (!m_surface || m_busy)
        return;
    const QScrollBar *bar = verticalScrollBar();
    if (m_excess > 0 && bar->isSliderDown()) // the slider's way stands for all of the text
        m_surface->setLift(int(m_excess * (bar->value() / std::max(1.0, qreal(bar->maximum())))));
    m_excess > 0 ? scrollTo(bar->value()) : rememberPlace();
}

void TextScrollArea::resizeEvent(QResizeEvent *event)
{
    fit();
    QScrollArea::resizeEvent(event);
}

void TextScrollArea::wheelEvent(QWheelEvent *event)
{
    if (event->modifiers().testFlag(Qt::ControlModifier))
        return event->ignore();
    const qreal distance = wheelDistance(*event);
    // Turning back drops the remainder. Otherwise it adds up: three times 0.4 scrolls by 1 and
    // leaves 0.2.
    if (distance * m_rest < 0)
        m_rest = 0;
    m_rest += distance;
    const int whole = int(m_rest);
    m_rest -= whole;
    verticalScrollBar()->setValue(verticalScrollBar()->value() - whole);
    if (m_surface)
        m_surface->tellScrolled();
    event->accept();
}
