#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/text/TextTool.h"

/// What drawn blocks need of the view: the caret goes into them, their widgets follow the text, no edit tears one apart,
/// and a copy of one is drawn again, wherever it is put.
class DrawnBlockTool : public TextTool {
public:
    explicit DrawnBlockTool(EditorHost &host)
        : m_host(host)
    {
    }

    bool performCommand(Command command) override;
    std::optional<QString> pasted(const QMimeData &data, bool asPlainText) override;
    bool allowsChange(TextRange range, const QString &text) const override;
    void laidOut() override;

private:
    EditorHost &m_host;
    QList<std::shared_ptr<DrawnBlock>> m_withWidgets; ///< Those placed by the last layout.
};
