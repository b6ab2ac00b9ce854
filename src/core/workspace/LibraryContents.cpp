/*
 * Derives positions, templates, the tag tree and counts from the list of notes. derive() rebuilds
 * everything, while place() swaps single notes and corrects the counts by taking the old one out
 * and putting the new one in; it leaves templates and the tag tree alone. Both use count() for
 * direct folders and tags, then rebuild the totals with subfolders.
 */
#include "core/workspace/LibraryContents.h"

#include "core/notes/SystemFolders.h"

#include <QStringTokenizer>

namespace {

// "a/b" gives "a", and "a", which has no slash, gives the empty path that ends the climb in
// withSubfolders().
QString parentOf(const QString &path) { return path.first(std::max<qsizetype>(0, path.lastIndexOf(u'/'))); }

QHash<QString, int> withSubfolders(const QHash<QString, int> &direct)
{
    // Each count is added to its folder and all above: {"a": 1, "a/b": 2} becomes {"a": 3, "a/b":
    // 2}. Notes directly in the root get no entry.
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
    // As a set, it counts a note once per level: "a/b" and "a/c" together give "a", "a/b" and
    // "a/c".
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

void add(QHash<QString, int> &counts, const QString &key, int by)
{
    // Entries that reach zero go, so folders and tags without notes don't linger as keys.
    if ((counts[key] += by) == 0)
        counts.remove(key);
}

} // namespace

bool LibraryContents::isIn(QLatin1StringView systemFolder, const NoteSummary &note)
{
    const QString &folder = note->folder;
    // The slash keeps similar names apart: for "x", "x/y" matches but "xy" doesn't.
    return folder.startsWith(systemFolder) && (folder.size() == systemFolder.size() || folder[systemFolder.size()] == u'/');
}

bool LibraryContents::hides(const NoteSummary &note)
{
    return isLeaving(note) || isIn(SystemFolders::archive, note) || isIn(SystemFolders::trash, note) || isIn(SystemFolders::templates, note);
}

void LibraryContents::derive()
{
    positions.clear();
    positions.reserve(notes.size());
    templates.clear();
    directFolderCounts.clear();
    tagCounts.clear();
    activeCount = taskCount = 0;

    QList<NoteSummary> active = notes; // a copy of its own only when notes are hidden
    active.removeIf(hides);
    for (const NoteSummary &note : std::as_const(notes)) {
        positions.insert(note->path, positions.size());
        if (isIn(SystemFolders::templates, note))
            templates.append(note);
        count(note, 1);
    }
    folderCounts = withSubfolders(directFolderCounts);
    tags = TagNode::tree(active);
    std::stable_sort(templates.begin(), templates.end(), [](const NoteSummary &left, const NoteSummary &right) {
        return left->titleOrder < right->titleOrder;
    });
}

void LibraryContents::place(const QHash<QString, NoteSummary> &placed)
{
    if (placed.isEmpty())
        return; // or the table of all notes would be copied
    for (const auto &[path, note] : placed.asKeyValueRange()) {
        // Each key has to be a known path, since value() answers 0 for others.
        const qsizetype position = positions.value(path);
        count(notes.at(position), -1);
        count(note, 1);
        notes[position] = note;
        if (note->path != path) {
            positions.remove(path);
            positions.insert(note->path, position);
        }
    }
    folderCounts = withSubfolders(directFolderCounts);
}

void LibraryContents::count(const NoteSummary &note, int by)
{
    add(directFolderCounts, note->folder, by);
    if (hides(note))
        return;
    activeCount += by;
    taskCount += note->openTaskCount > 0 ? by : 0;
    for (const QString &tag : allLevels(note->tagKeys))
        add(tagCounts, tag, by);
}
