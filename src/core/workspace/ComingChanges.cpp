/*
 * Keeps the changes that were asked for but not yet carried out, and lays them over the notes and
 * folders read from the drive. Both `over` methods take what was read by value, alter the copy and
 * hand it back, so a fresh reading can be overlaid at any time. Pending entries are keyed by the
 * paths the drive has now. That is why `move` must rewrite them once files have really moved, and
 * why `take` and the `over` for notes drop what has come true.
 */
#include "core/workspace/ComingChanges.h"

#include "base/FileNames.h"
#include "core/notes/MovedPaths.h"
#include "core/notes/NoteIDs.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"

#include <algorithm>
#include <ranges>

using FileMover::Moved;

namespace {

// The summary passed in stays as it is: its facts are copied, and what follows from the title is
// derived again.
NoteSummary withTitle(const NoteSummary &note, const QString &title)
{
    auto facts = std::make_shared<NoteFacts>(note.facts());
    facts->title = title;
    facts->derive();
    return NoteSummary(facts);
}

bool leaves(const Moved &item, const QString &root) { return item.to.isEmpty() || SystemFolders::isPutAway(item.to, root); }

/// The folder in which lists show a note that is on its way.
QString shownIn(const QString &note, const Moved &item, const QString &root)
{
    if (leaves(item, root))
        return LibraryContents::nowhere;
    // With root `/w`, a note `/w/x/A/n` and an item going from `/w/x/A` to `/w/A`, this is `/w/A`,
    // and `A` is returned. The root itself is the empty string.
    const QString folder = FileNames::folderOf(NotePaths::moved(note, item.from, item.to));
    return folder == root ? QString() : NotePaths::relative(folder, root);
}

// Rewrites the keys only, as the values are titles or bare names. An entry whose path has no place
// any more is dropped.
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
    // What lists show counts just for the first title. Asking for B and then C over a shown A
    // gives A, B, C; going back to A gives B, C, A.
    if (given.isEmpty())
        given.append(shown);
    given.removeAll(title);
    given.append(title);
}

void ComingChanges::keepTitle(const QString &note, const QString &title)
{
    const auto given = titles.find(note);
    if (given == titles.end())
        return;
    given->removeAll(title);
    // A single title left is no change to wait for. From A, B without B nothing remains; from A,
    // B, C without C the note is getting B again.
    if (given->size() < 2)
        titles.erase(given);
}

void ComingChanges::move(const QList<FileMover::Moved> &items)
{
    const MovedPaths paths(items);
    notes = moved(notes, paths);
    making = moved(making, paths);
    titles = moved(titles, paths);
    folders = moved(folders, paths);
    names = moved(names, paths);
    for (QList<Moved> &going : moves) {
        // Both ends are rewritten, so a move that has been done has the same path twice.
        for (Moved &item : going)
            item = {paths.now(item.from), paths.now(item.to)};
        going.removeIf([](const Moved &item) { return item.from.isEmpty() || item.from == item.to; }); // the drive has done these
    }
}

void ComingChanges::take(const QList<NoteSummary> &read)
{
    // `making` holds some of `notes`, so there is nothing to remove from it either.
    if (notes.isEmpty())
        return; // nearly always
    for (const NoteSummary &note : read) {
        // What was read before another note gave the name up is that one.
        if (notes.contains(note->path) && note->id == NoteIDs::id(note->path)) {
            notes.remove(note->path);
            making.remove(note->path);
        }
    }
}

bool ComingChanges::concern(const QString &folder) const
{
    const auto isAround = [&folder](const QString &item) { return NotePaths::isWithin(folder, item); };
    const auto isMoving = [&isAround](const QList<Moved> &going) {
        return std::ranges::any_of(going, [&isAround](const Moved &item) { return isAround(item.from) || isAround(item.to); });
    };
    return std::ranges::any_of(folders, isAround) || std::ranges::any_of(names.keys(), isAround) || std::ranges::any_of(moves, isMoving);
}

// Moves between ordinary folders don't count, even if the file lies in what moves.
bool ComingChanges::takeAway(const QString &file, const QString &root) const
{
    return std::ranges::any_of(moves | std::views::join, [&](const Moved &item) {
        return NotePaths::isWithin(file, item.from) && (leaves(item, root) || SystemFolders::isPutAway(item.from, root));
    });
}

LibraryContents ComingChanges::over(LibraryContents read, const QString &root)
{
    QHash<QString, NoteSummary> placed;
    const auto show = [&](const NoteSummary &note, const Moved &item) {
        auto facts = std::make_shared<NoteFacts>(note.facts());
        facts->folder = shownIn(note->path, item, root);
        // The path stays the one on the drive; just the folder shown is another. A later move of
        // the same note replaces an earlier one.
        placed.insert(note->path, NoteSummary(facts));
    };
    for (const Moved &item : moves | std::views::join) {
        if (const auto position = read.positions.constFind(item.from); position != read.positions.cend()) {
            show(read.notes.at(*position), item);
            continue;
        }
        if (!leaves(item, root) && !SystemFolders::isPutAway(item.from, root))
            continue; // the folder shows elsewhere, and its notes in it
        // A folder that goes away or comes back takes the notes at any depth below it along.
        for (const NoteSummary &note : std::as_const(read.notes)) {
            if (NotePaths::isBelow(note->path, item.from))
                show(note, item);
        }
    }
    // After the loop, so that the moves are matched against the notes as they were read.
    read.place(placed);

    // With A, B pending, a text that says A is shown as B and the entry stays. If it says B or an
    // unknown X, the entry goes and the text's own title shows.
    titles.removeIf([&read](const std::pair<const QString &, QStringList &> &coming) {
        const auto &[file, given] = coming;
        const auto position = read.positions.constFind(file);
        if (position == read.positions.cend())
            return false; // the drive may not give it now
        const NoteSummary note = read.notes.at(*position);
        if (note->title == given.last() || !given.contains(note->title))
            return true; // its text has it now, or somebody has typed another one
        read.notes[*position] = withTitle(note, given.last());
        return false;
    });
    return read;
}

QList<FileNode> ComingChanges::over(QList<FileNode> read, const QString &root, const QStringList &putAway) const
{
    for (const QString &folder : folders)
        FileNode::add(read, root, folder);
    for (const auto &[folder, name] : names.asKeyValueRange())
        FileNode::rename(read, folder, name);
    // The map is sorted by number, so later moves are laid over the outcome of earlier ones.
    for (const Moved &item : moves | std::views::join) {
        FileNode::show(read, root, item.from, leaves(item, root) ? QString() : item.to);
        bringBack(read, root, item, putAway);
    }
    return read;
}

void ComingChanges::bringBack(QList<FileNode> &tree, const QString &root, const Moved &item, const QStringList &putAway)
{
    if (leaves(item, root) || !SystemFolders::isPutAway(item.from, root))
        return;
    // The folder the item returns to may be gone as well, so it is added along with the folders
    // inside the item.
    QStringList folders{FileNames::folderOf(item.to)};
    for (const QString &folder : putAway) {
        if (NotePaths::isWithin(folder, item.from))
            folders.append(NotePaths::moved(folder, item.from, item.to));
    }
    for (const QString &folder : std::as_const(folders)) {
        // With root `/w` and folder `/w/a/b`, `end` goes 2, 4, -1, which adds `/w/a` and then
        // `/w/a/b`. For the root itself nothing is added.
        for (qsizetype end = root.size(); end >= 0 && end < folder.size();) { // those around it first
            end = folder.indexOf(u'/', end + 1);
            FileNode::add(tree, root, folder.first(end < 0 ? folder.size() : end));
        }
    }
}
