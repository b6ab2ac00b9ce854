#pragma once

#include "base/FileTime.h"

#include <QStringList>

#include <optional>

/// A note of another program.
struct ImportedNote {
    struct Resource {
        QString key; ///< what the text of a note calls it: the MD5 sum of its bytes
        QByteArray data;
        QString mimeType;
        QString name; ///< may be empty
    };

    QString title;
    QString html;
    std::optional<FileTime> created = {};
    std::optional<FileTime> modified = {};
    QStringList tags = {};
    QList<Resource> resources = {};

    static QString resourceKey(const QByteArray &data);
    /// The whole text of the note's file. A body that begins with the title has it only once.
    static QString text(const QString &title, const QStringList &tags, const QString &body);
};
