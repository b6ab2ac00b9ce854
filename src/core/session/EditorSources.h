#pragma once

#include <QByteArray>
#include <QList>
#include <QString>
#include <QStringList>

#include <functional>
#include <optional>

/// What the editor of a note asks of the notes around it. Every session has one; the workspace fills it, editors read it.
/// A source that nobody filled is empty: test it before the call.
struct EditorSources {
    struct Heading {
        QString title;
        int level = 1;
        friend bool operator==(const Heading &, const Heading &) = default;
    };

    /// Names to offer in wiki links, headings of the note with such a name, and tags without "#".
    std::function<QStringList()> noteNames;
    std::function<QList<Heading>(const QString &noteName)> headings;
    std::function<QStringList()> tagNames;

    /// Takes files into the attachments; the answer is the Markdown that shows them. Nothing when that failed.
    std::function<std::optional<QString>(const QStringList &files)> importFiles;
    std::function<std::optional<QString>(const QByteArray &image, const QString &extension)> importImage;
};
