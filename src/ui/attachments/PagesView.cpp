/*
 * Shows a file's pages on a canvas that can be scrolled and zoomed, with search hits marked on
 * them. showFile() starts the opening in the background; once the pages are known, layOut() places
 * them in m_layout and sets the scroll bars. Each paint draws whatever images there are and ends
 * by asking for those that are still needed, and each image that arrives causes another paint.
 * Pages and hits are kept in canvas coordinates, and scrolled() is the way from there to the
 * viewport.
 */
#include "ui/attachments/PagesView.h"

#include "ui/media/FileThumbnail.h"
#include "ui/media/Pictures.h"
#include "ui/text/WholeSigns.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/KnobScroller.h"
#include "ui/theme/Palette.h"

#include <QFileInfo>
#include <QKeyEvent>
#include <QNativeGestureEvent>
#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>

#include <algorithm>
#include <cmath>

namespace {

// Factors on the scale that fits the window, not on the file's own size: at 1 the page is as
// PageLayout fits it.
constexpr qreal leastZoom = 0.25, mostZoom = 4;
constexpr qreal zoomOfNotch = 1.2; ///< of the wheel
constexpr int lineStep = 20;
constexpr int iconSize = 128;

/// How a place is marked. PDFs are white, pictures may be anything.
struct Marking {
    QMarginsF around;
    qreal radius;
    QColor fill, border;
    qreal width;
};

Marking marking(bool isPdf, bool isCurrent)
{
    if (isPdf)
        return {{2, 2, 2, 2}, 3, QColor::fromRgbF(1, 0.84f, 0.04f, isCurrent ? 0.56f : 0.34f),
                isCurrent ? QColor::fromRgbF(0.9f, 0.58f, 0, 0.95f) : QColor::fromRgbF(0.9f, 0.72f, 0, 0.65f), isCurrent ? 2.0 : 1.0};
    return {{3, 2, 3, 2}, 4, Palette::searchYellow.faded(isCurrent ? 0.48f : 0.28f)(),
            isCurrent ? Palette::searchYellowCurrentBorder.faded(0.95f)() : Palette::searchYellowBorder.faded(0.75f)(), isCurrent ? 2.5 : 1.5};
}

} // namespace

PagesView::PagesView(QWidget *parent) : QAbstractScrollArea(parent)
{
    setFrameShape(NoFrame);
    setFocusPolicy(Qt::StrongFocus);
    // Qt no longer clears the viewport with this, so paintEvent() has to fill all of the exposed
    // area itself.
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
    KnobScroller::install(this);
    for (QScrollBar *bar : {horizontalScrollBar(), verticalScrollBar()})
        bar->setSingleStep(lineStep);
    // The layout comes first, because scrollToHit() finds the place of a hit through the pages in
    // m_layout.
    connect(&m_images, &PageImages::opened, this, [this] {
        layOut({});
        if (m_isHitAwaited)
            scrollToHit();
    });
    connect(&m_images, &PageImages::drawn, this, [this](int page) {
        viewport()->update(m_layout.pages.value(page).translated(-scrolled()));
    });
    connect(&Pictures::shared(), &Pictures::loaded, this, [this](const QString &file) {
        if (file.isEmpty() && m_layout.pages.isEmpty())
            viewport()->update(); // the icon is there
    });
}

// Hits and the picture are cleared here, so those of the new file have to be set after this call.
// The first layOut() runs while no pages are known and empties the layout; the second follows when
// they are.
void PagesView::showFile(const QString &file)
{
    m_file = file;
    m_zoom = 1;
    m_isHitAwaited = false;
    m_picture = {};
    setHits({});
    m_images.open(file);
    layOut({});
    setAccessibleName(QFileInfo(file).fileName());
}

// As long as it isn't null, paintPage() draws this picture in place of the images from m_images.
void PagesView::setPicture(const QImage &picture)
{
    m_picture = picture;
    viewport()->update();
}

void PagesView::setHits(const QList<HitBox> &hits)
{
    m_hits = hits;
    m_currentHit = 0;
    viewport()->update();
}

void PagesView::goToHit(int index)
{
    m_currentHit = index;
    viewport()->update();
    if (m_images.isOpen())
        scrollToHit();
    else
        m_isHitAwaited = true;
}

void PagesView::scrollToHit()
{
    m_isHitAwaited = false;
    // An index without a hit gives page -1, and nothing is scrolled.
    const HitBox hit = m_hits.value(m_currentHit, {-1, {}});
    if (hit.page < 0 || hit.page >= m_layout.pages.size())
        return;
    // Puts the middle of the hit into the middle of the viewport: for a hit around (500, 2000) and
    // a viewport of 800 × 600, the bars go to 100 and 1700. Near the edges of the canvas they stop
    // at their range.
    const QPointF corner = hitRect(hit).center() - QRectF(viewport()->rect()).center();
    horizontalScrollBar()->setValue(qRound(corner.x()));
    verticalScrollBar()->setValue(qRound(corner.y()));
}

// The place is given in shares of the page. On a page of 600 × 800 at (24, 24), the place (0.5,
// 0.25) with the size 0.1 × 0.05 becomes a rectangle of 60 × 40 at (324, 224).
QRectF PagesView::hitRect(const HitBox &hit) const
{
    const QRectF page = m_layout.pages.at(hit.page), &place = hit.normalizedRect;
    return {page.x() + page.width() * place.x(), page.y() + page.height() * place.y(), page.width() * place.width(), page.height() * place.height()};
}

QPoint PagesView::scrolled() const
{
    return {horizontalScrollBar()->value(), verticalScrollBar()->value()};
}

// Lays out anew and keeps what is at `fixed`, a point in the viewport, where it is. With `fixed`
// at 100 and the bar at 324, the point 424 is halfway down a page of 800 that starts at 24. If
// that page grows to 1600, its middle is at 824 and the bar goes to 724.
void PagesView::layOut(QPointF fixed)
{
    // The place on a page, whose size changes, and how far beside it, which stays.
    const QPointF point = fixed + scrolled();
    // The old layout has to be asked before it is replaced below. In a gap this finds the page
    // beneath it, after the last page the last one, and without pages -1.
    const auto before = m_layout.between(int(point.y()), int(point.y()));
    const int page = std::min(before.first, int(m_layout.pages.size()) - 1);
    QPointF share, rest;
    if (page >= 0) {
        const QRectF old = m_layout.pages.at(page);
        // A point in a gap or margin is moved to the nearest edge of the page. The distance goes
        // into `rest`, since gaps don't grow with the zoom.
        const QPointF inside(std::clamp(point.x(), old.left(), old.right()), std::clamp(point.y(), old.top(), old.bottom()));
        share = {(inside.x() - old.x()) / old.width(), (inside.y() - old.y()) / old.height()};
        rest = point - inside;
    }

    const QList<QSizeF> &sizes = m_images.pages();
    // The size without scroll bars. With the viewport's present size, a bar that appears would
    // change the scale that made it appear.
    const QSize room = maximumViewportSize();
    const qreal fitted = sizes.isEmpty() ? 1 : m_images.isPdf() ? PageLayout::documentScale(sizes, room) : PageLayout::pictureScale(sizes.first(), room);
    m_layout = PageLayout::of(sizes, fitted * m_zoom, room);

    const QSize hidden = m_layout.canvas - viewport()->size(); // which the lower bar makes smaller
    // The ranges go before the values, which the bars would otherwise cut to the old range.
    horizontalScrollBar()->setRange(0, hidden.width());
    verticalScrollBar()->setRange(0, hidden.height());
    horizontalScrollBar()->setPageStep(room.width());
    verticalScrollBar()->setPageStep(room.height());
    if (page >= 0 && page < m_layout.pages.size()) {
        const QRectF now = m_layout.pages.at(page);
        const QPointF corner = QPointF(now.x() + share.x() * now.width(), now.y() + share.y() * now.height()) + rest - fixed;
        horizontalScrollBar()->setValue(qRound(corner.x()));
        verticalScrollBar()->setValue(qRound(corner.y()));
    } else {
        horizontalScrollBar()->setValue(hidden.width() / 2);
        verticalScrollBar()->setValue(0);
    }
    viewport()->update();
}

void PagesView::setZoom(qreal zoom, QPointF around)
{
    m_zoom = std::clamp(zoom, leastZoom, mostZoom);
    layOut(around);
}

void PagesView::resizeEvent(QResizeEvent *)
{
    // On resizing, the upper edge of the view stays at its place in the text, and sideways its
    // middle does.
    layOut({viewport()->width() / 2.0, 0});
}

void PagesView::paintEvent(QPaintEvent *event)
{
    QPainter painter(viewport());
    painter.fillRect(event->rect(), Palette::listBackground());
    if (m_images.isOpen() && m_layout.pages.isEmpty())
        return paintIcon(painter);
    painter.setRenderHints(QPainter::SmoothPixmapTransform | QPainter::Antialiasing);
    // From here on everything is painted in canvas coordinates; the icon above is painted in those
    // of the viewport.
    painter.translate(-scrolled());
    const QRect exposed = event->rect().translated(scrolled());
    const auto [first, end] = m_layout.between(exposed.top(), exposed.bottom());
    for (int page = first; page < end; ++page) {
        paintPage(painter, page);
        paintHits(painter, page);
    }
    wantImages();
}

void PagesView::paintPage(QPainter &painter, int page) const
{
    const QRectF rect = m_layout.pages.at(page);
    if (m_images.isPdf()) {
        // The line and the white paper are there before any image of the page is.
        painter.fillRect(rect.adjusted(-1, -1, 1, 1), Palette::rule());
        painter.fillRect(rect, Qt::white);
    }
    if (!m_picture.isNull())
        return painter.drawImage(rect, m_picture);
    const QList<PageImages::Image> images = m_images.images(page);
    // Maps an image of any scale onto the page. On a page of 600 × 800, an image with a whole of
    // 1200 × 1600 that covers 1200 × 800 from 400 down is drawn 600 × 400, 200 below the top.
    const auto place = [&rect](const PageImages::Image &image) {
        const qreal across = rect.width() / image.whole.width(), down = rect.height() / image.whole.height();
        return QRectF(rect.x() + image.part.x() * across, rect.y() + image.part.y() * down, image.part.width() * across, image.part.height() * down);
    };
    // What is sharp needs nothing below it: enlarging takes long.
    QRegion open = m_layout.pages.at(page) & visible();
    // The sharpest image is last in the list and drawn first. Each one before it fills only what
    // is still open.
    for (auto image = images.rbegin(); image != images.rend() && !open.isEmpty(); ++image) {
        painter.setClipRegion(open);
        painter.drawImage(place(*image), image->pixels);
        open -= place(*image).toRect();
    }
    // Hits on a picture may reach a little over its edge, so the clip must not last until they are
    // painted.
    painter.setClipping(false);
}

void PagesView::paintHits(QPainter &painter, int page) const
{
    for (int i = 0; i < m_hits.size(); ++i) {
        if (m_hits.at(i).page != page)
            continue;
        const Marking marking = ::marking(m_images.isPdf(), i == m_currentHit);
        QRectF rect = hitRect(m_hits.at(i)).marginsAdded(marking.around);
        if (m_images.isPdf())
            rect &= m_layout.pages.at(page);
        if (rect.isEmpty())
            continue;
        painter.setCompositionMode(QPainter::CompositionMode_Multiply); // the letters stay as dark as they are
        painter.setPen(Qt::NoPen);
        painter.setBrush(marking.fill);
        painter.drawRoundedRect(rect, marking.radius, marking.radius);
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
        painter.setPen(QPen(marking.border, marking.width));
        painter.setBrush(Qt::NoBrush);
        painter.drawRoundedRect(rect, marking.radius, marking.radius);
    }
}

void PagesView::paintIcon(QPainter &painter) const
{
    QRect icon(0, 0, iconSize, iconSize);
    icon.moveCenter(viewport()->rect().center());
    FileThumbnail::icon(m_file).paint(painter, icon);
    painter.setFont(Fonts::interface());
    painter.setPen(Palette::secondaryText());
    const QRect line(PageLayout::margin, icon.bottom() + 12, viewport()->width() - 2 * PageLayout::margin, 24);
    painter.drawText(line, Qt::AlignCenter, painter.fontMetrics().elidedText(WholeSigns::joined(QFileInfo(m_file).fileName()), Qt::ElideMiddle, line.width()));
}

void PagesView::wantImages()
{
    const qreal ratio = devicePixelRatioF();
    const auto view = [&](int page) {
        const QRect rect = m_layout.pages.at(page), seen = (rect & visible()).translated(-rect.topLeft());
        const QSize size = (QSizeF(rect.size()) * ratio).toSize();
        // Rounded outwards, so that no pixel at the edge of the seen part is missing, and then cut
        // to the page.
        return PageImages::View{page, size, QRectF(QPointF(seen.topLeft()) * ratio, QSizeF(seen.size()) * ratio).toAlignedRect() & QRect({}, size)};
    };
    const auto [first, end] = m_layout.between(visible().top(), visible().bottom());
    QList<PageImages::View> views;
    for (int page = first; page < end; ++page)
        views.append(view(page));
    // After the seen pages come their neighbours: with 3 and 4 on the screen, these are 5, 2 and
    // 6. Nothing of them is seen, so a large PDF page among them is only drawn coarsely.
    for (const int page : {end, first - 1, end + 1}) {
        if (page >= 0 && page < m_layout.pages.size())
            views.append(view(page));
    }
    m_images.want(views);
}

void PagesView::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Home)
        verticalScrollBar()->triggerAction(QScrollBar::SliderToMinimum);
    else if (event->key() == Qt::Key_End)
        verticalScrollBar()->triggerAction(QScrollBar::SliderToMaximum);
    else if ((event->key() == Qt::Key_Left || event->key() == Qt::Key_Right) && horizontalScrollBar()->maximum() == 0)
        event->ignore();
    else
        QAbstractScrollArea::keyPressEvent(event);
}

void PagesView::wheelEvent(QWheelEvent *event)
{
    if (!event->modifiers().testFlag(Qt::ControlModifier))
        return QAbstractScrollArea::wheelEvent(event);
    // A notch is 120, so two of them zoom by 1.2 × 1.2 = 1.44, and smaller steps of a touchpad by
    // a fraction of a notch. The place under the pointer stays.
    setZoom(m_zoom * std::pow(zoomOfNotch, event->angleDelta().y() / 120.0), event->position());
    event->accept();
}

bool PagesView::viewportEvent(QEvent *event)
{
    if (event->type() == QEvent::NativeGesture) {
        const auto *gesture = static_cast<QNativeGestureEvent *>(event);
        if (gesture->gestureType() == Qt::ZoomNativeGesture) {
            // The gesture tells the change since its last event: 0.1 makes the pages a tenth
            // larger.
            setZoom(m_zoom * (1 + gesture->value()), gesture->position());
            return true;
        }
    }
    return QAbstractScrollArea::viewportEvent(event);
}
