/*
 * Finds where a note's lines stand in the laid-out text and clicks on them. Lines are matched to
 * frames by their offsets in the text, and places in the text become places in the view by adding
 * the text's origin.
 */
#include "diagnostics/sweeps/SweptNote.h"

#include <QCoreApplication>

#include <cmath>

bool SweptNote::isText(const StructureLine &line) const
{
    return !line.kind.isTable() && !context().blocks.at(line.start);
}

QList<int> SweptNote::tops()
{
    QList<int> tops(lines().size(), -1);
    view().flow().ensureAll();
    // Walks lines and frames side by side, which needs the frames in ascending order. With lines
    // at 0, 5 and 9 and frames at 0 and 9, the second entry stays -1.
    view().flow().visitFrames([&, next = lines().begin()](TextRange line, qreal top, qreal) mutable {
        while (next->start < line.location)
            ++next;
        tops[next - lines().begin()] = qRound(top);
    });
    tops.append(qRound(view().flow().height()));
    return tops;
}

std::optional<QPointF> SweptNote::point(const StructureLine &line, Place place)
{
    const auto marker = context().reveal.syntax(line).marker;
    // Clipped to the content's end, so that a marker can't push the start beyond a short line.
    const qsizetype textStart = std::min(line.start + (marker ? marker->length : 0), line.contentEnd());
    TextFlow &flow = view().flow();
    if (!flow.frameFor(line.start))
        return {};
    const QRectF start = flow.caretRect({textStart}), end = flow.caretRect({line.contentEnd()});
    if (place == Place::End)
        return QPointF(end.left() + 4, end.center().y());
    const bool isOneLine = std::abs(start.center().y() - end.center().y()) < 1;
    // In a wrapped line the two carets stand in different rows and their mean says nothing about
    // the first, so a fixed distance from the start is taken.
    const qreal middle = isOneLine ? (start.left() + end.left()) / 2 : start.left() + 24;
    return QPointF(place == Place::Start ? start.left() + 1 : middle, start.center().y());
}

bool SweptNote::click(const StructureLine &line, Place place)
{
    const auto target = point(line, place);
    if (!target)
        return false;
    view().scrollRectToVisible({0, target->y() + view().textOrigin().y() - 100, 10, 200});
    QCoreApplication::processEvents(); // buttons over the text come to their places
    // Computed again, because the scrolling and the events before may have moved the text.
    clickAt(point(line, place).value() + view().textOrigin());
    return true;
}
