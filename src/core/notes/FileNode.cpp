#include "core/notes/FileNode.h"

#include "base/FileNames.h"
#include "base/NameOrder.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/Packages.h"

#include <QHash>

#include <algorithm>

namespace {

constexpr qsizetype deepest = 11;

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
    std::stable_sort(nodes.begin(), nodes.end(), [](const FileNode &left, const FileNode &right) {
        return NameOrder::isBefore(left.name, right.name);
    });
    for (FileNode &node : nodes)
        node.children = tree(node.path, children);
    return nodes;
}

} // namespace

QList<FileNode> FileNode::folders(const QString &folder, const QSet<QString> &excluding, const QList<FileNode> &known)
{
    Children found;
    const auto enters = [&](const QString &path, const FolderEntry &entry) {
        if (excluding.contains(path) || Packages::isPackageName(entry.name))
            return false;
        found[FileNames::folderOf(path)].append({path, entry.name, {}});
        return path.count(u'/') - folder.count(u'/') <= deepest;
    };
    const QStringList unlisted = NoteFolderWalk::forEachItem(folder, enters, [](const QString &, const FolderEntry &) {});
    if (!unlisted.isEmpty()) {
        Children before;
        collect(known, folder, before);
        for (const QString &missing : unlisted)
            collect(before.value(missing), missing, found);
    }
    return tree(folder, found);
}

// Not defaulted: the compiler gives up on a type that holds a list of itself.
bool operator==(const FileNode &left, const FileNode &right)
{
    return left.path == right.path && left.name == right.name && left.children == right.children;
}
