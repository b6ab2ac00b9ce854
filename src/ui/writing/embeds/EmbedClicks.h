#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/text/TextTool.h"

/// Pictures and cards are selected, opened, copied and deleted as the things that they show.
class EmbedClicks : public TextTool {
public:
    explicit EmbedClicks(EditorHost &host)
        : m_host(host)
    {
    }

    std::function<void()> clickAction(const Click &click) override;
    std::optional<Qt::CursorShape> cursorAt(QPointF point) override;
    std::optional<TextRange> menuTarget(QPointF point) override;
    void addMenuItems(QMenu &menu, QPointF point) override;

private:
    struct Picture {
        TextRange range; ///< In the text.
        QString file;    ///< Empty when it is missing.
        bool isAtEdge = false; ///< Beside it there is room for the caret.
    };
    std::optional<Picture> pictureAt(QPointF point) const;
    void preview(const QString &file) const;
    /// What a card at that point opens.
    std::function<void()> cardAction(QPointF point) const;

    EditorHost &m_host;
};
