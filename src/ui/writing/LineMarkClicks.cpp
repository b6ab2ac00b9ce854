/*
 * Turns a click on a fold mark or a checkbox into an action. The place is tested once to offer the
 * action and again when it runs, so an outdated hit changes nothing; the cursor goes by the same
 * test.
 */
#include "ui/writing/LineMarkClicks.h"

#include "ui/writing/HitTests.h"
#include "ui/text/TextSurface.h"

using namespace Qt::StringLiterals;

std::function<void()> LineMarkClicks::clickAction(const Click &click)
{
    TextFlow &flow = m_host.surface().flow();
    const QPointF point = click.point - m_host.surface().textOrigin();
    const auto heading = [&flow, point] { return HitTests::foldToggle(flow, point); };
    const auto task = [this, &flow, point] { return HitTests::taskLine(m_host.structure(), flow, point); };
    if (heading()) {
        return [this, heading] {
            if (const auto start = heading())
                m_host.toggleFold(*start);
        };
    }
    // While text is being composed, no task can be ticked, though headings still fold.
    if (m_host.surface().hasMarkedText() || !task())
        return {};
    return [this, task] {
        if (const auto line = task())
            toggleTask(*line);
    };
}

std::optional<Qt::CursorShape> LineMarkClicks::cursorAt(QPointF point)
{
    return clickAction({point, 1, {}}) ? std::optional(Qt::ArrowCursor) : std::nullopt;
}

void LineMarkClicks::toggleTask(const StructureLine &line)
{
    TextSurface &surface = m_host.surface();
    // A missing bracket gives -1 + 1 = 0. In "- [ ] a" the bracket is at 2, so the mark is at 3.
    const qsizetype box = surface.store().view(line.contentRange()).indexOf(u'[') + 1;
    if (box == 0 || box >= line.contentLength)
        return;
    const TextRange mark{line.start + box, 1};
    // The breaks on both sides keep the tick from merging with typing in the undo history.
    surface.breakUndoCoalescing();
    surface.changeText(mark, surface.store().view(mark) == u" " ? u"x"_s : u" "_s);
    surface.breakUndoCoalescing();
}
