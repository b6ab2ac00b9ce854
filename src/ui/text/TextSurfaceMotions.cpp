// The surface's motions, selections and deletions.
#include "base/Characters.h"
#include "base/Lines.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QScrollBar>

// Where a motion leads, from the moving end of the selection

/// Where "left" leads in the text: onwards in an Arabic or Hebrew line.
TextSurface::Direction TextSurface::leftward() const
{
    const TextRange line = Lines::paragraphBounds(text(), {caret().offset, 0}).content();
    return m_store.view(line).isRightToLeft() ? Direction::Forward : Direction::Backward;
}

TextSurface::Direction TextSurface::rightward() const
{
    return leftward() == Direction::Forward ? Direction::Backward : Direction::Forward;
}

TextCaret TextSurface::character(Direction direction) const
{
    const qsizetype from = caret().offset;
    return {direction == Direction::Forward ? Characters::next(text(), from) : Characters::previous(text(), from)};
}

TextCaret TextSurface::word(Direction direction) const
{
    const qsizetype from = caret().offset;
    return {direction == Direction::Forward ? Words::nextEnd(text(), from) : Words::previousStart(text(), from)};
}

TextCaret TextSurface::lineEdge(Direction direction) const
{
    const TextRange line = m_flow.visualLine(caret());
    return direction == Direction::Forward ? TextCaret{line.end(), true} : TextCaret{line.location};
}

TextCaret TextSurface::paragraphEdge(Direction direction) const
{
    const Lines::Bounds line = Lines::paragraphBounds(text(), {caret().offset, 0});
    return {direction == Direction::Forward ? line.contentEnd : line.start};
}

/// The edge of this paragraph, and from there that of the next.
TextCaret TextSurface::paragraph(Direction direction) const
{
    const qsizetype from = caret().offset;
    const Lines::Bounds line = Lines::paragraphBounds(text(), {from, 0});
    if (direction == Direction::Forward)
        return {from < line.contentEnd ? line.contentEnd : Lines::paragraphBounds(text(), {line.end, 0}).contentEnd};
    return {from > line.start || from == 0 ? line.start : Lines::paragraphBounds(text(), {from - 1, 0}).start};
}

// Going there

void TextSurface::moveTo(TextCaret target)
{
    setSelectedRange({target.offset, 0}, target.upstream ? TextAffinity::Upstream : TextAffinity::Downstream);
    scrollRangeToVisible({caret().offset, 0});
}

void TextSurface::extendTo(TextCaret target)
{
    select(anchor(), target);
    scrollRangeToVisible({caret().offset, 0});
}

void TextSurface::select(qsizetype anchor, TextCaret head, bool stillSelecting)
{
    m_nextHeadFirst = head.offset < anchor;
    setSelectedRange(TextRange::between(std::min(anchor, head.offset), std::max(anchor, head.offset)),
                     head.upstream ? TextAffinity::Upstream : TextAffinity::Downstream, stillSelecting);
}

/// By one character; a selection collapses to its edge instead.
void TextSurface::step(Direction direction)
{
    if (m_selection.isEmpty())
        moveTo(character(direction));
    else
        moveTo({direction == Direction::Forward ? m_selection.end() : m_selection.location});
}

void TextSurface::moveVertically(Direction direction, bool extends)
{
    const bool up = direction == Direction::Backward;
    const bool collapses = !extends && !m_selection.isEmpty();
    const TextCaret from = collapses ? TextCaret{up ? m_selection.location : m_selection.end()} : caret();
    const qreal x = m_goalX.value_or(m_flow.caretRect(from).x());
    const std::optional<TextCaret> next = up ? m_flow.above(from, x) : m_flow.below(from, x);
    const TextCaret target = next.value_or(TextCaret{up ? 0 : m_store.length()});
    extends ? extendTo(target) : moveTo(target);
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

void TextSurface::movePage(Direction direction, bool extends)
{
    const bool up = direction == Direction::Backward;
    const QRectF line = m_flow.caretRect(caret());
    const qreal x = m_goalX.value_or(line.x());
    // One line stays in sight, to read on from.
    const qreal page = std::max(line.height(), visiblePart().height() - line.height()) * (up ? -1 : 1);
    const qreal y = line.center().y() + page;
    const TextCaret target = y < 0 ? TextCaret{0} : y > m_flow.height() ? TextCaret{m_store.length()} : m_flow.caretAt({x, y});
    if (const TextScrollArea *area = scrollArea())
        area->verticalScrollBar()->setValue(area->verticalScrollBar()->value() + int(page));
    extends ? extendTo(target) : moveTo(target);
    m_goalX = x;
}

void TextSurface::moveLeft() { step(leftward()); }
void TextSurface::moveRight() { step(rightward()); }
void TextSurface::moveUp() { moveVertically(Direction::Backward, false); }
void TextSurface::moveDown() { moveVertically(Direction::Forward, false); }
void TextSurface::moveBackward() { step(Direction::Backward); }
void TextSurface::moveForward() { step(Direction::Forward); }
void TextSurface::moveWordLeft() { moveTo(word(leftward())); }
void TextSurface::moveWordRight() { moveTo(word(rightward())); }
void TextSurface::moveWordBackward() { moveTo(word(Direction::Backward)); }
void TextSurface::moveWordForward() { moveTo(word(Direction::Forward)); }
void TextSurface::moveToBeginningOfLine() { moveTo(lineEdge(Direction::Backward)); }
void TextSurface::moveToEndOfLine() { moveTo(lineEdge(Direction::Forward)); }
void TextSurface::moveToLeftEndOfLine() { moveTo(lineEdge(leftward())); }
void TextSurface::moveToRightEndOfLine() { moveTo(lineEdge(rightward())); }
void TextSurface::moveToBeginningOfParagraph() { moveTo(paragraphEdge(Direction::Backward)); }
void TextSurface::moveToEndOfParagraph() { moveTo(paragraphEdge(Direction::Forward)); }
void TextSurface::moveParagraphBackward() { moveTo(paragraph(Direction::Backward)); }
void TextSurface::moveParagraphForward() { moveTo(paragraph(Direction::Forward)); }
void TextSurface::moveToBeginningOfDocument() { moveTo({0}); }
void TextSurface::moveToEndOfDocument() { moveTo({m_store.length()}); }
void TextSurface::pageUp() { movePage(Direction::Backward, false); }
void TextSurface::pageDown() { movePage(Direction::Forward, false); }

void TextSurface::moveLeftAndModifySelection() { extendTo(character(leftward())); }
void TextSurface::moveRightAndModifySelection() { extendTo(character(rightward())); }
void TextSurface::moveUpAndModifySelection() { moveVertically(Direction::Backward, true); }
void TextSurface::moveDownAndModifySelection() { moveVertically(Direction::Forward, true); }
void TextSurface::moveBackwardAndModifySelection() { extendTo(character(Direction::Backward)); }
void TextSurface::moveForwardAndModifySelection() { extendTo(character(Direction::Forward)); }
void TextSurface::moveWordLeftAndModifySelection() { extendTo(word(leftward())); }
void TextSurface::moveWordRightAndModifySelection() { extendTo(word(rightward())); }
void TextSurface::moveWordBackwardAndModifySelection() { extendTo(word(Direction::Backward)); }
void TextSurface::moveWordForwardAndModifySelection() { extendTo(word(Direction::Forward)); }
void TextSurface::moveToBeginningOfLineAndModifySelection() { extendTo(lineEdge(Direction::Backward)); }
void TextSurface::moveToEndOfLineAndModifySelection() { extendTo(lineEdge(Direction::Forward)); }
void TextSurface::moveToLeftEndOfLineAndModifySelection() { extendTo(lineEdge(leftward())); }
void TextSurface::moveToRightEndOfLineAndModifySelection() { extendTo(lineEdge(rightward())); }
void TextSurface::moveToBeginningOfParagraphAndModifySelection() { extendTo(paragraphEdge(Direction::Backward)); }
void TextSurface::moveToEndOfParagraphAndModifySelection() { extendTo(paragraphEdge(Direction::Forward)); }
void TextSurface::moveParagraphBackwardAndModifySelection() { extendTo(paragraph(Direction::Backward)); }
void TextSurface::moveParagraphForwardAndModifySelection() { extendTo(paragraph(Direction::Forward)); }
void TextSurface::moveToBeginningOfDocumentAndModifySelection() { extendTo({0}); }
void TextSurface::moveToEndOfDocumentAndModifySelection() { extendTo({m_store.length()}); }
void TextSurface::pageUpAndModifySelection() { movePage(Direction::Backward, true); }
void TextSurface::pageDownAndModifySelection() { movePage(Direction::Forward, true); }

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

/// The selection, or else everything up to a place; nothing to delete on this side of a line's edge: the next character.
void TextSurface::deleteTo(TextCaret target, Direction direction)
{
    if (!m_selection.isEmpty())
        return deleteText(m_selection);
    const qsizetype from = caret().offset;
    const qsizetype to = target.offset == from ? character(direction).offset : target.offset;
    deleteText(TextRange::between(std::min(from, to), std::max(from, to)));
}

void TextSurface::deleteBackward() { deleteTo(character(Direction::Backward), Direction::Backward); }
void TextSurface::deleteForward() { deleteTo(character(Direction::Forward), Direction::Forward); }
void TextSurface::deleteWordBackward() { deleteTo(word(Direction::Backward), Direction::Backward); }
void TextSurface::deleteWordForward() { deleteTo(word(Direction::Forward), Direction::Forward); }
void TextSurface::deleteToBeginningOfLine() { deleteTo(lineEdge(Direction::Backward), Direction::Backward); }
void TextSurface::deleteToEndOfLine() { deleteTo(lineEdge(Direction::Forward), Direction::Forward); }
void TextSurface::deleteToBeginningOfParagraph() { deleteTo(paragraphEdge(Direction::Backward), Direction::Backward); }
void TextSurface::deleteToEndOfParagraph() { deleteTo(paragraphEdge(Direction::Forward), Direction::Forward); }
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
