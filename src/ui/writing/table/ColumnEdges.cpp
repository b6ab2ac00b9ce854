/*
 * Turns the text widths of a table's columns into the positions of their edges. Both public
 * functions first shrink the columns with `fittedTexts`, and `filling` then corrects the result by
 * the longest words and spreads what is left of the room. Widths stay without the space beside the
 * text until `edges` adds it, so each comparison with the room has to count that space separately.
 */
#include "ui/writing/table/ColumnEdges.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

constexpr qreal beside = 24;

qreal sum(const QList<qreal> &widths) { return std::accumulate(widths.begin(), widths.end(), 0.0); }

// Texts of 50 and 100 give 0, 74 and 198.
QList<qreal> edges(const QList<qreal> &texts)
{
    QList<qreal> edges{0};
    for (const qreal width : texts)
        edges.append(edges.last() + width + beside);
    return edges;
}

/// The widths of the texts, once their columns are fitted.
QList<qreal> fittedTexts(QList<qreal> texts, qreal room)
{
    const qsizetype count = texts.size();
    if (room <= 0 || sum(texts) + beside * count <= room)
        return texts;
    // With texts of 50, 300 and 600 in a room of 572, 499 are left. 50 is below a third of that
    // and stays; the others share 449 by their widths and get 149 and 299.
    qreal left = std::max(0.0, room - beside * count - 1);
    QList<qsizetype> order(count);
    std::iota(order.begin(), order.end(), 0);
    // From narrow to wide: once a column exceeds its equal share, those after it do too, so the
    // loop can end there.
    std::ranges::stable_sort(order, {}, [&texts](qsizetype column) { return texts[column]; });
    for (qsizetype i = 0; i < count; ++i) {
        if (const qreal width = texts[order[i]]; width <= left / qreal(count - i)) {
            left -= width;
            continue;
        }
        const auto wide = order.begin() + i;
        const qreal all = std::max(1.0, std::accumulate(wide, order.end(), 0.0, [&texts](qreal sum, qsizetype column) { return sum + texts[column]; }));
        std::for_each(wide, order.end(), [&](qsizetype column) { texts[column] = std::max(beside, std::floor(texts[column] * left / all)); });
        break;
    }
    return texts;
}

/// How wide the words may be that all fit, if need be less than `part`.
qreal mostOfWord(const QList<qreal> &words, qreal part, qreal room)
{
    // Words of 100 and 40 in a room of 120 give 80. A result below `part` tells the caller that
    // even breaking doesn't help.
    qreal most = std::max(part, words.isEmpty() ? 0 : std::ranges::max(words));
    const auto needed = [&] { return std::accumulate(words.begin(), words.end(), 0.0, [&](qreal sum, qreal word) { return sum + std::min(word, most); }); };
    while (most >= part && needed() > room)
        --most;
    return most;
}

} // namespace

QList<qreal> ColumnEdges::fitted(const QList<qreal> &texts, qreal room) { return edges(fittedTexts(texts, room)); }

QList<qreal> ColumnEdges::filling(const QList<qreal> &texts, QList<qreal> least, qreal part, qreal room)
{
    // `least` needs an entry for each of `texts`, as both are read by the same index.
    const qsizetype count = texts.size();
    const qreal most = mostOfWord(least, part, room - beside * count);
    if (count == 0 || most < part)
        return edges(least);
    for (qreal &width : least)
        width = std::min(width, most);
    QList<qreal> widths = fittedTexts(texts, room);
    // With widths of 50 and 250 and least ones of 80 and 100, 30 are lacking and 150 spare. The
    // second gives up a fifth of its spare, which makes 80 and 220, and the sum stays 300.
    qreal lacking = 0, spare = 0;
    for (qsizetype i = 0; i < count; ++i)
        (widths[i] < least[i] ? lacking : spare) += std::abs(widths[i] - least[i]);
    // Columns with long words take from those that have more than they need.
    for (qsizetype i = 0; i < count; ++i)
        widths[i] = widths[i] < least[i] ? least[i] : widths[i] - (widths[i] - least[i]) * std::min(1.0, lacking / std::max(spare, 1.0));
    const qreal more = std::max(0.0, room - sum(widths) - beside * count) / qreal(count);
    for (qreal &width : widths)
        width += more;
    QList<qreal> result = edges(widths);
    // Edges are rounded rather than widths, so that errors don't add up. The 0.01 keeps a sum just
    // short of a whole pixel from losing that pixel.
    for (qreal &edge : result)
        edge = std::floor(edge + 0.01);
    return result;
}
