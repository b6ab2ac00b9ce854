#include "core/workspace/ComingChanges.h"

#include "core/notes/MovedPaths.h"

namespace {

NoteSummary withTitle(const NoteSummary &note, const QString &title)
{
    auto facts = std::make_shared<NoteFacts>(note.facts());
    facts->title = title;
    facts->derive();
    return NoteSummary(facts);
}

template <typename Value> QHash<QString, Value> moved(const QHash<QString, Value> &values, const MovedPaths &paths)
{
    QHash<QString, Value> now;
    for (const auto &[path, value] : values.asKeyValueRange()) {
        if (const QString place = paths.now(path); !place.isEmpty())
            now.insert(place, value);
    }
    return now;
}

template <typename Items> Items moved(const Items &items, const MovedPaths &paths)
{
    Items now;
    for (const QString &item : items) {
        if (const QString place = paths.now(item); !place.isEmpty())
            now << place;
    }
    return now;
}

} // namespace

void ComingChanges::retitle(const QString &note, const QString &title, const QString &shown)
{
    QStringList &given = titles[note];
    if (given.isEmpty())
        given.append(shown);
    given.removeAll(title);
    given.append(title);
}

void ComingChanges::keepTitle(const QString &note)
{
    const auto given = titles.find(note);
    if (given == titles.end())
        return;
    given->removeLast();
    if (given->size() < 2)
        titles.erase(given);
}

void ComingChanges::move(const QList<FileMover::Moved> &items)
{
    const MovedPaths paths(items);
    notes = moved(notes, paths);
    titles = moved(titles, paths);
    folders = moved(folders, paths);
    names = moved(names, paths);
}

QSet<QString> ComingChanges::take(const QList<NoteSummary> &read)
{
    QSet<QString> come;
    if (notes.isEmpty())
        return come; // nearly always
    for (const NoteSummary &note : read) {
        if (notes.remove(note->path))
            come.insert(note->path);
    }
    return come;
}

LibraryContents ComingChanges::over(LibraryContents read)
{
    titles.removeIf([&read](const std::pair<const QString &, QStringList &> &coming) {
        const auto &[file, given] = coming;
        const auto position = read.positions.constFind(file);
        if (position == read.positions.cend())
            return true;
        const NoteSummary note = read.notes.at(*position);
        if (note->title == given.last() || !given.contains(note->title))
            return true; // its text has it now, or somebody has typed another one
        read.notes[*position] = withTitle(note, given.last());
        return false;
    });
    return read;
}

QList<FileNode> ComingChanges::over(QList<FileNode> read, const QString &root) const
{
    for (const QString &folder : folders)
        FileNode::add(read, root, folder);
    for (const auto &[folder, name] : names.asKeyValueRange())
        FileNode::rename(read, root, folder, name);
    return read;
}
