#pragma once

#include "base/FileMover.h"

#include <QList>
#include <QStringList>

#include <optional>

/// Moves notes and folders within a workspace, and tells where archived and trashed ones came from.
///
/// The archive and the trash mirror the tree of notes: "a/b.md" is archived as "_Archive/a/b.md". Such folders are passed as
/// `mirrors`.
namespace NoteMover {

struct Result {
    QString place; ///< where the item is now
    QList<FileMover::Moved> moved; ///< what really moved, in order; also when an error ended it
    std::optional<FileError> error = {};
};

/// Nothing is ever replaced: a folder that meets a folder is merged into it, everything else gets a free name. Folders that
/// this leaves empty go, below those of `mirrors` only.
Result move(const QString &from, const QString &to, const QStringList &mirrors = {}, const FileMover::Announce &announce = {});
/// Undoes a move: exactly what it moved goes back, and not what else lies in a merged folder.
Result moveBack(const QList<FileMover::Moved> &moved, const QStringList &mirrors = {}, const FileMover::Announce &announce = {});
/// Removes a folder and those around it while they are empty, never one of `mirrors` or outside them.
void prune(const QString &folder, const QStringList &mirrors);

/// The path below the mirror that holds the item, else below the root.
std::optional<QString> relativePath(const QString &item, const QString &root, const QStringList &mirrors);
/// The same path below `base`.
std::optional<QString> mirrored(const QString &item, const QString &root, const QString &base, const QStringList &mirrors);
/// What the command says that brings these items back.
QString restoreTitle(const QStringList &items, const QString &root, const QStringList &mirrors);

} // namespace NoteMover
