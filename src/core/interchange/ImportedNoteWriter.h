#pragma once

#include "base/FileError.h"
#include "core/interchange/HtmlReader.h"
#include "core/interchange/ImportedNote.h"

#include <QHash>

/// Writes the notes of another program into a workspace: Markdown files, and their pictures and files in the attachments
/// folder. Never replaces anything.
class ImportedNoteWriter {
public:
    /// `unboldsParagraphs`: see HtmlToMarkdown.
    ImportedNoteWriter(const QString &attachments, bool unboldsParagraphs)
        : m_attachments(attachments), m_unboldsParagraphs(unboldsParagraphs) {}

    /// Answers the note's file.
    FileResult<QString> write(const ImportedNote &note, const QString &folder);

    const QStringList &media() const { return m_media; }             ///< the files written, in order
    const QStringList &failedMedia() const { return m_failedMedia; } ///< the names of those that couldn't be
    int encryptedParts() const { return m_encryptedParts; }

private:
    struct Target {
        const ImportedNote &note;
        QString baseName;
        QString folder;
        /// For the resources that were asked for, by their keys. Nothing for those that couldn't be stored.
        QHash<QString, std::optional<QString>> links = {};
        qsizetype missing = 0; ///< what the text shows, and nobody has
    };
    std::optional<QString> linkToMedia(const HtmlTag &tag, Target &target);
    std::optional<QString> linkTo(const ImportedFile &resource, Target &target);

    QString m_attachments;
    bool m_unboldsParagraphs;
    QStringList m_media;
    QStringList m_failedMedia;
    int m_encryptedParts = 0;
};
