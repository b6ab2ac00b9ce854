/*
 * Puts a vertical bar into a scroll area that paints a knob alone, with one opacity deciding both
 * how it looks and whether it takes clicks. Each change of value leads to appear(), which shows
 * the knob and starts the rest timer; the timeout leads to fade(), and its animation brings the
 * opacity back to 0. Finger scrolling takes its own way, in pixels instead of steps.
 */
#include "ui/theme/KnobScroller.h"

#include "ui/text/WheelDistance.h"
#include "ui/theme/Palette.h"

#include <QAbstractScrollArea>
#include <QPainter>
#include <QStyleOptionSlider>

#include <algorithm>

namespace {

constexpr int restBeforeFading = 700; // ms
constexpr int fadingTime = 200;

} // namespace

void KnobScroller::install(QAbstractScrollArea *area, int strip)
{
    // A second call changes nothing, not even the width of the strip.
    if (qobject_cast<KnobScroller *>(area->verticalScrollBar()))
        return;
    auto *scroller = new KnobScroller(strip, area);
    if (strip > 0)
        area->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    area->setVerticalScrollBar(scroller);
    scroller->setOpacity(0); // now that it has its holder
}

KnobScroller::KnobScroller(int strip, QWidget *parent) : QScrollBar(Qt::Vertical, parent), m_strip(strip)
{
    // The content shows through.
    setAttribute(Qt::WA_OpaquePaintEvent, false);
    setAttribute(Qt::WA_NoSystemBackground);

    m_rest.setSingleShot(true);
    m_rest.setInterval(restBeforeFading);
    connect(&m_rest, &QTimer::timeout, this, &KnobScroller::fade);
    m_fading.setDuration(fadingTime);
    m_fading.setStartValue(1.0);
    m_fading.setEndValue(0.0);
    connect(&m_fading, &QVariantAnimation::valueChanged, this, [this](const QVariant &value) { setOpacity(value.toReal()); });
    connect(this, &QScrollBar::valueChanged, this, &KnobScroller::appear);
}

QSize KnobScroller::sizeHint() const
{
    const QSize usual = QScrollBar::sizeHint();
    return liesOverContent() ? usual : QSize(m_strip, usual.height());
}

void KnobScroller::appear()
{
    // Stopped first, or a running animation would go on to set its lower values over the full
    // opacity.
    m_fading.stop();
    setOpacity(1);
    m_rest.start();
}

void KnobScroller::fade()
{
    // Whoever holds it or is about to still needs it.
    if (!isSliderDown() && !underMouse())
        m_fading.start();
}

// Until the area has taken the bar over, the parent is the area itself. The cast leaves that one
// alone, or the whole list would stop answering to the mouse.
void KnobScroller::setOpacity(qreal opacity)
{
    m_opacity = opacity;
    // The scroll area keeps its bar in a widget of its own. While nothing shows there, clicks belong to the content.
    if (QWidget *holder = parentWidget(); holder && !qobject_cast<QAbstractScrollArea *>(holder))
        holder->setAttribute(Qt::WA_TransparentForMouseEvents, opacity == 0);
    update();
}

QRectF KnobScroller::knob(const QRectF &stretch)
{
    const qreal width = std::min(stretch.width(), 6.0);
    // At least as high as wide, so that the round ends fit. A stretch 10 wide and 40 high gives a
    // bar 6 wide and 36 high at its right edge.
    return {stretch.right() - width, stretch.top() + 2, width, std::max(stretch.height() - 4, width)};
}

void KnobScroller::paintEvent(QPaintEvent *)
{
    if (m_opacity == 0 || minimum() == maximum())
        return;
    QStyleOptionSlider option;
    initStyleOption(&option);
    const QRectF stretch = style()->subControlRect(QStyle::CC_ScrollBar, &option, QStyle::SC_ScrollBarSlider, this);
    if (stretch.height() <= 0)
        return;
    const QRectF bar = knob(stretch);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(m_opacity);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Palette::tertiaryLabel());
    painter.drawRoundedRect(bar, bar.width() / 2, bar.width() / 2);
}

void KnobScroller::mouseReleaseEvent(QMouseEvent *event)
{
    QScrollBar::mouseReleaseEvent(event);
    // fade() did nothing if the timer ran out during the drag, so the rest has to begin anew.
    m_rest.start();
}

void KnobScroller::leaveEvent(QEvent *event)
{
    QScrollBar::leaveEvent(event);
    // The animation starts from 1, so a knob that is already gone would flash up again.
    if (m_opacity > 0)
        m_rest.start();
}

void KnobScroller::wheelEvent(QWheelEvent *event)
{
    if (!isFromFingers(*event) || event->modifiers() != Qt::NoModifier)
        return QScrollBar::wheelEvent(event);
    const qreal distance = wheelDistance(*event);
    // A turn of direction drops the part left over. With 0.6 left, a distance of 0.7 makes 1.3:
    // one pixel is scrolled and 0.3 stays. A distance of -0.5 after that starts from -0.5 alone.
    m_pixelPart = distance * m_pixelPart < 0 ? distance : m_pixelPart + distance;
    const int whole = int(m_pixelPart), before = value();
    m_pixelPart -= whole;
    setValue(before - whole);
    // A step below one pixel counts as used, since it doesn't tell whether the end is reached.
    event->setAccepted(whole == 0 || value() != before); // at its end, what lies around it scrolls
}
