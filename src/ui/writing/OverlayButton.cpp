/*
 * Draws a small rounded button by hand, in one of two forms: without text it shows its symbol,
 * with text the word and a downward arrow. The size hint and the painting share the same measures,
 * so they must change together.
 */
#include "ui/writing/OverlayButton.h"

#include "ui/text/TextMeasure.h"
#include "ui/theme/EditorColors.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/SymbolIcon.h"

#include <QPainter>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr int side = 24;
constexpr int arrow = 9;
constexpr int gap = 3; // between the word and its arrow

} // namespace

OverlayButton::OverlayButton(QWidget *parent)
    : QAbstractButton(parent)
{
    setFont(Fonts::interface(11, QFont::Medium));
    setFocusPolicy(Qt::NoFocus);
    // Without a cursor of its own, a child widget takes that of its parent.
    setCursor(Qt::ArrowCursor);
    hide();
}

void OverlayButton::setSymbol(const QString &name, bool isAccented)
{
    m_symbol = name;
    m_isAccented = isAccented;
    update();
}

QSize OverlayButton::sizeHint() const
{
    // The 12 are the margins of 6 at either side that painting leaves. A word 40.2 wide gives 41 +
    // 3 + 9 + 12 = 65, and painting has 41 left for it.
    return {text().isEmpty() ? side : int(std::ceil(TextMeasure::width(text(), font()))) + gap + arrow + 12, side};
}

void OverlayButton::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Palette::paper.faded(0.85f)());
    painter.drawRoundedRect(rect(), 6, 6);
    // The accent wins over the pressed state.
    const QColor color = m_isAccented ? EditorColors::accent() : isDown() ? EditorColors::text() : EditorColors::secondaryText();
    if (text().isEmpty())
        return SymbolIcon::paint(painter, QRectF(rect()).adjusted(4, 4, -4, -4), m_symbol, color);
    const QRectF word = QRectF(rect()).adjusted(6, 0, -6 - arrow - gap, 0);
    painter.setPen(color);
    painter.drawText(word, Qt::AlignCenter | Qt::TextSingleLine, fontMetrics().elidedText(text(), Qt::ElideRight, int(std::ceil(word.width()))));
    SymbolIcon::paint(painter, QRectF(word.right() + gap, (side - arrow) / 2.0, arrow, arrow), u"chevron.down"_s, color);
}
