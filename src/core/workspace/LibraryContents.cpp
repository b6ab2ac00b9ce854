#include "core/workspace/LibraryContents.h"

#include "core/notes/SystemFolders.h"

#include <QStringTokenizer>

namespace {

QString parentOf(const QString &path) { return path.first(std::max<qsizetype>(0, path.lastIndexOf(u'/'))); }

QHash<QString, int> withSubfolders(const QHash<QString, int> &direct)
{
    QHash<QString, int> counts;
    for (auto count = direct.begin(); count != direct.end(); ++count) {
        for (QString folder = count.key(); !folder.isEmpty(); folder = parentOf(folder))
            counts[folder] += count.value();
    }
    return counts;
}

/// The tags and all above them: "a/b/c" also counts as "a" and "a/b".
QSet<QString> allLevels(const QStringList &tags)
{
    QSet<QString> levels;
    for (const QString &tag : tags) {
        QString level;
        for (const QStringView part : QStringTokenizer(tag, u'/', Qt::SkipEmptyParts)) {
            if (!level.isEmpty())
                level += u'/';
            level += part;
            levels.insert(level);
        }
    }
    return levels;
}

} // namespace

void LibraryContents::derive()
{
    positions.clear();
    positions.reserve(notes.size());
    templates.clear();
    tagCounts.clear();
    taskCount = 0;

    QList<NoteSummary> active = notes; // a copy of its own only when notes are hidden
    active.removeIf([](const NoteSummary &note) { return SystemFolders::hide(note->relativePath()); });
    for (const NoteSummary &note : std::as_const(notes)) {
        positions.insert(note->path, positions.size());
        if (SystemFolders::contains(SystemFolders::templates, note->relativePath()))
            templates.append(note);
        if (SystemFolders::hide(note->relativePath()))
            continue;
        taskCount += note->openTaskCount > 0;
        for (const QString &tag : allLevels(note->tagKeys))
            ++tagCounts[tag];
    }
    activeCount = int(active.size());
    countByFolder();
    tags = TagNode::tree(active);
    std::stable_sort(templates.begin(), templates.end(), [](const NoteSummary &left, const NoteSummary &right) {
        return left->titleOrder < right->titleOrder;
    });
}

void LibraryContents::countByFolder()
{
    directFolderCounts.clear();
    for (const NoteSummary &note : std::as_const(notes))
        ++directFolderCounts[note->folder];
    folderCounts = withSubfolders(directFolderCounts);
}
