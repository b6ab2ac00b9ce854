#pragma once

#include "core/notes/AttachmentStore.h"

#include <QList>
#include <QString>
#include <QStringList>

#include <functional>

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

    /// Where files go that come into the note. Taking them in may last: do it in another thread.
    struct Attachments {
        AttachmentStore store;
        QString note;
    };
    std::function<Attachments()> attachments;
    /// A text from another note, with links that lead from here where they led from there.
    std::function<QString(const QString &text, const QString &fromNote)> brought;
};
