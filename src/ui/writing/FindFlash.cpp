/*
 * Draws a frame around a range of text that closes in, rests and fades within 900 ms. show() puts
 * a child widget over the surface, follow() fits it to the text at each tick of the animation, and
 * paintEvent() works out gap and opacity from the time alone. The widget deletes itself when the
 * time is over or the text changes.
 */
#include "ui/writing/FindFlash.h"

#include "ui/text/TextSurface.h"
#include "ui/theme/Palette.h"

#include <QPainter>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int duration = 900; // ms
constexpr qreal widestGap = 10; ///< Between the text and the frame, when it appears.
constexpr qreal restingGap = 2;

/// Each line of the text once, however many pieces of it are drawn apart.
QList<QRectF> byLine(const QList<QRectF> &pieces)
{
    QList<QRectF> lines;
    for (const QRectF &piece : pieces) {
        // Pieces overlapping in height share a line: 5–18 joins 0–20, while 20–40 starts a new
        // one. Only the last line is compared, so pieces must come in text order.
        if (!lines.isEmpty() && piece.top() < lines.last().bottom() && piece.bottom() > lines.last().top())
            lines.last() |= piece;
        else
            lines.append(piece);
    }
    return lines;
}

} // namespace

void FindFlash::show(TextSurface &surface, TextRange range)
{
    // An empty range thus only removes the old frame.
    delete surface.findChild<QWidget *>(u"findFlash"_s, Qt::FindDirectChildrenOnly);
    if (!range.isEmpty())
        (new FindFlash(surface, range))->QWidget::show();
}

FindFlash::FindFlash(TextSurface &surface, TextRange range)
    : QWidget(&surface)
    , m_surface(surface)
    , m_range(range)
{
    setObjectName(u"findFlash"_s);
    setAttribute(Qt::WA_TransparentForMouseEvents);
    connect(&surface.store(), &TextStore::moved, this, [this](const TextEdit &edit) {
        if (!edit.changesText)
            return;
        m_time.stop(); // the place may be gone
        // deleteLater() waits for the event loop, and the frame mustn't be seen until then.
        hide();
        deleteLater();
    });
    connect(&m_time, &QVariantAnimation::valueChanged, this, &FindFlash::follow);
    connect(&m_time, &QVariantAnimation::finished, this, &QObject::deleteLater);
    m_time.setDuration(duration);
    m_time.setStartValue(0.0);
    m_time.setEndValue(1.0);
    m_time.start();
    follow();
}

/// The text may move meanwhile: folds open, markup shows around the caret.
void FindFlash::follow()
{
    QList<QRectF> places = byLine(m_surface.textRects(m_range));
    if (places.isEmpty()) // all of it is markup that isn't shown
        places = {m_surface.flow().caretRect({m_range.location}).translated(m_surface.textOrigin()).adjusted(-1, 0, 1, 0)};
    QRectF all;
    for (const QRectF &place : std::as_const(places))
        all |= place;
    m_places = places;
    // The widest gap and 2 more for the pen, half of whose width lies outside the frame.
    const qreal room = widestGap + 2;
    setGeometry(all.adjusted(-room, -room, room, room).toAlignedRect());
    update();
}

void FindFlash::paintEvent(QPaintEvent *)
{
    const qreal time = m_time.currentValue().toReal();
    // Closes in during the first fifth, 180 ms, and slows down: halfway through, the gap is 10 - 8
    // * 0.75 = 4.
    const qreal closing = std::min(1.0, time / 0.2);
    const qreal gap = widestGap + (restingGap - widestGap) * closing * (2 - closing);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // Begins at 0.3, is full after 126 ms, and fades from 540 ms on.
    painter.setOpacity(std::min({1.0, closing + 0.3, (1 - time) / 0.4}));
    painter.setPen(QPen(Palette::searchYellowCurrentBorder(), 2));
    // The places are in the surface's coordinates, the painter in the widget's.
    painter.translate(-pos());
    for (const QRectF &place : std::as_const(m_places))
        painter.drawRoundedRect(place.adjusted(-gap, -gap, gap, gap), 5, 5);
}
