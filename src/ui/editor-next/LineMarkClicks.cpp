/*
 * Finds what a click on a heading's fold mark or a task's box does, and shapes the cursor by the
 * same test. `clickAction` changes nothing itself; the function it returns looks at the point
 * again when it runs, so it acts on the text as it is then.
 */
#include "ui/editor-next/LineMarkClicks.h"

#include "ui/editor-next/EditorTextView.h"
#include "ui/editor-next/HitTests.h"

using namespace Qt::StringLiterals;

std::function<void()> LineMarkClicks::clickAction(const Click &click)
{
    const QPointF point = click.point - m_view.textOrigin();
    const auto heading = [this, point] { return HitTests::foldToggle(m_view.flow(), point); };
    const auto task = [this, point] { return HitTests::taskLine(m_view.context(), m_view.flow(), point); };
    if (heading()) {
        return [this, heading] {
            const EditorContext &context = m_view.context();
            if (const auto start = heading())
                m_view.editor().folds().setFolded(!context.folds.isFolded(context.lines.lineAt(*start)), *start);
        };
    }
    // Headings were settled before this, so they fold even while text is being composed; tasks
    // wait.
    if (m_view.hasMarkedText() || !task())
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
    // In "- [ ] a" the bracket is at 2 and the box at 3. Without a bracket, −1 + 1 gives 0.
    const qsizetype box = m_view.store().view(line.contentRange()).indexOf(u'[') + 1;
    if (box == 0 || box >= line.contentLength)
        return;
    const TextRange mark{line.start + box, 1};
    // Broken off before and after, so that undo takes back the tick alone.
    m_view.breakUndoCoalescing();
    // Any mark but a space counts as ticked and is cleared.
    m_view.changeText(mark, m_view.store().view(mark) == u" " ? u"x"_s : u" "_s);
    m_view.breakUndoCoalescing();
}
