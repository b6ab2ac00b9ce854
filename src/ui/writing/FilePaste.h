#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/text/TextTool.h"

#include <functional>
#include <optional>

/// Files and pictures that are pasted, dropped or chosen go into the attachments, and show in the note. A large film is
/// copied in the background; the note can be written on meanwhile.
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
    using Work = std::function<AttachmentStore::Imported()>;
    /// Puts what the work brings in place of the selection, now or when it is done, and says what couldn't be had.
    void import(Work work);
    void insert(const AttachmentStore::Imported &imported, TextRange place);
    void chooseFiles();

    EditorHost &m_host;
};
