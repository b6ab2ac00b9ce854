/*
 * Computes where pages lie on a canvas and at which scale they fit a window. A caller picks a
 * scale with pictureScale() or documentScale(), hands it to of(), and then asks the result with
 * between() which pages to paint.
 */
#include "ui/attachments/PageLayout.h"

#include <algorithm>

namespace {

constexpr int gap = 16;
/// Narrower windows don't make pages smaller.
constexpr int leastRoom = 320;
/// From this height on, in widths, a picture is tall.
constexpr qreal tall = 1.8;

int room(int length) { return std::max(length - 2 * PageLayout::margin, leastRoom); }

} // namespace

PageLayout PageLayout::of(const QList<QSizeF> &sizes, qreal scale, const QSize &viewport)
{
    PageLayout layout;
    QSize content;
    for (const QSizeF &size : sizes) {
        const QSize page = (size * scale).toSize().expandedTo({1, 1});
        const int top = layout.pages.isEmpty() ? 0 : content.height() + gap;
        layout.pages.append({{0, top}, page});
        content = {std::max(content.width(), page.width()), top + page.height()};
    }
    layout.canvas = (content + QSize(2 * margin, 2 * margin)).expandedTo(viewport);
    // Two pages of 100 × 200 are 416 high with the gap. In a viewport of 300 × 600 the first one
    // stands at (100, 92).
    const int top = qRound((layout.canvas.height() - content.height()) / 2.0);
    for (QRect &page : layout.pages)
        page.translate(qRound((layout.canvas.width() - page.width()) / 2.0), top);
    return layout;
}

qreal PageLayout::pictureScale(const QSizeF &picture, const QSize &viewport)
{
    const qreal width = room(viewport.width()) / picture.width(), height = room(viewport.height()) / picture.height();
    return std::min(picture.height() > tall * picture.width() ? width : std::min(width, height), 1.0);
}

qreal PageLayout::documentScale(const QList<QSizeF> &pages, const QSize &viewport)
{
    qreal widest = 1;
    for (const QSizeF &page : pages)
        widest = std::max(widest, page.width());
    return room(viewport.width()) / widest;
}

PageLayout::Pages PageLayout::between(int top, int bottom) const
{
    // Both searches rely on the pages being sorted from top to bottom. A stretch inside a gap
    // gives an empty range that starts at the page below it; beyond the last page, both ends are
    // the number of pages.
    const auto first = std::ranges::partition_point(pages, [&](const QRect &page) { return page.bottom() < top; });
    const auto end = std::partition_point(first, pages.end(), [&](const QRect &page) { return page.top() <= bottom; });
    return {int(first - pages.begin()), int(end - pages.begin())};
}
