/*
 * Fits the margins of a text to its scroll area and scrolls places in the text into view with some
 * room around them. Margins are set anew when a style is given and when the surface or its parent
 * is resized, which an event filter on both reports. Without a scroll area neither does anything,
 * and scrollTo() returns false.
 */
#include "ui/writing/TextColumn.h"

#include "ui/writing/EditorStyle.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QEvent>

#include <cmath>

TextColumn::TextColumn(TextSurface &surface) : m_surface(surface)
{
    surface.installEventFilter(this);
}

void TextColumn::fit(const EditorStyle &style)
{
    // Only the address is kept and read again at each resize, so the style must live until another
    // is given.
    m_style = &style;
    fit();
}

qreal TextColumn::visibleHeight() const
{
    const TextScrollArea *area = m_surface.scrollArea();
    return area ? area->viewport()->height() : 0;
}

void TextColumn::fit()
{
    const TextScrollArea *area = m_surface.scrollArea();
    if (!area || !m_style)
        return;
    QMarginsF margins = m_style->margins(area->viewport()->width(), topMargin);
    // Leaves so much room that the last line can be scrolled up to just below the top margin. With
    // a height of 600, a top margin of 40 and lines of 24, that is 536.
    margins.setBottom(std::max(topMargin, std::floor(visibleHeight() - topMargin - m_style->lineHeight)));
    m_surface.setTextMargins(margins);
}

/// The room below the text depends on the height of the window, which doesn't change the surface's own size.
bool TextColumn::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Resize)
        fit();
    // The height that counts is that of the parent, so each new parent has to be watched too.
    if (watched == &m_surface && event->type() == QEvent::ParentChange && m_surface.parentWidget())
        m_surface.parentWidget()->installEventFilter(this);
    return QObject::eventFilter(watched, event);
}

bool TextColumn::scrollTo(TextRange range)
{
    const qreal visible = visibleHeight();
    if (visible <= 0)
        return false;
    TextFlow &flow = m_surface.flow();
    flow.ensureNear(range.location, visible); // lines that change their height later would push the place out of sight again
    const TextCaret caret = m_surface.caret();
    const auto line = [&](qsizetype offset) {
        // At the caret's own offset the caret itself is used, with all it holds; another offset is
        // kept within the text.
        const TextCaret place = offset == caret.offset ? caret : TextCaret{std::clamp<qsizetype>(offset, 0, m_surface.text().size())};
        return flow.caretRect(place).translated(m_surface.textOrigin());
    };
    // A view 600 high leaves 96 below, one 200 high only 50.
    const qreal below = std::min(96.0, std::floor(visible / 4));
    const qreal above = std::min(topMargin, std::floor(visible / 8));
    const QRectF start = line(range.location);
    const QRectF all = start.united(line(range.end()));
    // What doesn't fit with its room shows its first line.
    const QRectF wanted = all.height() + above + below > visible ? start : all;
    // Starting at the visible left edge and 1 wide, the target causes no sideways scrolling.
    const QRectF target(m_surface.visiblePart().left(), wanted.top() - above, 1, wanted.height() + above + below);
    const QMarginsF margins = m_surface.textMargins();
    // The text with its margins, beyond which the target is cut off.
    const QRectF whole(0, m_surface.textOrigin().y() - margins.top(), m_surface.width(), margins.top() + flow.height() + margins.bottom());
    m_surface.scrollRectToVisible(target.intersected(whole.united(m_surface.rect())));
    return true;
}
