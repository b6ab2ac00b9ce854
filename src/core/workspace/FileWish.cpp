/*
 * Does on the drive what a FileWish asks for. `carryOut` chooses a function by kind; most announce
 * the places first, then move item by item and collect in a FileOutcome what really went and the
 * first error. A wish left over from an earlier run first goes through `withoutDone`, which sorts
 * out what has happened already. The wish itself isn't changed by any of this, and the calls wait
 * for the drive. The remaining methods derive names, places and messages from the same fields.
 */
#include "core/workspace/FileWish.h"

#include "base/FailingDrive.h"
#include "base/FileNames.h"
#include "base/FileTrash.h"
#include "base/FolderMaking.h"
#include "base/MountedDisks.h"
#include "base/PatientMove.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NoteMover.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/ItemRenaming.h"
#include "core/workspace/ReturningFiles.h"

#include <QDebug>
#include <QFileInfo>

#include <cerrno>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using FileMover::Moved;
using FileNames::fileName;
using FileNames::folderOf;

namespace {

// Only the last ending counts: "a.tar.gz" gives ".gz". A folder has none, so "v1.2" isn't taken to
// end in ".2". The wish must have at least one item.
QString endingOf(const FileWish &wish)
{
    const QString suffix = wish.isFolder ? QString() : QFileInfo(wish.items.first()).suffix();
    return suffix.isEmpty() ? QString() : u'.' + suffix;
}

FileOutcome move(const FileWish &wish, const QString &root, const FileMover::Announce &announce)
{
    FileOutcome outcome;
    // One deadline for the whole wish, not one for each item: time spent on the first is missing
    // for the later ones.
    const QDeadlineTimer patience(5s);
    announce(wish.places(root));
    // An item that fails doesn't stop the next. The place that comes back is recorded, not the one
    // wished for, since a taken name gets a number.
    for (const QString &item : wish.items)
        outcome.addItem(item, movePatiently(item, wish.target + u'/' + fileName(item), NameTaken::Number, announce, patience));
    return outcome;
}

FileOutcome rename(const FileWish &wish, const FileMover::Announce &announce)
{
    const QString &item = wish.items.first();
    if (wish.isNew)
        makeFolders(item); // if this fails, the renaming says why
    FileOutcome outcome;
    // Somebody chose this name, so a taken one is an error instead of getting a number.
    outcome.addItem(item, renameItem(item, wish.target + endingOf(wish), NameTaken::Fail, announce, FileWish::longestRenaming));
    return outcome;
}

/// What can't be done is no loss: the list shows the title, whatever the file is called.
FileOutcome followTitle(const FileWish &wish, const FileMover::Announce &announce)
{
    const QString &note = wish.items.first();
    const auto file = NoteFile::read(note);
    const auto name = file ? FileNamer::desiredBaseName(file->text, NotePaths::baseName(note)) : std::nullopt;
    // A note that can't be read, or whose name needs no change, gives an empty outcome without an
    // error.
    if (!name)
        return {};
    FileOutcome outcome;
    const auto place = renameItem(note, *name + endingOf(wish), NameTaken::Number, announce);
    // An error of a failing drive is reported, so that the caller learns of it. Any other is
    // merely logged.
    if (place || isDriveFailing(place.error().code))
        outcome.addItem(note, place);
    else
        qWarning().noquote() << u"ファイル名を変更できません: "_s + place.error().text();
    return outcome;
}

FileOutcome relocate(const FileWish &wish, const QString &root, const FileMover::Announce &announce)
{
    FileOutcome outcome;
    const QStringList mirrors = SystemFolders::mirrors(root).both();
    // Files that come back along with the items are looked for only when the way leads to the
    // workspace itself.
    const QStringList returning = wish.target == root ? ReturningFiles::with(wish.items, root) : QStringList();
    QList<Moved> places;
    // An item without a mirrored place is paired with its own path, so every item has an entry.
    for (const QString &item : wish.items + returning)
        places.append({item, NoteMover::mirrored(item, root, wish.target, mirrors).value_or(item)});
    announce(places);
    for (const auto &[item, target] : std::as_const(places)) {
        // The check is for the files that were added here. An item of the wish itself that is
        // missing still goes to NoteMover, which can report it.
        if (returning.contains(item) && !FileNames::isTaken(item))
            continue; // its folder went before
        const NoteMover::Result result = NoteMover::move(item, target, mirrors, announce);
        // One item may bring several moves, and moves together with an error; both are kept.
        outcome.add(result.moved, result.error);
    }
    return outcome;
}

FileOutcome discard(const FileWish &wish, const QString &root)
{
    FileOutcome outcome;
    const QString trash = SystemFolders::path(root, SystemFolders::trash);
    for (const QString &item : wish.items) {
        const auto place = FileTrash::moveToTrash(item);
        // Success is recorded with an empty place, which stands for having left the workspace.
        outcome.addItem(item, place ? FileResult<QString>(QString()) : place.error());
        NoteMover::prune(folderOf(item), {trash});
    }
    return outcome;
}

FileOutcome takeBack(const FileWish &wish, const QString &root, const FileMover::Announce &announce)
{
    const SystemFolders::Mirrors mirrors = SystemFolders::mirrors(root);
    // What is to be thrown away and has gone already is no failure.
    QList<Moved> moving = wish.moved;
    moving.removeIf([&](const Moved &move) {
        // A pair is dropped when nothing lies at `to` any more, provided that the program has
        // ended since or the undoing leads into the trash. In other cases it stays, and moving it
        // back can fail visibly.
        return (wish.isAskedAgain || NotePaths::isWithin(move.from, mirrors.trash)) && !FileNames::isTaken(move.to);
    });
    QList<Moved> places;
    // `moved` tells of the way there, so the announcement turns each pair round.
    for (const auto &[from, to] : std::as_const(moving))
        places.append({to, from});
    announce(places);
    const NoteMover::Result result = NoteMover::moveBack(moving, mirrors.both(), announce);
    return {result.moved, result.error};
}

} // namespace

// Moves are added even when there is an error, because files that went must be known in any case.
// The error is kept with the reason that MountedDisks finds for its code and file.
void FileOutcome::add(const QList<Moved> &more, const std::optional<FileError> &failure)
{
    moved += more;
    if (!error && failure)
        error = FileError{MountedDisks::reason(failure->code, failure->file), failure->file};
}

void FileOutcome::addItem(const QString &item, const FileResult<QString> &place)
{
    if (place)
        add({{item, *place}}, {});
    else
        add({}, place.error());
}

// FollowTitle gives nothing here, as its name is known only once the note has been read.
QString FileWish::nameToCome() const
{
    if (kind != Kind::Rename)
        return {};
    return isFolder ? target : title.text;
}

QString FileWish::failure(const QString &root) const
{
    if (kind == Kind::Rename || kind == Kind::FollowTitle)
        return u"名前を変更できませんでした"_s;
    if (kind == Kind::Move)
        return isFolder ? u"フォルダを移動できませんでした"_s : u"メモを移動できませんでした"_s;
    if (kind == Kind::Relocate && target == root)
        return u"元に戻せませんでした"_s;
    if (kind == Kind::Relocate && target == SystemFolders::path(root, SystemFolders::archive))
        return u"アーカイブできませんでした"_s;
    // What is left besides TakeBack is Discard and a relocation into the trash, which share one
    // message.
    return kind == Kind::TakeBack ? u"取り消せませんでした"_s : u"削除できませんでした"_s;
}

QString FileWish::undoName(const QString &root) const
{
    // A folder that is just being made has no earlier name worth going back to, and notes aren't
    // offered the step either.
    if (kind == Kind::Rename)
        return isFolder && !isNew ? u"名前の変更"_s : QString();
    if (kind == Kind::Move)
        return u"移動"_s;
    if (kind != Kind::Relocate)
        return {};
    if (target == root)
        return u"戻す"_s;
    return target == SystemFolders::path(root, SystemFolders::archive) ? u"アーカイブ"_s : u"削除"_s;
}

FileOutcome FileWish::carryOut(const QString &root, const FileMover::Announce &announce) const
{
    // Part of the wish may have been done before the program ended. Of three items, one found at
    // its target is recorded as moved, and the other two are carried out now. TakeBack looks at
    // the flag itself, and FollowTitle reads the note anew.
    if (isAskedAgain && kind != Kind::TakeBack && kind != Kind::FollowTitle) {
        FileOutcome outcome;
        FileWish left = withoutDone(root, outcome);
        // Without this, the call below would come back here without end.
        left.isAskedAgain = false;
        if (!left.items.isEmpty()) {
            const FileOutcome rest = left.carryOut(root, announce);
            outcome.add(rest.moved, rest.error);
        }
        return outcome;
    }
    switch (kind) {
    case Kind::Move:
        return move(*this, root, announce);
    case Kind::Relocate:
        return relocate(*this, root, announce);
    case Kind::Rename:
        return rename(*this, announce);
    case Kind::Discard:
        return discard(*this, root);
    case Kind::FollowTitle:
        return followTitle(*this, announce);
    case Kind::TakeBack:
        break;
    }
    return takeBack(*this, root, announce);
}

// Empty for both kinds of renaming, where the item stays in its folder.
QList<Moved> FileWish::places(const QString &root) const
{
    QList<Moved> places;
    if (kind == Kind::TakeBack) {
        for (const auto &[from, to] : moved)
            places.append({to, from});
    } else if (kind != Kind::Rename && kind != Kind::FollowTitle) {
        for (const QString &item : items)
            places.append({item, wantedPlace(item, root)});
    }
    return places;
}

QString FileWish::wantedPlace(const QString &item, const QString &root) const
{
    // With the target "New", /w/a/Old.md gives /w/a/New.md.
    if (kind == Kind::Rename)
        return folderOf(item) + u'/' + target + endingOf(*this);
    if (kind == Kind::Relocate)
        return NoteMover::mirrored(item, root, target, SystemFolders::mirrors(root).both()).value_or(item);
    // Move and Discard are left here; the callers keep TakeBack and FollowTitle away.
    return kind == Kind::Discard ? QString() : target + u'/' + fileName(item);
}

FileWish FileWish::withoutDone(const QString &root, FileOutcome &done) const
{
    FileWish left = *this;
    left.items.removeIf([&](const QString &item) {
        // `errno` is that of the check just before, so nothing may come between them. Only ENOENT
        // proves that the item has gone; when the drive gives another error, the item stays in the
        // wish.
        if (FileNames::isTaken(item) || errno != ENOENT)
            return false;
        const QString place = wantedPlace(item, root);
        const bool isDone = FileNames::isTaken(place);
        if (isDone)
            done.addItem(item, place); // what was asked for later needs to know
        // The item isn't at its old place. If it is at the new one, it is done; if it is at
        // neither, it is dropped. A new folder is the exception: it may never have been made, so
        // it stays, and `rename` makes it first.
        return isDone || !isNew;
    });
    return left;
}
