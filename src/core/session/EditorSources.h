#pragma once

#include "core/notes/AttachmentStore.h"

#include <QList>
#include <QString>
#include <QStringList>

#include <functional>

class QObject;

/// What the editor of a note asks of the notes around it. Every session has one; the workspace fills it, editors read it.
/// A source that nobody filled is empty: test it before the call.
struct EditorSources {
    struct Heading {
        QString title;
        int level = 1;
        friend bool operator==(const Heading &, const Heading &) = default;
    };

    /// Names to offer in wiki links, and tags without "#".
    std::function<QStringList()> noteNames;
    std::function<QStringList()> tagNames;
    /// The headings of the note with such a name. A drive may take its time: `then` gets them while `context` lives.
    std::function<void(const QString &noteName, QObject *context, const std::function<void(const QList<Heading> &)> &then)> headings;

    /// Where files go that come into the note. Taking them in may last: do it in another thread.
    struct Attachments {
        AttachmentStore store;
        QString note;
    };
    std::function<Attachments()> attachments;
    /// Texts from another note, with links that lead from here where they led from there.
    std::function<QStringList(const QStringList &texts, const QString &fromNote)> brought;
};
