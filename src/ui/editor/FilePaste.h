#pragma once

#include "ui/editor/EditorHost.h"
#include "ui/text/TextTool.h"

/// Files and pictures that are pasted, dropped or chosen go into the attachments, and show in the note.
class FilePaste : public TextTool {
public:
    explicit FilePaste(EditorHost &host)
        : m_host(host)
    {
    }

    bool performCommand(const QString &command) override;
    std::optional<CommandState> commandState(const QString &command) const override;
    bool canPaste(const QMimeData &data) const override;
    std::optional<QString> pasted(const QMimeData &data, bool asPlainText) override;

private:
    bool insert(const std::optional<QString> &markdown);
    void chooseFiles();

    EditorHost &m_host;
};
