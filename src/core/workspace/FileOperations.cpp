/*
 * Turns what the user asks for into FileWish values and hands them to FileJobs, which moves the
 * files later. Before that, paths are sorted, impossible targets refused and questions asked.
 * Archiving, restoring and throwing away meet in `relocate`; what goes for good passes through
 * `confirm` and then `discard`. Changed titles of closed notes and the look into the trash run on
 * `m_queue`, apart from the jobs, so `finish` has to wait for both. Whatever a later callback
 * needs is worked out beforehand and captured by value, since the list and the open notes may have
 * changed by then.
 */
#include "core/workspace/FileOperations.h"

#include "base/FileNames.h"
#include "base/FolderBounds.h"
#include "base/FolderListing.h"
#include "base/InterfaceText.h"
#include "base/Neighbour.h"
#include "base/Vaults.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NoteMover.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/NoteRewrite.h"
#include "core/workspace/SidebarDrop.h"
#include "core/workspace/Workspace.h"

#include <QFileInfo>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;
using FileMover::Moved;
using FileNames::fileName;

namespace {

// `items` holds the top level, because a folder is discarded whole. `files` counts through all
// depths and serves the wording of the question.
struct Trash {
    QStringList items;
    int files; ///< in it that are no notes
};

// Work for `m_queue`: it gets the root by value and touches no member of FileOperations.
FileResult<Trash> lookIntoTrash(const QString &root)
{
    const QString trash = SystemFolders::path(root, SystemFolders::trash);
    // Checked before listing, since everything found here is later handed to `discard`: a trash
    // that leads elsewhere must not empty a folder outside the workspace.
    if (FolderBounds::leadsOut(trash))
        return FileError{FileError::LeadsOutside, trash};
    const auto entries = listFolder(trash);
    // A trash that doesn't exist yet counts as an empty one, and `emptyTrash` then ends without a
    // question. Other errors are passed on and told.
    if (!entries)
        return entries.error().code == ENOENT ? FileResult<Trash>(Trash{}) : entries.error();
    QStringList items;
    for (const FolderEntry &entry : *entries)
        items.append(trash + u'/' + entry.name);
    int count = 0;
    NoteFolderWalk::forEachItem(trash, [](const QString &, const FolderEntry &) { return true; },
                                [&count](const QString &path, const FolderEntry &) { count += !NotePaths::isNote(path); });
    return Trash{items, count};
}

} // namespace

FileOperations::FileOperations(Workspace &workspace, WorkspaceQuestions &questions)
    : m_workspace(workspace)
    , m_questions(questions)
    , m_jobs(workspace, questions)
{
    // `m_jobs` is private, so its signals are passed on as signals of this object.
    connect(&m_jobs, &FileJobs::folderMoved, this, &FileOperations::folderMoved);
    connect(&m_jobs, &FileJobs::stayed, this, &FileOperations::stayed);
}

FileOperations::~FileOperations() = default;

void FileOperations::finish()
{
    m_jobs.finish();
    m_queue.wait(); // for titles
}

// Notes and attachments that are known answer "no" first, then the folders of the library answer
// "yes". The drive comes last in the chain, so a slow one isn't touched for known items. A path
// that nobody knows and that doesn't exist is no folder.
bool FileOperations::isFolder(const QString &item) const
{
    const NoteLibrary &library = m_workspace.library();
    const QList<AttachmentFile> &files = m_workspace.attachments().files();
    if (library.note(item) || std::ranges::find(files, item, &AttachmentFile::path) != files.end())
        return false;
    return FileNode::contains(library.folders(), item) || library.folderCount(item, true) > 0 || FileNode::contains(library.notelessFolders(), item)
        || QFileInfo(item).isDir();
}

// Moving and renaming.

void FileOperations::move(const QStringList &items, const QString &folder)
{
    // Each item is skipped, passed to the import, refused with a reason, or moved. One bad item
    // doesn't stop the others.
    const QString &root = m_workspace.root();
    QStringList inside;
    QStringList outside;
    QStringList refused;
    for (const QString &item : items) {
        if (!SidebarDrop::canMove({item}, folder, root))
            continue;
        // Without an open workspace everything counts as outside. Inside, files that aren't notes
        // are skipped, and so are the archive, the trash and folders called _Attachments; other
        // folders may still be refused for the place they would get.
        if (root.isEmpty() || !NotePaths::isWithin(item, root))
            outside.append(item);
        else if (!isFolder(item) ? !NotePaths::isNote(item) : mirrors().both().contains(item) || fileName(item) == u"_Attachments")
            continue;
        else if (const auto reason = isFolder(item) ? AttachmentFolders::whyNotForNotes(folder + u'/' + fileName(item), root) : std::nullopt)
            refused.append(*reason);
        else
            inside.append(item);
    }
    // Several refusals make one message, with the first reason.
    if (!refused.isEmpty())
        refuse(u"フォルダを移動できませんでした"_s, refused.first());
    if (!outside.isEmpty() && importItems)
        importItems(outside, folder);
    if (inside.isEmpty())
        return;
    // All items go in one job. `isFolder` tells of the first one and decides whether a failure
    // speaks of a folder or of a note.
    m_jobs.start({.items = inside, .target = folder, .isFolder = isFolder(inside.first())});
}

void FileOperations::refuse(const QString &message, const QString &reason)
{
    m_questions.ask({.message = interfaceText(message), .detail = reason, .buttons = {interfaceText(u"OK")}}, [](int) {});
}

// The pairs are turned round: `from` is the place in the trash, `to` is where the item lies now.
// As undoing goes from `to` to `from`, it throws the import away. Items without a place in the
// trash are left out.
void FileOperations::offerUndoOfImport(const QStringList &items)
{
    QList<Moved> arrived;
    for (const QString &item : items) {
        if (const auto trashed = NoteMover::mirrored(item, m_workspace.root(), mirrors().trash, mirrors().both()))
            arrived.append({*trashed, item});
    }
    if (!arrived.isEmpty())
        m_jobs.offerUndo(u"読み込み"_s, arrived);
}

void FileOperations::rename(const QString &item, const QString &name, const QString &title, Undo undo)
{
    const bool isFolder = this->isFolder(item);
    // A rename that still waits counts more than the name on the drive. If folder A is about to
    // become B, asking for B again does nothing, but asking for A must go through, although the
    // folder is still called A. For a note the coming name is a title, not a file name, so it
    // isn't compared.
    const QString coming = nameToCome(item);
    if (coming.isEmpty() ? name == (isFolder ? fileName(item) : NotePaths::baseName(item)) : isFolder && name == coming)
        return;
    if (const auto reason = isFolder ? AttachmentFolders::whyNotForNotes(FileNames::folderOf(item) + u'/' + name, m_workspace.root()) : std::nullopt)
        return refuse(u"名前を変更できませんでした"_s, *reason);
    FileWish wish{.kind = FileWish::Kind::Rename, .items = {item}, .target = name, .isFolder = isFolder};
    // Without a title of its own, the note's heading gets the new name.
    if (!isFolder && NotePaths::isNote(item))
        wish.title = newTitle(item, title.isEmpty() ? name : title);
    m_jobs.start(wish, undo);
}

// Null when the note isn't open. Look it up again after anything that takes time, as `setTitle`
// does, instead of keeping the pointer.
DocumentSession *FileOperations::session(const QString &note) const
{
    const QList<DocumentSession *> open = m_workspace.openNotes().all();
    const auto found = std::ranges::find(open, note, &DocumentSession::file);
    return found == open.end() ? nullptr : *found;
}

// Pairs the new title with the one the note has now. For an open note that comes from the editor,
// whose text may be ahead of the file; otherwise from the list, and it stays unset when the list
// doesn't know the note.
NewTitle FileOperations::newTitle(const QString &note, const QString &text) const
{
    const DocumentSession *const open = session(note);
    if (open)
        return {text, FileNamer::displayTitle(open->text(), NotePaths::baseName(note))};
    const NoteSummary *const listed = m_workspace.library().note(note);
    return {text, listed ? std::optional((*listed)->title) : std::nullopt};
}

void FileOperations::setTitle(const QString &note, const QString &title)
{
    // Made before the library hears of the new title, because `newTitle` looks up the old one
    // there. The function works on any text, so it serves the file and, later, an editor that was
    // opened meanwhile.
    const auto change = [title = newTitle(note, title), name = NotePaths::baseName(note)](const QString &text) { return title.in(text, name); };
    m_workspace.library().retitled(note, title);
    if (DocumentSession *const open = session(note)) {
        NoteRewrite::openNote(*open, change, {}, [] {});
        return;
    }
    const NoteSummary *const listed = m_workspace.library().note(note);
    // The creation date is copied now, so that the work in the background doesn't reach into the
    // library's list.
    const auto work = [note, change, created = listed ? std::optional((*listed)->created) : std::nullopt] {
        return NoteRewrite::closedNote(note, [change](const QString &text, bool) { return change(text); }, created);
    };
    m_queue.async(work, this, [this, note, title, change](const FileResult<std::optional<NoteRewrite::Written>> &written) {
        if (!written) {
            // The library was told of the new title before the file was written; this takes it
            // back.
            m_workspace.library().notRetitled(note, title);
            return m_questions.tell(u"名前を変更できませんでした"_s, written.error());
        }
        m_workspace.library().reread({note}, NoteIndexer::Reread::Always);
        // The note may have been opened while its file was being rewritten. Then the editor has to
        // take in the change as well, or its older text could overwrite the new title at the next
        // save.
        DocumentSession *const opened = *written ? session(note) : nullptr;
        if (opened && NoteRewrite::takeIn(*opened, **written, change))
            opened->saveNow();
    });
}

// The archive and the trash.

SystemFolders::Mirrors FileOperations::mirrors() const
{
    return SystemFolders::mirrors(m_workspace.root());
}

bool FileOperations::isInTrash(const QString &item) const
{
    return SystemFolders::contains(SystemFolders::trash, NotePaths::relative(item, m_workspace.root()));
}

// EXDEV means that a plain move can't get from the item to the trash. Other obstacles don't count
// here: `relocate` meets them again and tells them.
bool FileOperations::goesForGood(const QString &item) const
{
    const auto obstacle = Vaults::obstacle(item, mirrors().trash);
    return isInTrash(item) || (obstacle && obstacle->code == EXDEV);
}

void FileOperations::relocate(const QStringList &items, const QString &base, std::function<void()> whenClosed)
{
    FileWish wish{.kind = FileWish::Kind::Relocate, .target = base};
    std::optional<FileError> error;
    for (const QString &item : items) {
        // Skipped without a message: items that have no place below `base`, that are there
        // already, and the archive and trash folders themselves.
        const auto target = NoteMover::mirrored(item, m_workspace.root(), base, mirrors().both());
        if (!target || *target == item || mirrors().both().contains(item))
            continue;
        // On the way back to the workspace itself no obstacle is looked for here. Otherwise an
        // item with an obstacle stays, the rest still go, and the last obstacle found is the one
        // told.
        if (const auto obstacle = base == m_workspace.root() ? std::nullopt : Vaults::obstacle(item, *target))
            error = obstacle;
        else
            wish.items.append(item);
    }
    if (error)
        m_questions.tell(wish.failure(m_workspace.root()), *error);
    // With nothing left to move there is no job, and `whenClosed` isn't called.
    if (!wish.items.isEmpty())
        m_jobs.start(wish, FileJobs::Undo::Possible, std::move(whenClosed));
}

void FileOperations::archive(const QStringList &items)
{
    relocate(items, mirrors().archive, items.size() > 1 ? openingNoteAfter(items) : nullptr);
}

void FileOperations::restore(const QStringList &items)
{
    relocate(items, m_workspace.root(), items.size() > 1 ? openingNoteAfter(items) : nullptr);
}

QString FileOperations::restoreTitle(const QStringList &items) const
{
    return NoteMover::restoreTitle(items, m_workspace.root(), mirrors().both());
}

void FileOperations::trash(const QString &item)
{
    if (goesForGood(item))
        confirmDiscarding(item);
    else
        relocate({item}, mirrors().trash);
}

void FileOperations::trashNotes(const QStringList &notes)
{
    QStringList leaving;
    QStringList others;
    for (const QString &note : notes)
        (goesForGood(note) ? leaving : others).append(note);
    // A single note gets the question that names it; several get one with their number.
    if (notes.size() == 1 && !leaving.isEmpty()) {
        confirmDiscarding(leaving.first(), openingNoteAfter(notes));
        return;
    }
    // The next note is chosen now, while the list still shows those that go; the answer may come
    // much later.
    const auto act = [this, leaving, others, openNext = openingNoteAfter(notes)] {
        // One job gets `openNext`. With one note leaving for good and two for the trash, the
        // discarding starts first without it, and the relocation behind it opens the next note.
        if (!leaving.isEmpty())
            discard(leaving, others.isEmpty() ? openNext : nullptr);
        relocate(others, mirrors().trash, openNext);
    };
    if (leaving.isEmpty())
        act();
    else
        confirm(QString::number(leaving.size()) + interfaceText(u" 件のメモを完全に削除しますか？"), interfaceText(u"Mac のゴミ箱に移動します。"), u"削除"_s, true, act);
}

void FileOperations::emptyTrash()
{
    if (m_workspace.root().isEmpty())
        return;
    const QString trash = mirrors().trash;
    // The trash is read first and the question asked afterwards. Exactly the items found then are
    // discarded, so what is thrown away while the question is open stays.
    m_queue.async([root = m_workspace.root()] { return lookIntoTrash(root); }, this, [this, trash](const FileResult<Trash> &found) {
        if (!found)
            return m_questions.tell(u"削除できませんでした"_s, found.error());
        const auto &[items, files] = *found;
        if (items.isEmpty())
            return;
        const int notes = m_workspace.library().folderCount(trash, true);
        // Three notes and two files are both named, joined by "と". With no notes and two files
        // only the files are named. A trash with nothing but empty folders still says 0 notes, so
        // the sentence has a subject.
        QString detail = interfaceText(u"ゴミ箱の ");
        if (notes > 0 || files == 0)
            detail += QString::number(notes) + interfaceText(u" 件のメモ");
        if (files > 0)
            detail += (notes > 0 ? interfaceText(u"と ") : QString()) + QString::number(files) + interfaceText(u" 件のファイル");
        confirm(interfaceText(u"ゴミ箱を空にしますか？"), detail + interfaceText(u"を Mac のゴミ箱に移動します。"), u"空にする"_s, true, [this, items = items] {
            discard(items);
        });
    });
}

void FileOperations::confirmDiscarding(const QString &item, std::function<void()> whenClosed)
{
    confirm(u"「"_s + NotePaths::baseName(item) + interfaceText(u"」を完全に削除しますか？"), interfaceText(u"Mac のゴミ箱に移動します。"), u"削除"_s, true,
            [this, item, whenClosed = std::move(whenClosed)] {
                discard({item}, whenClosed);
            });
}

/// To the desktop's trash, from which the file manager can bring things back.
void FileOperations::discard(const QStringList &items, std::function<void()> whenClosed)
{
    // FileWish reports an empty new place for what is discarded, so there is no path from which a
    // step could bring it back.
    m_jobs.start({.kind = FileWish::Kind::Discard, .items = items}, FileJobs::Undo::Never, std::move(whenClosed));
}

void FileOperations::confirm(const QString &message, const QString &detail, const QString &button, bool isDestructive, std::function<void()> act)
{
    // Button 0 agrees and button 1 cancels; closing the question counts as button 1. A value of -1
    // marks no button as destructive.
    const Question question{.message = message,
                            .detail = detail,
                            .buttons = {interfaceText(button), interfaceText(u"キャンセル")},
                            .destructive = isDestructive ? 0 : -1,
                            .onDismissal = 1};
    // The answer may come after this object is gone, and `act` uses it, so the pointer is checked
    // first.
    m_questions.ask(question, [self = QPointer(this), act = std::move(act)](int answer) {
        if (self && answer == 0)
            act();
    });
}

// The list afterwards.

std::function<void()> FileOperations::openingNoteAfter(const QStringList &notes)
{
    // Pinned notes come before the others, as one row, so that a neighbour can be found across the
    // border between the two.
    const VisibleList &list = m_workspace.list().displayed();
    const QList<NoteSummary> shown = list.pinned + list.others;
    const auto goes = [&notes](const NoteSummary &note) { return notes.contains(note->path); };
    if (std::ranges::none_of(shown, goes))
        return {}; // the list doesn't change
    // Only the path is kept for later, not the summary. Without a neighbour it is empty, and the
    // selection is cleared instead of a note being opened.
    const NoteSummary *const neighbour = neighbourOf(shown, goes);
    const QString next = neighbour ? (*neighbour)->path : QString();
    return [this, next] {
        if (next.isEmpty())
            m_workspace.list().selectNote({});
        else
            m_workspace.openNotes().open(next);
    };
}
