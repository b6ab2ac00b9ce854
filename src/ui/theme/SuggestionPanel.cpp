#include "ui/theme/SuggestionPanel.h"

#include "ui/theme/ControlPainting.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/SymbolIcon.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

constexpr int rowHeight = 28;
constexpr int padding = 4;
constexpr int iconSize = 14;

} // namespace

SuggestionPanel::SuggestionPanel(QWidget *parent) : QWidget(parent)
{
    setFocusPolicy(Qt::NoFocus);
    setMouseTracking(true);
    setFont(Fonts::interface());
    hide();
}

void SuggestionPanel::offer(const QList<Suggestion> &suggestions)
{
    if (suggestions != m_suggestions)
        m_highlighted = -1;
    m_suggestions = suggestions;
    resize(width(), sizeHint().height());
    setVisible(!suggestions.isEmpty());
    raise();
    update();
}

QSize SuggestionPanel::sizeHint() const { return {200, int(m_suggestions.size()) * rowHeight + 2 * padding}; }

QRect SuggestionPanel::row(int index) const { return {padding, padding + index * rowHeight, width() - 2 * padding, rowHeight}; }

int SuggestionPanel::indexAt(const QPoint &point) const
{
    const int index = point.y() < padding ? -1 : (point.y() - padding) / rowHeight;
    return index < m_suggestions.size() ? index : -1;
}

void SuggestionPanel::highlight(int index)
{
    if (index == m_highlighted)
        return;
    m_highlighted = index;
    update();
}

void SuggestionPanel::step(int direction)
{
    const int count = int(m_suggestions.size());
    highlight((m_highlighted + 1 + direction + count + 1) % (count + 1) - 1);
}

std::optional<int> SuggestionPanel::highlighted() const
{
    return isVisible() && m_highlighted >= 0 ? std::optional(m_highlighted) : std::nullopt;
}

void SuggestionPanel::mouseMoveEvent(QMouseEvent *event) { highlight(indexAt(event->position().toPoint())); }
void SuggestionPanel::mousePressEvent(QMouseEvent *event) { event->accept(); }

void SuggestionPanel::mouseReleaseEvent(QMouseEvent *event)
{
    const int index = rect().contains(event->position().toPoint()) ? indexAt(event->position().toPoint()) : -1;
    if (event->button() == Qt::LeftButton && index >= 0)
        emit chosen(index);
}

void SuggestionPanel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    ControlPainting::box(painter, rect(), 8, Palette::raised(), Palette::rule());
    for (int index = 0; index < m_suggestions.size(); ++index) {
        const QRect place = row(index);
        if (index == m_highlighted)
            ControlPainting::box(painter, place, 5, Palette::selectedRowOf(1.6f)());
        const QRect icon(place.x() + 8, place.center().y() - iconSize / 2 + 1, iconSize, iconSize);
        SymbolIcon::paint(painter, icon, m_suggestions[index].symbol, Palette::secondaryText());
        const QRect text = place.adjusted(8 + iconSize + 6, 0, -8, 0);
        painter.setPen(Palette::text());
        painter.drawText(text, Qt::AlignVCenter | Qt::AlignLeft,
                         fontMetrics().elidedText(m_suggestions[index].text, Qt::ElideMiddle, text.width()));
    }
}
