#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/text/TextTool.h"

#include <functional>
#include <memory>
#include <optional>

/// Files and pictures that are pasted, dropped or chosen go into the attachments, and show in the note. A large film is
/// copied in the background; the note can be written on meanwhile, and moved, but isn't closed before it has the link, unless it goes for
/// good.
class FilePaste : public TextTool {
public:
    explicit FilePaste(EditorHost &host)
        : m_host(host)
    {
    }

    /// Whether it is about files or a picture, and no text.
    static bool bringsFiles(const QMimeData &data);

    bool performCommand(Command command) override;
    std::optional<CommandState> commandState(Command command) const override;
    bool canPaste(const QMimeData &data) const override;
    std::optional<QString> pasted(const QMimeData &data, bool asPlainText) override;
    void textChanged() override;
    void selectionChanged() override { m_keepsCaretInView = false; }
    void scrolled() override { m_keepsCaretInView = false; }
    void laidOut() override;

    struct Brought {
        AttachmentStore::Imported files;
        QString text = {}; ///< in place of links to the files
    };
    using Work = std::function<Brought()>;
    /// Puts what the work brings in place of the selection, now or when it is done, and says what couldn't be had.
    void import(Work work);
    /// For what may be nowhere but here: while the drive is silent, `contents` are kept for the next start, as a file with this
    /// ending.
    void importSafely(Work work, const QString &ending, std::function<QByteArray()> contents);

    /// Whether links are still to be written.
    bool awaitsFiles() const { return !m_imports.isEmpty(); }
    /// Waits until all files are copied, and writes their links.
    void finishAll();

private:
    struct Import;
    /// Writes the links of all that is copied, in the order in which it was.
    void finish();
    void write(const Import &import);
    void writeText(const Import &import);
    void chooseFiles();

    EditorHost &m_host;
    QList<std::shared_ptr<Import>> m_imports;
    bool m_keepsCaretInView = false; ///< Pictures that have just come in get their heights later.
};
