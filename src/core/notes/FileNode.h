#pragma once

#include <QList>
#include <QSet>
#include <QString>

/// A folder of the workspace as the sidebar shows it.
struct FileNode {
    QString path;
    QString name;
    QList<FileNode> children;

    /// The folders in `folder` with theirs, twelve levels at most, in the order of names.
    /// Left out are hidden ones, those that stand for one document, and the excluded paths.
    /// `known` tells of those that can't be listed now.
    static QList<FileNode> folders(const QString &folder, const QSet<QString> &excluding, const QList<FileNode> &known = {});
    /// The outermost folders in `folder` that hold no note, without theirs. `known` tells of those that can't be listed now.
    static QList<FileNode> withoutNotes(const QString &folder, const QSet<QString> &excluding, const QList<FileNode> &known = {});
    // In the tree of the folder `root`, where one may show in another place than that of its path.
    /// Whether the tree has it.
    static bool contains(const QList<FileNode> &tree, const QString &folder);
    /// Adds one, unless the tree has it or doesn't have the folder around it.
    static bool add(QList<FileNode> &tree, const QString &root, const QString &folder);
    /// Takes one to another path, with all below it; away when `to` is empty, or the tree doesn't have the folder around it.
    static void move(QList<FileNode> &tree, const QString &root, const QString &from, const QString &to);
    /// Shows one by another name than that of its path.
    static void rename(QList<FileNode> &tree, const QString &folder, const QString &name);
    /// Shows one where `place` would stand, and with that name when it is another one; nowhere when the tree doesn't have the
    /// folder around that.
    static void show(QList<FileNode> &tree, const QString &root, const QString &folder, const QString &place);

    friend bool operator==(const FileNode &left, const FileNode &right);
};
