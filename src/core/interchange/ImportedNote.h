#pragma once

#include "base/FileTime.h"

#include <QHash>
#include <QStringList>

#include <optional>

/// A note of another program.
struct ImportedNote {
    struct Resource {
        QByteArray data;
        QString mimeType;
        QString name; ///< may be empty
    };

    QString title;
    QString html;
    std::optional<FileTime> created = {};
    std::optional<FileTime> modified = {};
    QStringList tags = {};
    QHash<QString, Resource> resources = {}; ///< by `resourceKey`

    /// What the text of a note calls a resource: the MD5 sum of its bytes.
    static QString resourceKey(const QByteArray &data);
    /// The whole text of the note's file. A body that begins with the title has it only once.
    static QString text(const QString &title, const QStringList &tags, const QString &body);
};
