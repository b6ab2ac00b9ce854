#pragma once

#include "core/markdown/DocumentStructure.h"
#include "ui/text/TextTool.h"

class EditorTextView;

/// The marks beside the text that a click works on: a heading's fold mark, a task's checkbox.
class LineMarkClicks : public TextTool {
public:
    explicit LineMarkClicks(EditorTextView &view)
        : m_view(view)
    {
    }

    std::function<void()> clickAction(const Click &click) override;
    std::optional<Qt::CursorShape> cursorAt(QPointF point) override;

private:
    void toggleTask(const StructureLine &line);

    EditorTextView &m_view;
};
