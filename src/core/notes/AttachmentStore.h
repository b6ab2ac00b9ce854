#pragma once

#include "base/FileError.h"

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

    struct Imported {
        QString markdown;               ///< A line for each file that could be taken.
        std::optional<FileError> error; ///< Why the last one of the others couldn't.
    };
    /// Notes, and files that lie in the folder already, stay where they are.
    Imported importFiles(const QStringList &files, const QString &note) const;
    Imported importImage(const QByteArray &data, const QString &extension, const QString &note) const;

private:
    std::optional<FileError> makeFolder() const;
    FileResult<QString> copy(const QString &file) const;

    QString m_folder;
};
