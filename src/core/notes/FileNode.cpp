/*
 * Builds the tree of a workspace's folders and edits it in place when folders come, go or get
 * another name. `folders` walks the disk into a map from each folder to its children and then
 * assembles the sorted tree; `withoutNotes` instead gives a flat list of the outermost folders
 * that hold no note. Both take what was known before, to fill in for folders that can't be listed
 * now. The editing functions find the list that has a folder, take the node out and insert it
 * again, which relies on every level staying sorted by name.
 */
#include "core/notes/FileNode.h"

#include "base/FailingDrive.h"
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

// Flattens a tree into the map, with an entry for every node. An entry that is there already is
// replaced.
void collect(const QList<FileNode> &nodes, const QString &folder, Children &children)
{
    children.insert(folder, nodes);
    for (const FileNode &node : nodes)
        collect(node.children, node.path, children);
}

QList<FileNode> tree(const QString &folder, const Children &children)
{
    // A folder without an entry gives an empty list, which ends the recursion.
    QList<FileNode> nodes = children.value(folder);
    std::ranges::stable_sort(nodes, isBefore);
    // Children come from the map alone; whatever a node brought along from an older tree is
    // overwritten.
    for (FileNode &node : nodes)
        node.children = tree(node.path, children);
    return nodes;
}

/// Whether a note lies in the folder or below. Collects the outermost folders there that hold none.
bool holdsNotes(const QString &folder, const QSet<QString> &excluding, const QList<FileNode> &known, QList<FileNode> &without)
{
    bool holds = false;
    const auto entries = listFolder(folder);
    if (!entries && isNothingThere(entries.error().code))
        return false;
    if (!entries) {
        // There but unreadable for now: the noteless folders known below it are kept. The folder
        // itself counts as holding notes unless it was known not to, so that a failing drive
        // doesn't make it look empty.
        std::ranges::copy_if(known, std::back_inserter(without), [&folder](const FileNode &node) { return node.path.startsWith(folder + u'/'); });
        return std::ranges::find(known, folder, &FileNode::path) == known.end();
    }
    for (const FolderEntry &entry : *entries) {
        const QString path = folder + u'/' + entry.name;
        if (entry.name.startsWith(u'.') || excluding.contains(path))
            continue;
        if (entry.kind != FolderEntry::Folder) {
            // No early return at the first note, since the folders that follow must still be
            // looked at.
            holds |= NotePaths::isNote(entry.name);
            continue;
        }
        QList<FileNode> inside;
        // `inside` is dropped when the folder holds no note, as the folder then stands for all
        // below it. With "a/x.md" and the empty folders "a/b" and "c/d", the result is "a/b" and
        // "c".
        if (holdsNotes(path, excluding, known, inside)) {
            holds = true;
            without += inside;
        } else {
            without.append({path, entry.name, {}});
        }
    }
    return holds;
}

/// The nodes among which the tree has a folder; null when it hasn't.
QList<FileNode> *levelWith(QList<FileNode> &tree, const QString &folder)
{
    // Read as const, so that searching doesn't detach a shared list.
    for (const FileNode &node : std::as_const(tree)) {
        if (node.path == folder)
            return &tree;
    }
    for (qsizetype index = 0; index < tree.size(); ++index) {
        // Goes down only where the folder is known to be. `tree[index]` then detaches, so the
        // pointer leads into this tree and not into a copy shared with another. It is good only
        // until the list changes.
        if (FileNode::contains(tree.at(index).children, folder))
            return levelWith(tree[index].children, folder);
    }
    return nullptr;
}

// The folder must be in the level: the result of the search is used without a test for the end.
FileNode &nodeIn(QList<FileNode> &level, const QString &folder) { return *std::ranges::find(level, folder, &FileNode::path); }

/// The folders beside this place; null when there is none, or the tree doesn't have the folder around it.
QList<FileNode> *levelFor(QList<FileNode> &tree, const QString &root, const QString &place)
{
    // An empty place has no folder around it, which no node matches, so the answer is null.
    const QString around = place.isEmpty() ? QString() : FileNames::folderOf(place);
    if (around == root)
        return &tree;
    QList<FileNode> *const level = levelWith(tree, around);
    return level ? &nodeIn(*level, around).children : nullptr;
}

// Needs a sorted level. A node with an equal name goes behind those already there.
void insert(QList<FileNode> &level, const FileNode &node) { level.insert(std::ranges::upper_bound(level, node, isBefore), node); }

std::optional<FileNode> take(QList<FileNode> &tree, const QString &folder)
{
    QList<FileNode> *const level = levelWith(tree, folder);
    // The node's address less that of the first element is its index.
    return level ? std::optional(level->takeAt(&nodeIn(*level, folder) - level->data())) : std::nullopt;
}

void place(FileNode &node, const QString &path)
{
    // Children first, while `node.path` is still the old prefix: from "/w/a" to "/w/b", the child
    // "/w/a/x" becomes "/w/b/x". Once the node's path is set, the old prefix is lost.
    for (FileNode &child : node.children)
        place(child, NotePaths::moved(child.path, node.path, path));
    node.path = path;
}

} // namespace

QList<FileNode> FileNode::withoutNotes(const QString &folder, const QSet<QString> &excluding, const QList<FileNode> &known)
{
    QList<FileNode> nodes;
    // The answer for the folder itself is ignored: it is never in the list, even when it holds no
    // note at all.
    holdsNotes(folder, excluding, known, nodes);
    std::ranges::stable_sort(nodes, isBefore);
    return nodes;
}

QList<FileNode> FileNode::folders(const QString &folder, const QSet<QString> &excluding, const QList<FileNode> &known)
{
    Children found;
    const auto enters = [&](const QString &path, const FolderEntry &entry) {
        // Refused before it is recorded, so neither the folder nor anything below it appears.
        if (excluding.contains(path) || Packages::isPackageName(entry.name))
            return false;
        found[FileNames::folderOf(path)].append({path, entry.name, {}});
        // In "/w", the folder "/w/a" is at depth 1. One at depth 11 is still entered, and its
        // children at depth 12 are recorded but not entered.
        return path.count(u'/') - folder.count(u'/') <= deepest;
    };
    const NoteFolderWalk::Unlisted unlisted = NoteFolderWalk::forEachItem(folder, enters, [](const QString &, const FolderEntry &) {});
    // A folder that couldn't be listed gets back the whole branch it had before, instead of
    // seeming to have lost its subfolders.
    if (!unlisted.isEmpty()) {
        Children before;
        collect(known, folder, before);
        for (const FileError &missing : unlisted)
            collect(before.value(missing.file), missing.file, found);
    }
    return tree(folder, found);
}

bool FileNode::contains(const QList<FileNode> &tree, const QString &folder)
{
    return std::ranges::any_of(tree, [&folder](const FileNode &node) { return node.path == folder || contains(node.children, folder); });
}

bool FileNode::add(QList<FileNode> &tree, const QString &root, const QString &folder)
{
    // False when the folder is in the tree already, and also when the one around it isn't.
    QList<FileNode> *const level = contains(tree, folder) ? nullptr : levelFor(tree, root, folder);
    if (level)
        insert(*level, {folder, FileNames::fileName(folder), {}});
    return level;
}

void FileNode::move(QList<FileNode> &tree, const QString &root, const QString &from, const QString &to)
{
    // Taken out before the target is looked up, because removal shifts the nodes that a pointer
    // would lead to. A node that has no place at its new path stays out of the tree.
    std::optional<FileNode> node = take(tree, from);
    QList<FileNode> *const level = node && !contains(tree, to) ? levelFor(tree, root, to) : nullptr;
    if (!level)
        return;
    // Name and paths must be right before the insertion, which sorts by the name.
    node->name = FileNames::fileName(to);
    place(*node, to);
    insert(*level, *node);
}

void FileNode::rename(QList<FileNode> &tree, const QString &folder, const QString &name)
{
    QList<FileNode> *const level = levelWith(tree, folder);
    if (!level)
        return;
    // Only the shown name changes, the path doesn't. Taking the node out and inserting it again
    // puts it where the new name sorts.
    FileNode node = level->takeAt(&nodeIn(*level, folder) - level->data());
    node.name = name;
    insert(*level, node);
}

void FileNode::show(QList<FileNode> &tree, const QString &root, const QString &folder, const QString &place)
{
    // The node keeps its path and merely appears beside `place`. Without such a level, as with an
    // empty place, it is gone from the tree.
    std::optional<FileNode> node = take(tree, folder);
    QList<FileNode> *const level = node ? levelFor(tree, root, place) : nullptr;
    if (!level)
        return;
    // Shown at "/w/b", the folder "/w/a" is named "b". When both end alike, the node keeps the
    // name it has, which `rename` may have set.
    if (const QString name = FileNames::fileName(place); name != FileNames::fileName(folder))
        node->name = name;
    insert(*level, *node);
}

// Not defaulted: the compiler gives up on a type that holds a list of itself.
bool operator==(const FileNode &left, const FileNode &right)
{
    // Comparing the lists calls this operator again for each pair of children, down to the leaves.
    return left.path == right.path && left.name == right.name && left.children == right.children;
}
