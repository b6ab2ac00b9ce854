/*
 * Removes the 32 hexadecimal digits that an export appends to names, from files as well as from
 * links to them. Constructing a Renaming renames everything on disk at once and remembers the new
 * names by old path. After that, newPath and withNewTargets translate, and both expect paths as
 * they were before the renaming.
 */
#include "core/interchange/PageIdentifiers.h"

#include "base/FileMover.h"
#include "base/Pattern.h"
#include "core/markdown/EditResult.h"
#include "core/markdown/LinkEdits.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/NoteFolderWalk.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString withoutMatches(const Pattern &pattern, const QString &text)
{
    return pattern.replace(text, [](const Pattern::Match &) { return QString(); });
}

/// Other computers compose characters otherwise.
QString key(const QString &path) { return path.normalized(QString::NormalizationForm_C); }

} // namespace

std::optional<QString> PageIdentifiers::nameWithout(const QString &name)
{
    static const Pattern pattern(uR"( [0-9a-f]{32}(?=(\.[A-Za-z0-9]+)?$))");
    const QString rest = withoutMatches(pattern, name);
    // Nothing is answered if the name has no identifier, or if only an extension would be left,
    // such as ".md".
    return rest == name || rest.isEmpty() || rest.startsWith(u'.') ? std::nullopt : std::optional(rest);
}

QString PageIdentifiers::targetWithout(const QString &target)
{
    // Unlike in a file name, this may occur in each part of a path: folders lose theirs before a
    // "/", files before the extension.
    static const Pattern pattern(uR"((%20| )[0-9a-f]{32}(?=[./)#]|$))");
    return withoutMatches(pattern, target);
}

PageIdentifiers::Renaming::Renaming(const QString &item) : m_item(item)
{
    QStringList paths = {item};
    const auto enters = [&paths](const QString &path, const FolderEntry &) {
        paths.append(path);
        return true;
    };
    if (QFileInfo(item).isDir()) {
        NoteFolderWalk::forEachItem(item, enters, [&](const QString &path, const FolderEntry &entry) {
            paths.append(path);
            if (entry.kind == FolderEntry::File)
                m_files.append(path);
        });
    } else {
        m_files.append(item);
    }
    // These remain the old paths, as they are collected before the renaming.
    m_files.sort();
    for (const QString &path : paths)
        m_all.insert(key(path));
    // What a folder holds before the folder itself: until then the old paths are right.
    std::ranges::sort(paths, std::greater());
    // In falling order "a/b" comes before "a", because a path sorts after its own beginning.
    for (const QString &path : paths)
        rename(path);
}

void PageIdentifiers::Renaming::rename(const QString &path)
{
    const auto name = nameWithout(QFileInfo(path).fileName());
    if (!name)
        return;
    // The name is taken from the answer, since it may have got a number. If the move fails nothing
    // is noted, and newPath goes on giving the old name.
    if (const auto moved = FileMover::move(path, QFileInfo(path).path() + u'/' + *name, NameTaken::Number))
        m_names.insert(key(path), QFileInfo(*moved).fileName());
}

QString PageIdentifiers::Renaming::newPath(const QString &oldPath) const
{
    const QFileInfo info(oldPath);
    // Goes up folder by folder until the item itself, whose own folder is kept as it is. For the
    // item "/t/A ID" the old path "/t/A ID/B ID.md" gives "/t/A", then "/t/A/B.md".
    const QString folder = oldPath.size() > m_item.size() ? newPath(info.path()) : info.path();
    return folder + u'/' + m_names.value(key(oldPath), info.fileName());
}

QString PageIdentifiers::Renaming::withNewTargets(const QString &text, const QString &oldPath) const
{
    // The target may hold pairs of parentheses.
    static const Pattern pattern(uR"(\]\(((?:[^()\n]|\([^()\n]*\))*+)\))");
    QList<TextReplacement> edits;
    LinkEdits::forEachOutsideCode(text, pattern, u"](", [&](const Pattern::Match &match) {
        const QString target = match.text(1).toString();
        if (const QString now = newTarget(target, QFileInfo(oldPath).path()); now != target)
            edits.append({*match.group(1), now});
    });
    return LinkEdits::apply(edits, text).value_or(text);
}

QString PageIdentifiers::Renaming::newTarget(const QString &target, const QString &oldFolder) const
{
    const QString shortened = targetWithout(target);
    // Targets without an identifier and those with a scheme stay as they are.
    if (shortened == target || LinkPath::hasScheme(target))
        return target;
    const auto pathOf = [](const QString &target, const QString &folder) {
        const QStringView path = LinkPath::path(target);
        // A path that can't be decoded is taken as written.
        return QDir::cleanPath(folder + u'/' + LinkPath::decoded(path).value_or(path.toString()));
    };
    const QString oldPath = pathOf(target, oldFolder);
    // Leads to nothing in this item, so there is no new name to look up and shortening must do.
    if (!m_all.contains(key(oldPath)))
        return shortened;
    // Two pages of one name can't both have it.
    const QString folder = newPath(oldFolder);
    const QString path = newPath(oldPath);
    // If "A ID1.md" and "A ID2.md" both want "A.md", one of them gets a number, and the shortened
    // link would lead to the other. Then the real new path is written, followed by whatever came
    // after the path in the target, such as "#part".
    if (key(pathOf(shortened, folder)) == key(path))
        return shortened;
    return LinkPath::relative(folder, path) + target.sliced(LinkPath::path(target).size());
}
