#pragma once

#include <QHash>
#include <QSet>
#include <QStringList>

#include <optional>

/// The identifiers that some programs put behind the names of exported pages: "旅行 0123456789abcdef0123456789abcdef.md".
namespace PageIdentifiers {

/// Nothing when the name has none, or nothing else.
std::optional<QString> nameWithout(const QString &name);
/// A link's target without any.
QString targetWithout(const QString &target);

/// What a folder of such pages holds, from before they got their names to after it.
class Renaming {
public:
    /// Renames `item` and everything in it.
    explicit Renaming(const QString &item);

    /// The old paths of all files, links to files left out.
    const QStringList &files() const { return m_files; }
    int count() const { return int(m_names.size()); }
    QString newPath(const QString &oldPath) const;
    /// The text of the note that was at `oldPath`, with links to the names that the pages really have now.
    QString withNewTargets(const QString &text, const QString &oldPath) const;

private:
    void rename(const QString &path);
    QString newTarget(const QString &target, const QString &oldFolder) const;

    QString m_item;
    QStringList m_files;
    QSet<QString> m_all;
    QHash<QString, QString> m_names; ///< by the old path
};

} // namespace PageIdentifiers
