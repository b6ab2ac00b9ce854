// The surface's motions, selections and deletions.
#include "base/Characters.h"
#include "base/Lines.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QScrollBar>

// Where a motion leads, from the moving end of the selection

/// "Left" leads onwards in an Arabic or Hebrew line. A selection keeps the way of the line where it began.
bool TextSurface::leadsForward(Motion::Way way) const { return leadsForward(way, anchor()); }

/// In the line that holds `place`, as it is shown: what is hidden in it has no say.
bool TextSurface::leadsForward(Motion::Way way, qsizetype place) const
{
    if (way == Motion::Backward || way == Motion::Forward)
        return way == Motion::Forward;
    const auto line = m_flow.lineFor(place);
    return (line && line->layout->isRightToLeft()) == (way == Motion::Left);
}

/// In the text at large.
bool TextSurface::leadsDown(Motion::Way way) const
{
    if (way == Motion::Backward || way == Motion::Forward)
        return way == Motion::Forward;
    return text().isRightToLeft() == (way == Motion::Left);
}

TextCaret TextSurface::character(bool forward) const
{
    const qsizetype from = caret().offset;
    return {forward ? Characters::next(text(), from) : Characters::previous(text(), from)};
}

TextCaret TextSurface::paragraph(bool forward) const
{
    const qsizetype from = caret().offset;
    const Lines::Bounds line = Lines::paragraphBounds(text(), {from, 0});
    if (forward)
        return {from < line.contentEnd ? line.contentEnd : Lines::paragraphBounds(text(), {line.end, 0}).contentEnd};
    return {from > line.start || from == 0 ? line.start : Lines::paragraphBounds(text(), {from - 1, 0}).start};
}

qsizetype TextSurface::wordEdge(qsizetype from, bool forward) const
{
    return forward ? Words::nextEnd(text(), from) : Words::previousStart(text(), from);
}

qsizetype TextSurface::deletedWordEdge(qsizetype from, bool forward) const
{
    const Lines::Bounds line = Lines::paragraphBounds(text(), {from, 0});
    const qsizetype to = wordEdge(from, forward), edge = forward ? line.contentEnd : line.start;
    return from == edge || forward == (to < edge) ? to : edge;
}

/// Up and down have a column to keep, and are seen to elsewhere.
TextCaret TextSurface::target(Motion motion) const
{
    const bool forward = leadsForward(motion.way);
    const qsizetype from = caret().offset;
    switch (motion.by) {
    case Motion::Character:
        return character(forward);
    case Motion::Word:
        return {wordEdge(from, forward)};
    case Motion::LineEdge: {
        const TextRange line = m_flow.visualLine(caret());
        return forward ? TextCaret{line.end(), true} : TextCaret{line.location};
    }
    case Motion::ParagraphEdge: {
        const Lines::Bounds line = Lines::paragraphBounds(text(), {from, 0});
        return {forward ? line.contentEnd : line.start};
    }
    case Motion::Paragraph:
        return paragraph(forward);
    case Motion::Document:
        return {forward ? m_store.length() : 0};
    case Motion::Line:
    case Motion::Page:
        break;
    }
    return caret();
}

// Going there

void TextSurface::moveCaret(Motion motion, bool extends)
{
    if (motion.by == Motion::Line)
        moveVertically(motion.way == Motion::Backward, extends);
    else if (motion.by == Motion::Page)
        movePage(motion.way == Motion::Backward, extends);
    else if (motion.by == Motion::Character && !extends && !m_selection.isEmpty())
        moveTo({leadsForward(motion.way) ? m_selection.end() : m_selection.location}); // a selection collapses to its edge
    else if (extends || (motion.by != Motion::Character && motion.by != Motion::Word))
        moveTo(target(motion), extends);
    else
        moveSideways(motion);
}

/// Left and right go through each line as it is seen, and from its edge to the next one as the whole text is read. By the lines'
/// own ways alone, the caret would swing between an Arabic line and one in Latin letters.
void TextSurface::moveSideways(Motion motion)
{
    const Lines::Bounds left = Lines::paragraphBounds(text(), {caret().offset, 0});
    const bool down = leadsDown(motion.way), ledForward = leadsForward(motion.way);
    moveTo(target(motion));
    const Lines::Bounds entered = Lines::paragraphBounds(text(), {caret().offset, 0});
    if (entered.start == left.start || (ledForward == down && leadsForward(motion.way) == down))
        return;
    const bool isLast = down ? left.end == left.contentEnd : left.start == 0;
    const Lines::Bounds next = isLast ? left : Lines::paragraphBounds(text(), {down ? left.end : left.start - 1, 0});
    // Beyond the last line there is nothing: the caret stays at the edge where it was.
    const bool atStart = leadsForward(motion.way, next.start) != isLast;
    moveTo({atStart ? next.start : next.contentEnd});
}

void TextSurface::moveTo(TextCaret target, bool extends)
{
    if (extends)
        select(anchor(), target);
    else
        setSelectedRange({target.offset, 0}, target.upstream ? TextAffinity::Upstream : TextAffinity::Downstream);
    scrollRangeToVisible({caret().offset, 0});
}

void TextSurface::select(qsizetype anchor, TextCaret head, bool stillSelecting)
{
    m_nextHeadFirst = head.offset < anchor;
    setSelectedRange(TextRange::between(std::min(anchor, head.offset), std::max(anchor, head.offset)),
                     head.upstream ? TextAffinity::Upstream : TextAffinity::Downstream, stillSelecting);
}

void TextSurface::moveVertically(bool up, bool extends)
{
    const bool collapses = !extends && !m_selection.isEmpty();
    const TextCaret from = collapses ? TextCaret{up ? m_selection.location : m_selection.end()} : caret();
    const qreal x = m_goalX.value_or(m_flow.caretRect(from).x());
    const std::optional<TextCaret> next = up ? m_flow.above(from, x) : m_flow.below(from, x);
    moveTo(next.value_or(TextCaret{up ? 0 : m_store.length()}), extends);
    m_goalX = x;
}

void TextSurface::aimAgain(qsizetype first)
{
    const std::optional<qreal> x = m_goalX;
    if (!x)
        return;
    TextCaret target = m_flow.caretAt({*x, m_flow.caretRect(caret()).center().y()});
    if (target.offset < first)
        target = {first};
    if (target.offset != caret().offset)
        moveTo(target);
    m_goalX = x;
}

void TextSurface::movePage(bool up, bool extends)
{
    const QRectF line = m_flow.caretRect(caret());
    const qreal x = m_goalX.value_or(line.x());
    // One line stays in sight, to read on from.
    const qreal page = std::max(line.height(), visiblePart().height() - line.height()) * (up ? -1 : 1);
    const qreal y = line.center().y() + page;
    const TextCaret target = y < 0 ? TextCaret{0} : y > m_flow.height() ? TextCaret{m_store.length()} : m_flow.caretAt({x, y});
    if (const TextScrollArea *area = scrollArea())
        area->verticalScrollBar()->setValue(area->verticalScrollBar()->value() + int(page));
    moveTo(target, extends);
    m_goalX = x;
}

void TextSurface::scrollByPage(bool up)
{
    if (const TextScrollArea *area = scrollArea())
        area->verticalScrollBar()->triggerAction(up ? QAbstractSlider::SliderPageStepSub : QAbstractSlider::SliderPageStepAdd);
}

void TextSurface::selectAll() { setSelectedRange({0, m_store.length()}); }

// Deletions

void TextSurface::deleteText(TextRange range)
{
    if (range.isEmpty() || !shouldChangeText(range, {}))
        return;
    edit(range, {}, TextStore::EditKind::Typing, range.location);
    didChangeText();
    scrollRangeToVisible({caret().offset, 0});
}

void TextSurface::deleteTo(Motion motion)
{
    if (!m_selection.isEmpty())
        return deleteText(m_selection);
    const bool forward = leadsForward(motion.way);
    const qsizetype from = caret().offset;
    const qsizetype there = motion.by == Motion::Character ? from : motion.by == Motion::Word ? deletedWordEdge(from, forward) : target(motion).offset;
    // Nothing to delete on this side of a line's edge: the next character.
    const qsizetype to = there != from ? there : forward ? character(true).offset : Characters::erasedBefore(text(), from).location;
    deleteText(TextRange::between(std::min(from, to), std::max(from, to)));
}

void TextSurface::deleteSelection() { deleteText(m_selection); }

void TextSurface::transpose()
{
    if (!m_selection.isEmpty())
        return;
    const Lines::Bounds line = Lines::paragraphBounds(text(), m_selection);
    // At the end of a line, the two characters before it.
    const qsizetype middle = m_selection.location == line.contentEnd ? Characters::previous(text(), line.contentEnd) : m_selection.location;
    if (middle <= line.start)
        return;
    const qsizetype start = Characters::previous(text(), middle), end = Characters::next(text(), middle);
    const QString swapped = text().sliced(middle, end - middle) + text().sliced(start, middle - start);
    changeText(TextRange::between(start, end), swapped, TextRange{end, 0});
}
