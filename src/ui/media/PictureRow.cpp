/*
 * Works out the sizes at which the pictures of one line are shown, by arithmetic alone and without
 * any state. size() limits a single picture, and sizes() starts from those results. It then either
 * lets shareHeight() find one common height, or keeps them and shrinks the row where it is too
 * wide.
 */
#include "ui/media/PictureRow.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

constexpr qreal usualHeight = 420;
constexpr qreal greatestHeight = 4000; ///< of a picture whose width somebody chose

QList<QSize> shareHeight(const QList<PictureRow::Picture> &pictures, const QList<QSize> &shown, qreal width)
{
    QList<qreal> ratios;
    for (const PictureRow::Picture &picture : pictures)
        ratios.append(picture.size.height() > 0 ? picture.size.width() / picture.size.height() : 1);
    const qreal ratioSum = std::accumulate(ratios.begin(), ratios.end(), 0.0);
    const int lowest = std::ranges::min(shown, {}, &QSize::height).height();
    // At a common height the widths add up to that height times the sum of the ratios. Pictures of
    // 800x400 and 400x400 have the ratios 2 and 1, so a width of 600 makes them 400x200 and
    // 200x200.
    const qreal height = std::floor(std::min<qreal>(lowest, width / ratioSum));
    QList<QSize> sizes;
    for (const qreal ratio : ratios)
        sizes.append(QSize(int(ratio * height), int(height)));
    return sizes;
}

} // namespace

QSize PictureRow::size(const Picture &picture, const Room &room)
{
    const QSizeF natural = picture.size;
    if (natural.isEmpty())
        return {0, 0};
    const auto wanted = picture.width ? picture.width : room.preferred;
    qreal width = std::min({room.width, natural.width(), wanted.value_or(room.width)});
    qreal height = natural.height() * width / natural.width();
    // Without a wanted width, 1000x2000 in a room of 600 would be 1200 high, so it becomes
    // 210x420.
    if (const qreal highest = wanted ? greatestHeight : usualHeight; height > highest) {
        width = natural.width() * highest / natural.height();
        height = highest;
    }
    return {int(width), int(height)};
}

QList<QSize> PictureRow::sizes(const QList<Picture> &pictures, const Room &room, Sharing sharing)
{
    if (pictures.isEmpty())
        return {};
    QList<QSize> sizes;
    for (const Picture &picture : pictures)
        sizes.append(size(picture, room));

    const qreal width = std::max<qreal>(room.width - gap * (pictures.size() - 1), 1);
    if (pictures.size() > 1 && sharing == Sharing::Height)
        return shareHeight(pictures, sizes, width);

    // Beside a picture of fixed width, the other one looks as if the two shared their height.
    if (pictures.size() == 2 && !(pictures[0].width && pictures[1].width)) {
        // Sharing the height returns further up, so this call goes no deeper.
        const QList<Picture> free{{pictures[0].size}, {pictures[1].size}};
        const QList<QSize> shared = PictureRow::sizes(free, room, Sharing::Height);
        for (int i = 0; i < 2; ++i)
            if (!pictures[i].width)
                sizes[i] = shared[i];
    }
    const int total = std::accumulate(sizes.begin(), sizes.end(), 0, [](int sum, const QSize &size) { return sum + size.width(); });
    // Rounding down keeps the sum within the width: with 600 for a total of 900, 600x300 becomes
    // 400x200.
    if (total > width)
        for (QSize &size : sizes)
            size = QSize(int(size.width() * width / total), int(size.height() * width / total));
    return sizes;
}
