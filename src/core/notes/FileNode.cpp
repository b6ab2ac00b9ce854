#include "core/notes/FileNode.h"

#include "base/FileNames.h"
#include "base/FolderListing.h"
#include "base/NameOrder.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NotePaths.h"
#include "core/notes/Packages.h"

#include <QHash>

#include <algorithm>
#include <optional>

namespace {

constexpr qsizetype deepest = 11;

bool isBefore(const FileNode &left, const FileNode &right) { return NameOrder::isBefore(left.name, right.name); }

using Children = QHash<QString, QList<FileNode>>;

void collect(const QList<FileNode> &nodes, const QString &folder, Children &children)
{
    children.insert(folder, nodes);
    for (const FileNode &node : nodes)
        collect(node.children, node.path, children);
}

QList<FileNode> tree(const QString &folder, const Children &children)
{
    QList<FileNode> nodes = children.value(folder);
    std::ranges::stable_sort(nodes, isBefore);
    for (FileNode &node : nodes)
        node.children = tree(node.path, children);
    return nodes;
}

/// Whether a note lies in the folder or below. Collects the outermost folders there that hold none.
bool holdsNotes(const QString &folder, const QSet<QString> &excluding, QList<FileNode> &without)
{
    bool holds = false;
    const auto entries = listFolder(folder);
    if (!entries)
        return false;
    for (const FolderEntry &entry : *entries) {
        const QString path = folder + u'/' + entry.name;
        if (entry.name.startsWith(u'.') || excluding.contains(path))
            continue;
        if (entry.kind != FolderEntry::Folder) {
            holds |= NotePaths::isNote(entry.name);
            continue;
        }
        QList<FileNode> inside;
        if (holdsNotes(path, excluding, inside)) {
            holds = true;
            without += inside;
        } else {
            without.append({path, entry.name, {}});
        }
    }
    return holds;
}

/// The nodes among which a folder belongs; null when the tree doesn't have the folder around it.
QList<FileNode> *levelOf(QList<FileNode> &tree, const QString &root, const QString &folder)
{
    if (FileNames::folderOf(folder) == root)
        return &tree;
    const auto above = std::ranges::find_if(tree, [&folder](const FileNode &node) { return NotePaths::isBelow(folder, node.path); });
    return above == tree.end() ? nullptr : levelOf(above->children, above->path, folder);
}

void insert(QList<FileNode> &level, const FileNode &node) { level.insert(std::ranges::upper_bound(level, node, isBefore), node); }

std::optional<FileNode> take(QList<FileNode> &tree, const QString &root, const QString &folder)
{
    QList<FileNode> *const level = levelOf(tree, root, folder);
    const qsizetype index = level ? std::ranges::find(*level, folder, &FileNode::path) - level->begin() : 0;
    return level && index < level->size() ? std::optional(level->takeAt(index)) : std::nullopt;
}

void place(FileNode &node, const QString &path)
{
    for (FileNode &child : node.children)
        place(child, NotePaths::moved(child.path, node.path, path));
    node.path = path;
}

} // namespace

QList<FileNode> FileNode::withoutNotes(const QString &folder, const QSet<QString> &excluding)
{
    QList<FileNode> nodes;
    holdsNotes(folder, excluding, nodes);
    std::ranges::stable_sort(nodes, isBefore);
    return nodes;
}

QList<FileNode> FileNode::folders(const QString &folder, const QSet<QString> &excluding, const QList<FileNode> &known)
{
    Children found;
    const auto enters = [&](const QString &path, const FolderEntry &entry) {
        if (excluding.contains(path) || Packages::isPackageName(entry.name))
            return false;
        found[FileNames::folderOf(path)].append({path, entry.name, {}});
        return path.count(u'/') - folder.count(u'/') <= deepest;
    };
    const NoteFolderWalk::Unlisted unlisted = NoteFolderWalk::forEachItem(folder, enters, [](const QString &, const FolderEntry &) {});
    if (!unlisted.isEmpty()) {
        Children before;
        collect(known, folder, before);
        for (const FileError &missing : unlisted)
            collect(before.value(missing.file), missing.file, found);
    }
    return tree(folder, found);
}

QString FileNode::add(QList<FileNode> &tree, const QString &root, const QString &wanted)
{
    QList<FileNode> *const level = levelOf(tree, root, wanted);
    if (!level)
        return {};
    QString path = wanted;
    for (int number = 2; std::ranges::find(*level, path, &FileNode::path) != level->end(); ++number)
        path = FileNames::numbered(wanted, number);
    insert(*level, {path, FileNames::fileName(path), {}});
    return path;
}

void FileNode::move(QList<FileNode> &tree, const QString &root, const QString &from, const QString &to)
{
    std::optional<FileNode> node = take(tree, root, from);
    QList<FileNode> *const level = node && !to.isEmpty() ? levelOf(tree, root, to) : nullptr;
    if (!level || std::ranges::find(*level, to, &FileNode::path) != level->end())
        return;
    node->name = FileNames::fileName(to);
    place(*node, to);
    insert(*level, *node);
}

void FileNode::rename(QList<FileNode> &tree, const QString &root, const QString &folder, const QString &name)
{
    if (std::optional<FileNode> node = take(tree, root, folder)) {
        node->name = name;
        insert(*levelOf(tree, root, folder), *node);
    }
}

// Not defaulted: the compiler gives up on a type that holds a list of itself.
bool operator==(const FileNode &left, const FileNode &right)
{
    return left.path == right.path && left.name == right.name && left.children == right.children;
}
