#pragma once

#include "base/FileTime.h"
#include "core/interchange/ImportedFile.h"

#include <QStringList>

#include <optional>

/// A note of another program.
struct ImportedNote {
    QString title;
    QString html;
    std::optional<FileTime> created = {};
    std::optional<FileTime> modified = {};
    QStringList tags = {};
    QList<ImportedFile> resources = {};

    /// The whole text of the note's file. A body that begins with the title has it only once.
    static QString text(const QString &title, const QStringList &tags, const QString &body);
};
