#pragma once

#include "base/FileError.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <optional>

/// Takes files into the attachments folder of a workspace.
class AttachmentStore {
public:
    /// `trashed`: where its files lie once they are thrown away.
    explicit AttachmentStore(const QString &folder, const QString &trashed = {}) : m_folder(folder), m_trashed(trashed) {}
    /// The store of a workspace. Its folder is made with the first file.
    static AttachmentStore of(const QString &root);

    const QString &folder() const { return m_folder; }

    struct Imported {
        struct File {
            QString name; ///< as people see it
            QString path;
        };
        QList<File> files;              ///< Those that could be taken.
        std::optional<FileError> error; ///< Why the last one of the others couldn't.

        /// What shows them in a note: a line for each.
        QString markdown(const QString &note) const;
    };
    /// Notes, and files that lie in the folder already, stay where they are.
    Imported importFiles(const QStringList &files) const;
    Imported importImage(const QByteArray &data, const QString &extension) const;

private:
    std::optional<FileError> makeFolder() const;
    QString place(const QString &name) const;
    FileResult<QString> copy(const QString &file) const;

    QString m_folder;
    QString m_trashed;
};
