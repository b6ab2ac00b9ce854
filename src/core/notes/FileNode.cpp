#include "core/notes/FileNode.h"

#include "base/FileNames.h"
#include "base/FolderListing.h"
#include "base/NameOrder.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NotePaths.h"
#include "core/notes/Packages.h"

#include <QHash>

#include <algorithm>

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
    if (FileNames::folderOf(wanted) != root) {
        const auto above = std::ranges::find_if(tree, [&wanted](const FileNode &node) { return NotePaths::isBelow(wanted, node.path); });
        return above == tree.end() ? QString() : add(above->children, above->path, wanted);
    }
    QString path = wanted;
    for (int number = 2; std::ranges::find(tree, path, &FileNode::path) != tree.end(); ++number)
        path = FileNames::numbered(wanted, number);
    const FileNode node{path, FileNames::fileName(path), {}};
    tree.insert(std::ranges::upper_bound(tree, node, isBefore), node);
    return path;
}

void FileNode::remove(QList<FileNode> &tree, const QString &folder)
{
    tree.removeIf([&folder](const FileNode &node) { return node.path == folder; });
    for (FileNode &node : tree) {
        if (NotePaths::isBelow(folder, node.path))
            remove(node.children, folder);
    }
}

// Not defaulted: the compiler gives up on a type that holds a list of itself.
bool operator==(const FileNode &left, const FileNode &right)
{
    return left.path == right.path && left.name == right.name && left.children == right.children;
}
