#include "core/notes/FileNode.h"

#include "base/NameOrder.h"
#include "core/notes/Packages.h"

#include <QDirIterator>

namespace {

constexpr int deepest = 11;

QList<FileNode> folders(const QString &folder, const QSet<QString> &excluding, int depth)
{
    if (depth > deepest)
        return {};
    QList<FileNode> nodes;
    QDirIterator entries(folder, QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks);
    while (entries.hasNext()) {
        const QString path = entries.next();
        const QString name = entries.fileName();
        if (!name.startsWith(u'.') && !excluding.contains(path) && !Packages::isPackageName(name))
            nodes.append({path, name, folders(path, excluding, depth + 1)});
    }
    std::stable_sort(nodes.begin(), nodes.end(), [](const FileNode &left, const FileNode &right) {
        return NameOrder::isBefore(left.name, right.name);
    });
    return nodes;
}

} // namespace

QList<FileNode> FileNode::folders(const QString &folder, const QSet<QString> &excluding)
{
    return ::folders(folder, excluding, 0);
}

// Not defaulted: the compiler gives up on a type that holds a list of itself.
bool operator==(const FileNode &left, const FileNode &right)
{
    return left.path == right.path && left.name == right.name && left.children == right.children;
}
