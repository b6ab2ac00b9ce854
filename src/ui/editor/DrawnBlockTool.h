#pragma once

#include "ui/editor/EditorHost.h"
#include "ui/text/TextTool.h"

/// What drawn blocks need of the view: the caret goes into them, their widgets follow the text, and no edit tears one apart.
class DrawnBlockTool : public TextTool {
public:
    explicit DrawnBlockTool(EditorHost &host)
        : m_host(host)
    {
    }

    bool performCommand(const QString &command) override;
    bool allowsChange(TextRange range, const QString &text) const override;
    void laidOut() override;

private:
    EditorHost &m_host;
    QList<std::shared_ptr<DrawnBlock>> m_withWidgets; ///< Those placed by the last layout.
};
