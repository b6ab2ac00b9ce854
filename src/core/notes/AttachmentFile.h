#pragma once

#include "base/FileNames.h"
#include "base/FileTime.h"

#include <QList>
#include <QString>
#include <QStringList>

/// A file that belongs to notes, as the gallery lists it.
struct AttachmentFile {
    QString path;
    QString name;
    FileTime modified;
    FileTime created;
    qint64 bytes = 0;

    /// All files of the attachment folders, then pictures, films and PDFs from everywhere else in the workspace; each once.
    /// Hidden ones are left out, and the insides of packages. `known`: what the last scan found.
    struct Scan;
    static Scan scan(const QString &root, const QStringList &attachmentFolders, const QList<AttachmentFile> &known = {});
    /// The same in the trash. The attachment folders are those that lie in it.
    static Scan scanTrash(const QString &trash, const QStringList &attachmentFolders, const QList<AttachmentFile> &known = {});

    /// How notes name a file, as their summaries have it: links from other computers may differ in case and composition.
    static QString key(const QString &name) { return FileNames::key(name); }
    /// The same, for a text also how notes link it as one of them, and for what came into the attachments with a folder how they link that.
    static QStringList keys(const QString &file, const QStringList &attachmentFolders);

    friend bool operator==(const AttachmentFile &, const AttachmentFile &) = default;
};

struct AttachmentFile::Scan {
    QList<AttachmentFile> files; ///< those known ones, too, that the drive refuses now
    bool isComplete = true;      ///< it refused nothing that it may give later
};
