#include "ui/writing/Jump.h"

#include "ui/writing/FindFlash.h"
#include "ui/writing/MarkdownSurface.h"
#include "ui/text/TextScrollArea.h"

#include <QScrollBar>

#include <cmath>

Jump::Jump(MarkdownSurface &surface)
    : QObject(&surface)
    , m_surface(surface)
{
    m_scrolling.setPropertyName("value");
    m_scrolling.setDuration(250);
    m_scrolling.setEasingCurve(QEasingCurve::InOutQuad);
    connect(&m_scrolling, &QPropertyAnimation::finished, this, &Jump::arrive);
}

void Jump::to(qsizetype place)
{
    TextScrollArea *area = m_surface.scrollArea();
    if (!area)
        return m_surface.scrollRangeToVisible({place, 0});
    m_line = m_surface.lineText(place);
    m_scrolling.stop();
    m_scrolling.setTargetObject(area->verticalScrollBar());
    m_scrolling.setStartValue(area->verticalScrollBar()->value());
    m_scrolling.setEndValue(positionAtTop());
    m_scrolling.start();
}

/// How far to scroll for the line to stand at the top.
int Jump::positionAtTop() const
{
    const TextScrollArea *area = m_surface.scrollArea();
    m_surface.flow().ensureNear(m_line.location, area->viewport()->height()); // it would move again when they get their heights
    const qreal top = m_surface.flow().caretRect({m_line.location}).top() + m_surface.textOrigin().y() - TextColumn::topMargin;
    return std::clamp(int(std::floor(top)), 0, area->verticalScrollBar()->maximum());
}

void Jump::arrive()
{
    if (!m_surface.scrollArea() || m_line.end() > m_surface.text().size())
        return;
    // Lines above may have got their heights on the way.
    m_surface.scrollArea()->verticalScrollBar()->setValue(positionAtTop());
    FindFlash::show(m_surface, m_line);
}
