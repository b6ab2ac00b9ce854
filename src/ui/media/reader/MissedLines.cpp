#include "ui/media/reader/MissedLines.h"

#include "ui/media/reader/Leptonica.h"

#include <algorithm>

namespace {

/// What is darker is ink.
constexpr int threshold = 150;
/// With more of it the page is a photograph.
constexpr double mostInk = 0.2;
/// In parts of the page's longer side: between the strokes of a letter, and the height of a line.
constexpr double betweenStrokes = 0.011, lowest = 0.012, highest = 0.1;
/// In heights: between the letters of a line that was spaced out.
constexpr double betweenLetters = 1.6;
/// Each takes its time to read.
constexpr qsizetype most = 10;

/// The parts of a line from left to right become one.
QList<QRect> joined(QList<QRect> parts)
{
    std::ranges::sort(parts, {}, &QRect::left);
    QList<QRect> lines;
    for (const QRect &part : std::as_const(parts)) {
        const auto line = std::ranges::find_if(lines, [&part](const QRect &line) {
            const int height = std::max(line.height(), part.height());
            const int shared = std::min(line.bottom(), part.bottom()) - std::max(line.top(), part.top());
            return 2 * shared > std::min(line.height(), part.height()) && part.left() - line.right() < betweenLetters * height;
        });
        if (line != lines.end())
            *line |= part;
        else
            lines.append(part);
    }
    return lines;
}

} // namespace

QList<QRect> missedLines(const QImage &page, const QList<QRect> &read)
{
    const Leptonica::Picture grey = Leptonica::taken(page);
    const Leptonica::Picture ink(grey ? pixThresholdToBinary(grey.get(), threshold) : nullptr);
    l_float32 share = 1;
    if (!ink || pixForegroundFraction(ink.get(), &share) != 0 || share > mostInk)
        return {};
    const double length = std::max(page.width(), page.height());
    for (const QRect &line : read) {
        const std::unique_ptr<Box, void (*)(Box *)> box(boxCreate(line.x(), line.y(), line.width(), line.height()), [](Box *box) { boxDestroy(&box); });
        pixClearInRect(ink.get(), box.get());
    }
    const int gap = int(betweenStrokes * length);
    const Leptonica::Picture letters(pixCloseSafeBrick(nullptr, ink.get(), gap, gap));
    const std::unique_ptr<Boxa, void (*)(Boxa *)> found(letters ? pixConnCompBB(letters.get(), 8) : nullptr, [](Boxa *boxes) { boxaDestroy(&boxes); });
    QList<QRect> parts;
    for (l_int32 i = 0; found && i < boxaGetCount(found.get()); ++i) {
        l_int32 x = 0, y = 0, width = 0, height = 0;
        boxaGetBoxGeometry(found.get(), i, &x, &y, &width, &height);
        if (height >= lowest / 2 * length && height <= highest * length)
            parts.append({x, y, width, height});
    }
    QList<QRect> lines = joined(parts);
    lines.removeIf([length](const QRect &line) { return line.height() < lowest * length || line.width() < 1.2 * line.height(); });
    std::ranges::sort(lines, std::greater(), &QRect::height);
    return lines.first(std::min(most, lines.size()));
}
