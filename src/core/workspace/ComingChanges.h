#pragma once

#include "base/FileMover.h"
#include "core/notes/FileNode.h"
#include "core/workspace/LibraryContents.h"

#include <QHash>
#include <QMap>
#include <QSet>
#include <QStringList>

/// What people have asked for and the drive hasn't done yet. Laid over what was read of it, it is what they see.
///
/// Notes and folders keep the paths by which the drive knows them until it has done its part. Only what the trash or the archive
/// gives back has its old folders again at once.
struct ComingChanges {
    QSet<QString> notes;                ///< that are being made, or have moved to where the drive can't give them yet
    QSet<QString> making;               ///< those of them that nobody can find yet, whatever the drive answers
    QHash<QString, QStringList> titles; ///< the last is the one that the note is getting; its text may still say one of the others
    QStringList folders;                ///< that are being made
    QHash<QString, QString> names;      ///< that folders are getting
    QMap<int, QList<FileMover::Moved>> moves; ///< in order, by any number; `to` is empty for what leaves the workspace

    void retitle(const QString &note, const QString &title, const QString &shown);
    /// Nothing comes of this title.
    void keepTitle(const QString &note, const QString &title);
    /// Things have moved: what is still to come goes with them.
    void move(const QList<FileMover::Moved> &items);
    /// These were read: they have come.
    void take(const QList<NoteSummary> &read);

    /// Whether the folder or one around it is still to be made, or to get its name or place.
    bool concern(const QString &folder) const;
    /// Whether a file is about to leave the workspace, or to go into the trash or the archive or come back from there.
    bool takeAway(const QString &file, const QString &root) const;

    /// What people see of the notes. Titles that their texts have by now are forgotten.
    LibraryContents over(LibraryContents read, const QString &root);
    /// `putAway`: the folders in the archive and the trash.
    QList<FileNode> over(QList<FileNode> read, const QString &root, const QStringList &putAway) const;
    /// Adds the folders that come back from there with an item.
    static void bringBack(QList<FileNode> &tree, const QString &root, const FileMover::Moved &item, const QStringList &putAway);
};
