#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/text/TextTool.h"

/// A click on a link, a tag or a footnote's number goes where it leads, unless the caret is at work in it.
class LinkClicks : public TextTool {
public:
    explicit LinkClicks(EditorHost &host)
        : m_host(host)
    {
    }

    std::function<void()> clickAction(const Click &click) override;
    std::optional<Qt::CursorShape> cursorAt(QPointF point) override;

private:
    std::optional<InlineSpan> linkFor(const Click &click) const;

    EditorHost &m_host;
};
