#pragma once

#include "base/FileError.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <optional>

/// Takes files into the attachments folder of a workspace. The drive isn't asked before that, or for `folder`.
class AttachmentStore {
public:
    explicit AttachmentStore(const QString &folder) : m_folder(folder) {}
    /// The store of a workspace, or of the encrypted folder in it where the note lies that gets files. Its folder is made with the first
    /// file.
    static AttachmentStore of(const QString &root, const QString &note = {});

    QString folder() const;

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
    /// After this, a power cut leaves them whole. Waits for the disk: a large film takes long.
    static void synchronise(const Imported &imported);
    Imported importImage(const QByteArray &data, const QString &extension) const;

private:
    /// Free in this folder, which is the store's.
    QString place(const QString &name, const QString &folder) const;
    FileResult<QString> copy(const QString &file, const QString &folder) const;

    QString m_folder;
    QString m_olderFolder; ///< stays in use where there is only this one
    QString m_root; ///< of the workspace: what lies in its trash keeps its name
};
