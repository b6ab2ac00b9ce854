/*
 * Finds what lies under a point by looking up the line at its height and comparing the point with
 * the rectangles of what that line draws. For marks, Marked pairs the placed line with its
 * painter, cast to the wanted mark type, and restates the point from the line's own corner. An
 * offset found inside one line's layout has to be moved by that line's start before it counts in
 * the whole text. Nothing is kept between calls, and a miss comes back as an empty optional.
 */
#include "ui/writing/HitTests.h"

#include "ui/writing/LineDrawing.h"
#include "ui/writing/LineMarks.h"
#include "ui/text/TextMeasure.h"

#include <cmath>

namespace {

/// A line at a height, if it has marks of that kind.
template <typename Marks>
struct Marked {
    std::optional<TextFlow::PlacedLine> line;
    const Marks *marks = nullptr;
    QPointF point; ///< from the corner that marks count from

    Marked(TextFlow &flow, QPointF at)
        : line(flow.lineAt(at.y()))
    {
        if (!line)
            return;
        // The cast gives null when the line's painter is of another type, which makes the whole
        // object false; a true one therefore has both a line and marks to dereference.
        marks = dynamic_cast<const Marks *>(line->painter());
        // Marks are laid out as if lines read from left to right, so the point is mirrored instead
        // of them: in a container 600 wide, x 590 on a right-to-left line becomes 10.
        point = {line->layout->isRightToLeft() ? line->layout->containerWidth() - at.x() : at.x(), at.y() - line->top};
    }
    explicit operator bool() const { return marks; }
};

} // namespace

std::optional<qsizetype> HitTests::footnoteMark(const LineLayout &layout, QPointF point)
{
    const qsizetype i = layout.lineIndexAt(point);
    const LineLayout::VisualLine &line = layout.lines()[i];
    // An index alone doesn't prove that the point is on that visual line, so its height is checked
    // too; the bottom edge no longer belongs to it.
    if (point.y() < line.bounds.top() || point.y() >= line.bounds.bottom())
        return {};
    for (const StyledParagraph::Run &run : layout.paragraph().runs()) {
        if (!run.style.footnoteMark || !line.range.contains(run.range.location))
            continue;
        const qreal x = LineDrawing::footnoteMarkStart(layout, run.range.location, i);
        const qreal width = std::ceil(TextMeasure::width(run.style.footnoteMark->text, run.style.footnoteMark->font));
        // The number is painted one unit right of x. With x 100 and a width of 6, points from 99
        // to 110 hit.
        if (point.x() >= x - 1 && point.x() <= x + width + 4)
            return run.range.location;
    }
    return {};
}

std::optional<qsizetype> HitTests::characterIndex(TextFlow &flow, QPointF point)
{
    const auto line = flow.lineAt(point.y());
    if (!line)
        return {};
    // footnoteMark counts from the top of the line's layout and answers with an offset in that
    // line, hence the shift here and the line's start added below.
    const auto reference = footnoteMark(*line->layout, point - QPointF(0, line->top));
    return reference ? std::optional(line->range.location + *reference) : flow.characterAt(point);
}

std::optional<StructureLine> HitTests::taskLine(const DocumentStructure &structure, TextFlow &flow, QPointF point)
{
    const Marked<TaskMark> task(flow, point);
    if (!task || !task.marks->target(*task.line->layout).contains(task.point))
        return {};
    return structure.lines[structure.lineIndex(task.line->range.location)];
}

std::optional<qsizetype> HitTests::foldToggle(TextFlow &flow, QPointF point)
{
    const Marked<FoldMark> heading(flow, point);
    // Only a point beside the text, at a negative x after mirroring, may hit; from 0 on, a click
    // belongs to the heading's letters.
    if (!heading || !heading.marks->isShown || !heading.marks->target(*heading.line->layout).contains(heading.point) || heading.point.x() >= 0)
        return {};
    return heading.line->range.location;
}

std::optional<int> HitTests::calloutIcon(const DocumentStructure &structure, TextFlow &flow, QPointF point)
{
    const Marked<CalloutMarks> callout(flow, point);
    if (!callout || callout.marks->symbol.isEmpty())
        return {};
    const QRectF icon = callout.marks->icon(*callout.line->layout).adjusted(-4, -4, 4, 4);
    return icon.contains(callout.point) ? structure.lines[structure.lineIndex(callout.line->range.location)].callout : std::nullopt;
}

std::optional<QString> HitTests::footnoteNumber(const DocumentStructure &structure, TextFlow &flow, QPointF point)
{
    const Marked<FootnoteNumber> footnote(flow, point);
    if (!footnote)
        return {};
    const auto target = footnote.marks->target(*footnote.line->layout);
    if (!target || !target->contains(footnote.point) || footnote.point.x() >= target->right()) // there, the text begins
        return {};
    const QString name = structure.footnoteName(structure.lineIndex(footnote.line->range.location));
    return name.isEmpty() ? std::nullopt : std::optional(name);
}

std::optional<HitTests::CodeBlockHit> HitTests::codeBlock(const DocumentStructure &structure, TextFlow &flow, QPointF point)
{
    const Marked<CodeBox> line(flow, point);
    if (!line)
        return {};
    const qsizetype index = structure.lineIndex(line.line->range.location);
    const auto &front = structure.frontMatterLines;
    const auto block = structure.codeBlockLines(index);
    // Front matter is no code block here, even if its lines are drawn with a CodeBox; both of its
    // end lines count as part of it.
    if (!block || (front && index >= front->first && index <= front->last))
        return {};
    const StructureLine &first = structure.lines[block->first];
    const StructureLine &last = structure.lines[block->last];
    const auto part = [&flow](const StructureLine &line) -> std::optional<QRectF> {
        const auto placed = flow.lineFor(line.start);
        const auto *marks = placed ? dynamic_cast<const CodeBox *>(placed->painter()) : nullptr;
        return marks ? std::optional(marks->box(*placed->layout).translated(0, placed->top)) : std::nullopt;
    };
    const auto top = part(first), bottom = part(last);
    if (!top || !bottom)
        return {};
    // The first and the last line are enough, since their union spans what is between: boxes from
    // 100 to 120 and from 180 to 200 give 100 to 200.
    const QRectF box = top->united(*bottom);
    return box.contains(point) ? std::optional(CodeBlockHit{TextRange::between(first.start, last.contentEnd()), box}) : std::nullopt;
}
