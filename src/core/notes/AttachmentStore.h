#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <optional>

/// Takes files into the attachments folder of a workspace, and writes the Markdown that shows them in a note.
class AttachmentStore {
public:
    explicit AttachmentStore(const QString &folder) : m_folder(folder) {}
    /// The store of a workspace. Its folder is made with the first file.
    static AttachmentStore of(const QString &root);

    const QString &folder() const { return m_folder; }

    /// A line for each file that could be taken. Notes, and files that lie in the folder already, stay where they are.
    std::optional<QString> importFiles(const QStringList &files, const QString &note) const;
    std::optional<QString> importImage(const QByteArray &data, const QString &extension, const QString &note) const;

private:
    bool makeFolder() const;
    std::optional<QString> copy(const QString &file) const;

    QString m_folder;
};
