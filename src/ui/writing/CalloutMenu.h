#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/text/TextTool.h"

/// A click on a callout's icon offers the other kinds, and to make it ordinary text again.
class CalloutMenu : public TextTool {
public:
    explicit CalloutMenu(EditorHost &host)
        : m_host(host)
    {
    }

    std::function<void()> clickAction(const Click &click) override;
    std::optional<Qt::CursorShape> cursorAt(QPointF point) override;

private:
    void show(QPointF point);
    void setKind(TextRange marker, const QString &keyword);

    EditorHost &m_host;
    QObject m_life; ///< Ends the connections along with this.
};
