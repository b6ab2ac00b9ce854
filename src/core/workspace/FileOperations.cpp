#include "core/workspace/FileOperations.h"

#include "base/FileNames.h"
#include "base/FileTrash.h"
#include "base/FolderListing.h"
#include "base/InterfaceText.h"
#include "base/Neighbour.h"
#include "base/PatientMove.h"
#include "base/RefusedName.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NoteMover.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/NoteRewrite.h"
#include "core/workspace/ReturningFiles.h"
#include "core/workspace/SidebarDrop.h"
#include "core/workspace/Workspace.h"

#include <QFileInfo>

#include <algorithm>
#include <cerrno>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using FileMover::Moved;
using FileNames::fileName;
using FileNames::folderOf;

namespace {

struct Trash {
    QStringList items;
    int files; ///< in it that are no notes
};

FileResult<Trash> lookIntoTrash(const QString &root)
{
    const QString trash = SystemFolders::path(root, SystemFolders::trash);
    if (!SystemFolders::isOwn(root, SystemFolders::trash))
        return FileError{FileError::LeadsOutside, trash};
    const auto entries = listFolder(trash);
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

bool contains(const QList<FileNode> &folders, const QString &path)
{
    return std::ranges::any_of(folders, [&path](const FileNode &folder) {
        return folder.path == path || (path.startsWith(folder.path + u'/') && contains(folder.children, path));
    });
}

} // namespace

FileOperations::FileOperations(Workspace &workspace, WorkspaceQuestions &questions)
    : m_workspace(workspace)
    , m_questions(questions)
    , m_jobs(workspace, questions)
{
    connect(&m_jobs, &FileJobs::folderMoved, this, &FileOperations::folderMoved);
}

FileOperations::~FileOperations() = default;

void FileOperations::finish()
{
    m_jobs.finish();
    m_queue.wait(); // for titles
}

/// A slow drive isn't asked about the notes and folders that everybody knows.
bool FileOperations::isFolder(const QString &item) const
{
    const NoteLibrary &library = m_workspace.library();
    return !library.note(item) && (contains(library.folders(), item) || QFileInfo(item).isDir());
}

// Moving and renaming.

void FileOperations::move(const QStringList &items, const QString &folder)
{
    const QString &root = m_workspace.root();
    QStringList inside;
    QStringList outside;
    for (const QString &item : items) {
        if (!SidebarDrop::canMove({item}, folder, root))
            continue;
        if (root.isEmpty() || !NotePaths::isWithin(item, root))
            outside.append(item);
        else if (isFolder(item) ? !mirrors().both().contains(item) && fileName(item) != u"_Attachments" : NotePaths::isNote(item))
            inside.append(item);
    }
    if (!outside.isEmpty() && importItems)
        importItems(outside, folder);
    if (inside.isEmpty())
        return;
    const auto work = [folder](const QStringList &items, const FileMover::Announce &announce) {
        FileJobs::Outcome outcome;
        const QDeadlineTimer patience(5s);
        for (const QString &item : items)
            outcome.addItem(item, movePatiently(item, folder + u'/' + fileName(item), NameTaken::Number, announce, patience));
        return outcome;
    };
    const QString failure = isFolder(inside.first()) ? u"フォルダを移動できませんでした"_s : u"メモを移動できませんでした"_s;
    m_jobs.start({.items = inside, .work = work, .failure = failure, .undoName = u"移動"_s});
}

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
    const QFileInfo info(item);
    const bool isFolder = this->isFolder(item);
    const QString extension = isFolder || info.suffix().isEmpty() ? QString() : u'.' + info.suffix();
    const QString target = name + extension;
    const QString coming = nameToCome(item);
    if (coming.isEmpty() ? target == fileName(item) : isFolder && name == coming)
        return;
    const QString portable = FileNamer::portable(name) + extension;
    const auto work = [target, portable](const QStringList &items, const FileMover::Announce &announce) {
        FileJobs::Outcome outcome;
        const QString folder = folderOf(items.first()) + u'/'; // it may just have been moved
        const QDeadlineTimer patience(5s);
        auto place = movePatiently(items.first(), folder + target, NameTaken::Fail, announce, patience);
        if (!place && mayRefuseName(place.error().code) && portable != target)
            place = movePatiently(items.first(), folder + portable, NameTaken::Fail, announce, patience);
        outcome.addItem(items.first(), place);
        return outcome;
    };
    FileJobs::Job job{.items = {item}, .work = work, .failure = u"名前を変更できませんでした"_s};
    if (isFolder && undo == Undo::Possible)
        job.undoName = u"名前の変更"_s;
    else
        m_workspace.forgetFileCommands();
    if (isFolder) {
        job.folderName = name;
    } else if (NotePaths::isNote(item)) {
        job.title = newTitle(item, title.isEmpty() ? name : title);
        m_workspace.library().retitled(item, job.title.text);
    }
    m_jobs.start(job);
    if (isFolder)
        m_workspace.library().folderRenamed(item, name);
}

DocumentSession *FileOperations::session(const QString &note) const
{
    const QList<DocumentSession *> open = m_workspace.openNotes().all();
    const auto found = std::ranges::find(open, note, &DocumentSession::file);
    return found == open.end() ? nullptr : *found;
}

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
    const auto change = [title = newTitle(note, title), name = NotePaths::baseName(note)](const QString &text) { return title.in(text, name); };
    m_workspace.library().retitled(note, title);
    if (DocumentSession *const open = session(note)) {
        NoteRewrite::openNote(*open, change, {}, [] {});
        return;
    }
    const auto work = [note, change] { return NoteRewrite::closedNote(note, [change](const QString &text, bool) { return change(text); }); };
    m_queue.async(work, this, [this, note, change](const FileResult<std::optional<NoteRewrite::Written>> &written) {
        if (!written) {
            m_workspace.library().retitled(note, {});
            return m_questions.tell(u"名前を変更できませんでした"_s, written.error());
        }
        m_workspace.library().reread({note}, NoteIndexer::Reread::Always);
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

void FileOperations::relocate(const QStringList &items, const QString &base, const QString &failure, const QString &name,
                              std::function<void()> whenClosed)
{
    QStringList moving;
    for (const QString &item : items) {
        const auto target = NoteMover::mirrored(item, m_workspace.root(), base, mirrors().both());
        if (target && *target != item && !mirrors().both().contains(item))
            moving.append(item);
    }
    if (moving.isEmpty())
        return;
    const auto work = [base, root = m_workspace.root(), mirrors = mirrors().both()](const QStringList &items, const FileMover::Announce &announce) {
        FileJobs::Outcome outcome;
        const QStringList returning = base == root ? ReturningFiles::with(items, root) : QStringList();
        for (const QString &item : items + returning) {
            if (returning.contains(item) && !FileNames::isTaken(item))
                continue; // its folder went before
            const auto target = NoteMover::mirrored(item, root, base, mirrors);
            const NoteMover::Result result = NoteMover::move(item, target.value_or(item), mirrors, announce);
            outcome.add(result.moved, result.error);
        }
        return outcome;
    };
    m_jobs.start({.items = moving, .work = work, .failure = failure, .undoName = name, .leaves = true, .whenClosed = std::move(whenClosed)});
}

void FileOperations::archive(const QStringList &items)
{
    relocate(items, mirrors().archive, u"アーカイブできませんでした"_s, u"アーカイブ"_s, items.size() > 1 ? openingNoteAfter(items) : nullptr);
}

void FileOperations::restore(const QStringList &items)
{
    relocate(items, m_workspace.root(), u"元に戻せませんでした"_s, u"戻す"_s, items.size() > 1 ? openingNoteAfter(items) : nullptr);
}

QString FileOperations::restoreTitle(const QStringList &items) const
{
    return NoteMover::restoreTitle(items, m_workspace.root(), mirrors().both());
}

void FileOperations::trash(const QString &item)
{
    if (isInTrash(item))
        confirmDiscarding(item);
    else
        relocate({item}, mirrors().trash, u"削除できませんでした"_s, u"削除"_s);
}

void FileOperations::trashNotes(const QStringList &notes)
{
    QStringList trashed;
    QStringList others;
    for (const QString &note : notes)
        (isInTrash(note) ? trashed : others).append(note);
    if (notes.size() == 1 && !trashed.isEmpty()) {
        confirmDiscarding(trashed.first(), openingNoteAfter(notes));
        return;
    }
    const auto act = [this, trashed, others, openNext = openingNoteAfter(notes)] {
        if (!trashed.isEmpty())
            discard(trashed, others.isEmpty() ? openNext : nullptr);
        relocate(others, mirrors().trash, u"削除できませんでした"_s, u"削除"_s, openNext);
    };
    if (trashed.isEmpty())
        act();
    else
        confirm(QString::number(trashed.size()) + interfaceText(u" 件のメモを完全に削除しますか？"), interfaceText(u"Mac のゴミ箱に移動します。"), u"削除"_s, true, act);
}

void FileOperations::trashFolder(const QString &folder)
{
    if (folder == m_workspace.root())
        return;
    if (isInTrash(folder) || m_workspace.library().folderCount(folder, true) < 1)
        trash(folder);
    else
        confirm(interfaceText(u"フォルダ「%1」を削除してもよろしいですか？").arg(folder.sliced(folder.lastIndexOf(u'/') + 1)), interfaceText(u"すべてのメモとサブフォルダが削除されます。"), u"削除"_s, false,
                [this, folder] { trash(folder); });
}

void FileOperations::emptyTrash()
{
    if (m_workspace.root().isEmpty())
        return;
    const QString trash = mirrors().trash;
    m_queue.async([root = m_workspace.root()] { return lookIntoTrash(root); }, this, [this, trash](const FileResult<Trash> &found) {
        if (!found)
            return m_questions.tell(u"削除できませんでした"_s, found.error());
        const auto &[items, files] = *found;
        if (items.isEmpty())
            return;
        const int notes = m_workspace.library().folderCount(trash, true);
        QString detail = interfaceText(u"ゴミ箱の ");
        if (notes > 0 || files == 0)
            detail += QString::number(notes) + interfaceText(u" 件のメモ");
        if (files > 0)
            detail += (notes > 0 ? interfaceText(u"と ") : QString()) + QString::number(files) + interfaceText(u" 件のファイル");
        confirm(interfaceText(u"ゴミ箱を空にしますか？"), detail + interfaceText(u"を Mac のゴミ箱に移動します。"), u"空にする"_s, true, [this, items = items] {
            m_workspace.forgetFileCommands();
            discard(items);
        });
    });
}

void FileOperations::confirmDiscarding(const QString &item, std::function<void()> whenClosed)
{
    confirm(u"「"_s + NotePaths::baseName(item) + interfaceText(u"」を完全に削除しますか？"), interfaceText(u"Mac のゴミ箱に移動します。"), u"削除"_s, true,
            [this, item, whenClosed = std::move(whenClosed)] {
                m_workspace.forgetFileCommands();
                discard({item}, whenClosed);
            });
}

/// To the desktop's trash, from which the file manager can bring things back.
void FileOperations::discard(const QStringList &items, std::function<void()> whenClosed)
{
    const auto work = [root = m_workspace.root(), trash = mirrors().trash](const QStringList &items, const FileMover::Announce &) {
        FileJobs::Outcome outcome;
        if (!SystemFolders::isOwn(root, SystemFolders::trash)) {
            outcome.add({}, FileError{FileError::LeadsOutside, trash});
            return outcome;
        }
        for (const QString &item : items) {
            const auto place = FileTrash::moveToTrash(item);
            outcome.addItem(item, place ? FileResult<QString>(QString()) : place.error());
            NoteMover::prune(folderOf(item), {trash});
        }
        return outcome;
    };
    m_jobs.start({.items = items, .work = work, .failure = u"削除できませんでした"_s, .leaves = true, .whenClosed = std::move(whenClosed)});
}

void FileOperations::confirm(const QString &message, const QString &detail, const QString &button, bool isDestructive, std::function<void()> act)
{
    const Question question{.message = message,
                            .detail = detail,
                            .buttons = {interfaceText(button), interfaceText(u"キャンセル")},
                            .destructive = isDestructive ? 0 : -1,
                            .onDismissal = 1};
    m_questions.ask(question, [self = QPointer(this), act = std::move(act)](int answer) {
        if (self && answer == 0)
            act();
    });
}

// The list afterwards.

std::function<void()> FileOperations::openingNoteAfter(const QStringList &notes)
{
    const VisibleList &list = m_workspace.list().displayed();
    const QList<NoteSummary> shown = list.pinned + list.others;
    const auto goes = [&notes](const NoteSummary &note) { return notes.contains(note->path); };
    if (std::ranges::none_of(shown, goes))
        return {}; // the list doesn't change
    const NoteSummary *const neighbour = neighbourOf(shown, goes);
    const QString next = neighbour ? (*neighbour)->path : QString();
    return [this, next] {
        if (next.isEmpty())
            m_workspace.list().selectNote({});
        else
            m_workspace.openNotes().open(next);
    };
}
