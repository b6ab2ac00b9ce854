/*
 * Shows rows of suggestions and keeps track of which is highlighted and which comes first in view.
 * offer() replaces the rows and shows or hides the panel; step() and the mouse then move the
 * highlight through highlight(), which scrolls it into view. Painting and the mouse share one
 * geometry, row() and its inverse indexAt(), both counted from m_firstRow. A click is only
 * reported, by chosen(). A floating panel fits its rows into the height it was given, while one
 * inside its parent takes its height from the rows.
 */
#include "ui/theme/SuggestionPanel.h"

#include "ui/desktop/WaylandDesktop.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/NamePainting.h"
#include "ui/theme/SymbolIcon.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

#include <algorithm>

namespace {

constexpr int padding = 4;
constexpr int iconSize = 14;
constexpr int levelIndent = 16;
constexpr int mostRows = 8;
constexpr qreal cornerRadius = 8;

int indent(const SuggestionPanel::Suggestion &suggestion)
{
    // On level 2 with a symbol: 2 * 16 + 14 + 6 = 52.
    return suggestion.level.value_or(0) * levelIndent + (suggestion.symbol.isEmpty() ? 0 : iconSize + 6);
}

QFont fontOf(const SuggestionPanel::Suggestion &suggestion)
{
    if (!suggestion.level)
        return Fonts::interface();
    return Fonts::interface(*suggestion.level > 1 ? 12 : 13, *suggestion.level == 0 ? QFont::DemiBold : QFont::Normal);
}

} // namespace

SuggestionPanel::SuggestionPanel(QWidget *parent, Place place)
    : QWidget(parent, place == Place::Floating ? Qt::ToolTip | Qt::FramelessWindowHint : Qt::WindowFlags())
{
    setAttribute(Qt::WA_ShowWithoutActivating);
    if (isWindow()) {
        // The window's Move events let eventFilter() bring the panel along.
        parent->window()->installEventFilter(this);
        setAttribute(Qt::WA_TranslucentBackground, WaylandDesktop::isHere()); // where no corners are cut out
    }
    setFocusPolicy(Qt::NoFocus);
    setMouseTracking(true);
    setFont(Fonts::interface());
    hide();
}

void SuggestionPanel::offer(const QList<Suggestion> &suggestions, std::optional<int> highlighted)
{
    const bool isOther = suggestions != m_suggestions;
    // value() gives an empty suggestion for -1, so that no highlight reads as an empty text.
    const QString before = m_suggestions.value(m_highlighted).text;
    // Has to come before the new rows are stored and the visibility changes, as it compares with
    // the old state. A choice lasts only while the panel is visible and the row in question has
    // the same text.
    m_isByChoice = isHighlightedByChoice() && suggestions.value(highlighted.value_or(m_highlighted)).text == before;
    m_suggestions = suggestions;
    m_alwaysHighlights = highlighted.has_value();
    // The same rows offered again, with none to highlight, leave the highlight and the scrolling
    // where the user has them.
    if (isOther || highlighted) {
        scrollTo(0);
        highlight(highlighted.value_or(-1));
    }
    if (!isWindow())
        resize(width(), sizeHint().height());
    setVisible(!suggestions.isEmpty());
    raise();
    update();
}

/// A floating panel goes where its window goes, and makes room for menus.
bool SuggestionPanel::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::Move) {
        const auto *way = static_cast<QMoveEvent *>(event);
        move(pos() + way->pos() - way->oldPos());
    } else if (event->type() == QEvent::FocusOut && static_cast<QFocusEvent *>(event)->reason() == Qt::PopupFocusReason) {
        hide();
    }
    return false;
}

void SuggestionPanel::resizeEvent(QResizeEvent *event)
{
    QWidget::resizeEvent(event);
    if (!isWindow())
        return;
    QPainterPath outline; // cut out, not see-through: where nothing composes windows, that would be black
    outline.addRoundedRect(rect(), cornerRadius, cornerRadius);
    setMask(QRegion(outline.toFillPolygon().toPolygon()));
}

// Where the rows are

int SuggestionPanel::rowHeight(const QList<Suggestion> &suggestions)
{
    // The first row speaks for all: they share one height, which the geometry relies on.
    return suggestions.isEmpty() || suggestions.first().symbol.isEmpty() ? 24 : 28;
}

int SuggestionPanel::shownRows(const QList<Suggestion> &suggestions, int mostHeight)
{
    // With a mostHeight of 100 and rows of 24, (100 - 8) / 24 gives 3. However low the panel is,
    // one row remains, but an empty list gives 0.
    return std::min({mostRows, int(suggestions.size()), std::max(1, (mostHeight - 2 * padding) / rowHeight(suggestions))});
}

QSize SuggestionPanel::sizeFor(const QList<Suggestion> &suggestions, int mostHeight)
{
    int width = 0;
    for (const Suggestion &suggestion : suggestions)
        width = std::max(width, indent(suggestion) + QFontMetrics(fontOf(suggestion)).horizontalAdvance(suggestion.text));
    // A text 100 wide gives 148, raised to 160. From 272 on, the width stays at 320 and
    // paintName() shortens what is longer.
    return {std::clamp(width + 48, 160, 320), shownRows(suggestions, mostHeight) * rowHeight(suggestions) + 2 * padding};
}

QRect SuggestionPanel::row(int index) const
{
    return {padding, padding + (index - m_firstRow) * rowHeight(), width() - 2 * padding, rowHeight()};
}

int SuggestionPanel::indexAt(const QPoint &point) const
{
    // The upper padding is tested first, because the division cuts towards zero and would count it
    // as row 0. With rows of 24, y = 30 gives (30 - 4) / 24 = 1, and the rows scrolled away are
    // added to that.
    const int index = point.y() < padding ? -1 : (point.y() - padding) / rowHeight();
    return index < shownRows() ? index + (index < 0 ? 0 : m_firstRow) : -1;
}

void SuggestionPanel::scrollTo(int firstRow)
{
    // shownRows() is never more than the number of rows, so the upper limit doesn't fall below 0,
    // as std::clamp needs.
    m_firstRow = std::clamp(firstRow, 0, int(m_suggestions.size()) - shownRows());
    update();
}

// Which one is highlighted

void SuggestionPanel::highlight(int index)
{
    m_highlighted = index;
    // Scrolls no further than needed. With 8 rows shown from 0 on, index 9 allows 2...9 and makes
    // 2 the first; going up to index 1 from a first row of 3 makes it 1.
    if (index >= 0)
        scrollTo(std::clamp(m_firstRow, index - shownRows() + 1, index));
    update();
}

void SuggestionPanel::step(int direction)
{
    const int count = int(m_suggestions.size());
    if (count == 0)
        return;
    m_isByChoice = true;
    if (m_alwaysHighlights)
        highlight((m_highlighted + direction + count) % count);
    else
        highlight((m_highlighted + 1 + direction + count + 1) % (count + 1) - 1);
}

std::optional<int> SuggestionPanel::highlighted() const
{
    return isVisible() && m_highlighted >= 0 ? std::optional(m_highlighted) : std::nullopt;
}

void SuggestionPanel::mouseMoveEvent(QMouseEvent *event)
{
    const int index = indexAt(event->position().toPoint());
    // Between the rows and the edge, the highlight goes out, unless there must always be one.
    if (index == m_highlighted || (index < 0 && m_alwaysHighlights))
        return;
    m_isByChoice = true;
    highlight(index);
}

// A press that isn't accepted would go on to the parent.
void SuggestionPanel::mousePressEvent(QMouseEvent *event) { event->accept(); }

void SuggestionPanel::mouseReleaseEvent(QMouseEvent *event)
{
    // The release also arrives here when the mouse was dragged out of the panel, and indexAt()
    // looks only at the height, so the sides need this test.
    const int index = rect().contains(event->position().toPoint()) ? indexAt(event->position().toPoint()) : -1;
    if (event->button() == Qt::LeftButton && index >= 0)
        emit chosen(index);
}

void SuggestionPanel::wheelEvent(QWheelEvent *event)
{
    m_wheel -= event->angleDelta().y();
    constexpr int perRow = 40; // three rows for a notch
    scrollTo(m_firstRow + m_wheel / perRow);
    // What is short of a row waits for the next turn, with its sign: 100 scrolls two rows and
    // leaves 20.
    m_wheel %= perRow;
    event->accept();
}

// Painting

void SuggestionPanel::paintRow(QPainter &painter, int index) const
{
    const Suggestion &suggestion = m_suggestions[index];
    const QRect place = row(index);
    if (index == m_highlighted)
        ControlPainting::box(painter, place, 5, Palette::selectedRowOf(1.6f)());
    const QRect icon(place.x() + 8, place.center().y() - iconSize / 2 + 1, iconSize, iconSize);
    SymbolIcon::paint(painter, icon, suggestion.symbol, Palette::secondaryText());
    const QRect text = place.adjusted(8 + indent(suggestion), 0, -8, 0);
    painter.setFont(fontOf(suggestion));
    painter.setPen(suggestion.level.value_or(0) > 1 ? Palette::secondaryText() : Palette::text());
    // Rows with a symbol lose their middle, so that the end of the text stays readable too.
    const Qt::TextElideMode elide = suggestion.symbol.isEmpty() ? Qt::ElideRight : Qt::ElideMiddle;
    paintName(painter, text, suggestion.text, elide);
}

void SuggestionPanel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    ControlPainting::box(painter, rect(), cornerRadius, Palette::raised(), Palette::rule());
    for (int index = m_firstRow; index < m_firstRow + shownRows(); ++index)
        paintRow(painter, index);
    const int count = int(m_suggestions.size());
    if (count <= shownRows())
        return;
    // The mark shows which share of the rows is in view. With 8 of 16 rows of 24, the height is
    // 192 and the mark 96 long; from row 4 on, it begins 48 below the padding. As a qreal, the
    // height keeps these divisions from being cut to whole pixels.
    const qreal height = shownRows() * rowHeight();
    ControlPainting::box(painter, {width() - 6.0, padding + height * m_firstRow / count, 3, height * shownRows() / count}, 1.5,
                         Palette::tertiaryLabel());
}
