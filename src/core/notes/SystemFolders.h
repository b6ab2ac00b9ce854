#pragma once

#include <QStringList>

/// The folders of a workspace that have a role of their own, directly below its root. They needn't exist.
namespace SystemFolders {

inline constexpr QLatin1StringView archive("_Archive");
inline constexpr QLatin1StringView trash(".trash");
inline constexpr QLatin1StringView templates("_Templates");

inline QString path(const QString &root, QLatin1StringView folder) { return root + u'/' + folder; }

/// The folders that hold what was put away, each thing at the place below them that it had below the root.
struct Mirrors {
    QString archive;
    QString trash;

    QStringList both() const { return {archive, trash}; }
};
inline Mirrors mirrors(const QString &root) { return {path(root, archive), path(root, trash)}; }

/// Whether something lies in the folder. The path is the one below the root.
inline bool contains(QLatin1StringView folder, QStringView relativePath)
{
    return relativePath.startsWith(folder) && relativePath.size() > folder.size() && relativePath[folder.size()] == u'/';
}
/// Whether something lies in the archive or the trash.
inline bool isPutAway(const QString &path, const QString &root)
{
    const Mirrors folders = mirrors(root);
    return path.startsWith(folders.archive + u'/') || path.startsWith(folders.trash + u'/');
}
/// Whether the ordinary lists and counts leave a note out: it is archived, in the trash, or a template.
inline bool hide(QStringView relativePath)
{
    return contains(archive, relativePath) || contains(trash, relativePath) || contains(templates, relativePath);
}

} // namespace SystemFolders
