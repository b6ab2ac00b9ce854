/*
 * Works on the text of paths alone, without asking the disk. Base name and note check share one
 * rule for where an extension starts.
 */
#include "core/notes/NotePaths.h"

#include "core/markdown/FileExtensions.h"

namespace {

QStringView fileName(QStringView path) { return path.sliced(path.lastIndexOf(u'/') + 1); }

/// Where the extension's dot stands. A dot at the start only hides a file.
qsizetype dot(QStringView name)
{
    const qsizetype dot = name.lastIndexOf(u'.');
    // "plan.v2.md" is cut at 7, giving "plan.v2"; ".md" has no extension and so is no note.
    return dot > 0 ? dot : name.size();
}

} // namespace

QString NotePaths::baseName(QStringView path)
{
    const QStringView name = fileName(path);
    return name.first(dot(name)).toString();
}

bool NotePaths::isNote(QStringView path)
{
    const QStringView name = fileName(path);
    const qsizetype end = dot(name);
    return end < name.size() && markdownExtensions().contains(name.sliced(end + 1).toString().toLower());
}

QString NotePaths::relative(const QString &path, const QString &root)
{
    return path != root && isWithin(path, root) ? path.sliced(root.size() + 1) : path;
}

QString NotePaths::moved(const QString &path, const QString &from, const QString &to)
{
    // The rest keeps its leading slash; for the item itself it is empty, which leaves just `to`.
    return isWithin(path, from) ? to + path.sliced(from.size()) : path;
}
