// What the mouse asks of the surface.
#include "base/Characters.h"
#include "base/Lines.h"
#include "ui/text/TextMouse.h"
#include "ui/text/TextSurface.h"

#include <QDropEvent>

void TextSurface::mousePressEvent(QMouseEvent *event) { m_mouse->press(*event); }
// Qt sends this in place of the second press of a double click; without it that press would never
// reach `m_mouse`.
void TextSurface::mouseDoubleClickEvent(QMouseEvent *event) { m_mouse->press(*event); }
void TextSurface::mouseMoveEvent(QMouseEvent *event) { m_mouse->move(*event); }
void TextSurface::mouseReleaseEvent(QMouseEvent *event) { m_mouse->release(*event); }

TextRange TextSurface::selectionRange(TextRange proposed, SelectionGranularity granularity) const
{
    if (granularity == SelectionGranularity::Character)
        return proposed;
    if (granularity == SelectionGranularity::Paragraph) {
        // Without its line end: what is typed in its place shouldn't join the next one.
        const Lines::Bounds lines = Lines::paragraphBounds(text(), proposed);
        return TextRange::between(lines.start, lines.contentEnd);
    }
    const auto wordAt = [this](qsizetype offset) {
        // Behind a line's last character its last word is meant, not the line's end.
        const Lines::Bounds line = Lines::paragraphBounds(text(), {offset, 0});
        // An empty line has no last character: `contentEnd - 1` would lie before its start.
        if (line.start == line.contentEnd)
            return TextRange{line.start, 0};
        // In a line "ab cd" from 0 to 5, offset 5 is looked up as 4, the "d".
        return Words::range(text(), std::min(offset, line.contentEnd - 1));
    };
    const TextRange first = wordAt(proposed.location);
    // `end()` lies behind the range, so its last character decides: for 2 to 6, the words at 2 and
    // 5 are joined, and one that starts at 6 stays out.
    return proposed.isEmpty() ? first : first.united(wordAt(proposed.end() - 1));
}

void TextSurface::dragEnterEvent(QDragEnterEvent *event)
{
    if (!canRead(*event->mimeData()))
        return event->ignore();
    // A copy, whatever the source proposed: after a move, the source would remove its own text.
    event->setDropAction(Qt::CopyAction);
    event->accept();
}

void TextSurface::dragMoveEvent(QDragMoveEvent *event)
{
    m_mouse->dragTo(event->position());
    event->setDropAction(Qt::CopyAction);
    event->accept();
}

void TextSurface::dragLeaveEvent(QDragLeaveEvent *) { m_mouse->dragLeft(); }

void TextSurface::dropEvent(QDropEvent *event)
{
    event->setDropAction(Qt::CopyAction);
    event->accept();
    m_mouse->drop(*event->mimeData(), event->position(), event->modifiers().testFlag(Qt::ControlModifier));
}
