#pragma once

#include <QList>
#include <QString>

/// A task that an ENEX file holds beside the text of its note, which has only a place for the group.
struct EnexTask {
    QString title;
    QString group;
    QString order; ///< within the group, as text
    bool isDone = false;

    /// The text with all tasks in their places, as a list of its own kind; those without a place follow it.
    static QString placed(QList<EnexTask> tasks, const QString &html);
};
