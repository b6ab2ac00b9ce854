/*
 * Carries notes and folders between the tree of notes and its mirrors, undoes such moves, and
 * works out the paths between the two. A move settles its target first, checks whether an obstacle
 * forbids it, leaves the renaming to FileMover, and at the end removes mirror folders that became
 * empty. The list of what really moved is what moveBack needs to undo exactly that. No state is
 * kept here: callers pass the mirrors each time.
 */
#include "core/notes/NoteMover.h"

#include "base/Characters.h"
#include "base/FileNames.h"
#include "base/FolderBounds.h"
#include "base/FolderListing.h"
#include "base/Vaults.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"

#include <QDir>
#include <QFile>
#include <QSet>

#include <algorithm>
#include <unistd.h>

using namespace Qt::StringLiterals;
using FileNames::folderOf;
using NotePaths::isBelow;

namespace {

/// The trash, when the path lies in it.
std::optional<QString> trashAround(const QString &path, const QStringList &mirrors)
{
    const auto trash = std::ranges::find_if(mirrors, [&path](const QString &mirror) {
        return FileNames::fileName(mirror) == SystemFolders::trash && isBelow(path, mirror);
    });
    return trash == mirrors.end() ? std::nullopt : std::optional(*trash);
}

/// Where something goes that is thrown away. Links that were thrown away lead to other files: these get no company.
QString placeFor(const QString &target, const QStringList &mirrors)
{
    const auto trash = trashAround(target, mirrors);
    if (!trash)
        return target;
    QString place = *trash;
    // Goes down one level at a time, since a folder that realFolder names differently must carry
    // into the levels below. For "/w/T/a/b.md" in the trash "/w/T" the only step is "a"; a file
    // directly in the trash has none.
    for (const QString &name : folderOf(target).sliced(trash->size()).split(u'/', Qt::SkipEmptyParts))
        place = FileMover::realFolder(place + u'/' + name);
    return place + u'/' + FileNames::fileName(target);
}

/// What is thrown away or archived may not lie open there. Where else people move things is up to them.
std::optional<FileError> obstacle(const QString &from, const QString &to, const QStringList &mirrors)
{
    const bool isPutAway = std::ranges::any_of(mirrors, [&to](const QString &mirror) { return isBelow(to, mirror); });
    return isPutAway ? Vaults::obstacle(from, to) : std::nullopt;
}

// Keeps the first and last nine characters of a name longer than 20: one of 25 becomes 9 + 1 + 9 =
// 19.
QString shortened(const QString &folderName)
{
    constexpr qsizetype longest = 20;
    constexpr qsizetype shown = 9;
    const qsizetype count = Characters::count(folderName);
    if (count <= longest)
        return folderName;
    const QStringView start = Characters::prefix(folderName, shown);
    // sliced() wants an index in QString's own units, not in characters, so the size of the longer
    // prefix tells where the last nine begin.
    const QStringView end = QStringView(folderName).sliced(Characters::prefix(folderName, count - shown).size());
    return start.toString() + u'…' + end.toString();
}

} // namespace

NoteMover::Result NoteMover::move(const QString &from, const QString &to, const QStringList &mirrors, const FileMover::Announce &announce)
{
    const QString source = QDir::cleanPath(from);
    const QString target = placeFor(QDir::cleanPath(to), mirrors);
    // Nothing has moved yet, so the item's place is still its source and the list of moves stays
    // empty.
    if (const auto error = obstacle(source, target, mirrors))
        return {source, {}, error};
    const auto links = trashAround(target, mirrors) ? FileMover::Links::Kept : FileMover::Links::Followed;
    const FileMover::Merge merge = FileMover::merge(source, target, announce, links);
    prune(folderOf(source), mirrors);
    // A single move of the source itself tells the place it really got, under whatever free name.
    // When only something inside a folder moved, even one file, the entry's origin differs from
    // the source, and the target is the answer.
    const bool isWhole = merge.moved.size() == 1 && merge.moved.first().from == source;
    return {isWhole ? merge.moved.first().to : target, merge.moved, merge.error};
}

NoteMover::Result NoteMover::moveBack(const QList<FileMover::Moved> &moved, const QStringList &mirrors, const FileMover::Announce &announce)
{
    Result result;
    // Backwards, so that the last move is undone first and each step finds things as its own move
    // left them.
    for (auto item = moved.rbegin(); item != moved.rend(); ++item) {
        const auto error = obstacle(item->to, item->from, mirrors);
        const auto place = error ? *error : FileMover::move(item->to, placeFor(item->from, mirrors), NameTaken::Number, announce);
        if (!place) {
            result.error = place.error(); // the others can still go back
            continue;
        }
        result.moved.append({item->to, *place});
        result.place = *place;
    }
    // These entries describe the way back, so `from` is the place just left: the folders that the
    // undone move had filled.
    for (const FileMover::Moved &item : result.moved)
        prune(folderOf(item.from), mirrors);
    return result;
}

void NoteMover::prune(const QString &folder, const QStringList &mirrors)
{
    // A mirror doesn't lie below itself, so passing one finds no match here and leaves it alone.
    const auto mirror = std::ranges::find_if(mirrors, [&folder](const QString &mirror) { return isBelow(folder, mirror); });
    if (mirror == mirrors.end() || FolderBounds::leadsOut(folder))
        return;
    const QString desktopFile = u".DS_Store"_s; // file managers of other computers leave it everywhere
    // With the mirror "/w/A", the folder "/w/A/x/y" tries y, then x, and ends at A.
    for (QString empty = folder; isBelow(empty, *mirror); empty = folderOf(empty)) {
        const auto entries = listFolder(empty);
        if (!entries || std::ranges::any_of(*entries, [&](const FolderEntry &entry) { return entry.name != desktopFile; }))
            return;
        // rmdir refuses a folder that holds anything: this file has to go first, and a note that
        // arrives after the listing survives.
        QFile::remove(empty + u'/' + desktopFile);
        if (::rmdir(QFile::encodeName(empty).constData()) != 0)
            return; // something came meanwhile
    }
}

std::optional<QString> NoteMover::relativePath(const QString &item, const QString &root, const QStringList &mirrors)
{
    // Mirrors come before the root because they may lie in it: "/w/A/a/b.md" gives "a/b.md" for
    // the mirror "/w/A", not "A/a/b.md".
    for (const QString &folder : mirrors + QStringList{root}) {
        if (isBelow(item, folder))
            return item.sliced(folder.size() + 1);
    }
    return {};
}

std::optional<QString> NoteMover::mirrored(const QString &item, const QString &root, const QString &base, const QStringList &mirrors)
{
    const auto path = relativePath(item, root, mirrors);
    return path ? std::optional(base + u'/' + *path) : std::nullopt;
}

QString NoteMover::restoreTitle(const QStringList &items, const QString &root, const QStringList &mirrors)
{
    QSet<QString> folders;
    for (const QString &item : items) {
        const auto path = relativePath(item, root, mirrors);
        if (!path)
            continue;
        const QString folder = path->contains(u'/') ? folderOf(*path) : QString();
        // Only the last folder's name is shown: "work/plans/a.md" gives "plans".
        folders.insert(folder.isEmpty() ? u"未分類"_s : shortened(folder.sliced(folder.lastIndexOf(u'/') + 1)));
    }
    const QString place = folders.size() == 1 ? *folders.begin() : u"元のフォルダ"_s;
    // arg() fills in the number before the folder's name is added, so a "%1" in that name stays as
    // it is.
    return items.size() < 2 ? place + u"に戻す"_s : u"%1 件を"_s.arg(items.size()) + place + u"に戻す"_s;
}
