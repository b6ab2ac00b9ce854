#pragma once

#include "base/FileMover.h"
#include "core/notes/FileNode.h"
#include "core/workspace/LibraryContents.h"

#include <QHash>
#include <QSet>
#include <QStringList>

/// What people have asked for and the drive hasn't done yet. Laid over what was read of it, it is what they see.
///
/// Notes and folders keep the paths by which the drive knows them until it has done its part.
struct ComingChanges {
    QSet<QString> notes;                ///< that are being made, or have moved to where the drive can't give them yet
    QHash<QString, QStringList> titles; ///< the last is the one that the note is getting; its text may still say one of the others
    QStringList folders;                ///< that are being made
    QHash<QString, QString> names;      ///< that folders are getting

    void retitle(const QString &note, const QString &title, const QString &shown);
    /// Nothing comes of the last title.
    void keepTitle(const QString &note);
    /// Things have moved: what is still to come goes with them.
    void move(const QList<FileMover::Moved> &items);
    /// These were read. Answers those that were still to come.
    QSet<QString> take(const QList<NoteSummary> &read);

    /// What people see of the notes. Titles that their texts have by now are forgotten.
    LibraryContents over(LibraryContents read);
    QList<FileNode> over(QList<FileNode> read, const QString &root) const;
};
