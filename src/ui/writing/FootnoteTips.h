#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/text/TextTool.h"

/// A footnote's text, while the pointer rests on a reference to it.
class FootnoteTips : public TextTool {
public:
    explicit FootnoteTips(EditorHost &host)
        : m_host(host)
    {
    }

    void hovered(QPointF point) override;
    void hoverEnded() override { show({}); }

private:
    void show(const QString &text);

    EditorHost &m_host;
    QString m_shown;
};
