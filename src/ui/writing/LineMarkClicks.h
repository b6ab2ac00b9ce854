#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/text/TextTool.h"

/// The marks beside the text that a click works on: a heading's fold mark, a task's checkbox.
class LineMarkClicks : public TextTool {
public:
    explicit LineMarkClicks(EditorHost &host)
        : m_host(host)
    {
    }

    std::function<void()> clickAction(const Click &click) override;
    std::optional<Qt::CursorShape> cursorAt(QPointF point) override;

private:
    void toggleTask(const StructureLine &line);

    EditorHost &m_host;
};
