/*
 * Checks folder naming, the reach of undo and the renaming of an attachment during a conflict, on
 * a real workspace in a temporary folder. Folder wraps the workspace so that its steps start an
 * operation and wait for it, which lets a check look at the disk straight afterwards. The checks
 * within a function build on each other: later ones use the folders and undo state left by earlier
 * ones, so their order matters.
 */
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/MemoryEditor.h"
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using SelfTest::report;
using SelfTest::same;

namespace {

/// A workspace whose file operations have ended when the next one is asked for.
class Folder {
public:
    Folder()
    {
        workspace.openNotes().editorFactory = MemoryEditor::factory(editor);
        workspace.openFolder(folder.path());
    }
    QString path(const QString &name) const { return folder.filePath(name); }
    bool exists(const QString &name) const { return QFile::exists(path(name)); }
    void finish()
    {
        // Files and links are waited for before the event loop runs, so the undo step closes when
        // the work belonging to it is done.
        workspace.files().finish();
        workspace.openNotes().links().finish();
        QCoreApplication::processEvents(); // ends a step of undo
    }
    /// The fresh folder's name below the workspace.
    QString newFolder()
    {
        // The place is reset first, so the folder is made at the top and not inside the one
        // selected before. Naming is still open on return, and name has to end it.
        workspace.list().setPlace(SidebarItem{});
        workspace.naming().newFolder();
        return workspace.naming().folder().sliced(folder.path().size() + 1);
    }
    // An empty optional ends the naming without giving a name.
    void name(const QString &from, const std::optional<QString> &to)
    {
        workspace.naming().finishFolder(path(from), to);
        finish();
    }
    // An empty target means the workspace's own folder.
    void move(const QString &note, const QString &to)
    {
        workspace.files().move({path(note)}, to.isEmpty() ? folder.path() : path(to));
        finish();
    }

    // The workspace is declared last and so destroyed first, while the folder, the answers and the
    // editor pointer it was given still exist.
    QTemporaryDir folder;
    NoQuestions nobody;
    MemoryEditor *editor = nullptr;
    Workspace workspace{nobody};
};

void names()
{
    Folder open;
    ItemNaming &naming = open.workspace.naming();
    const NoteList &list = open.workspace.list();
    const UndoManager &undo = open.workspace.undoManager();
    const QString first = open.newFolder();
    // The folder has to be on disk and selected before a name was entered.
    report(u"新規フォルダは即作成されサイドバーのインライン名前入力に入る"_s, open.exists(first) && list.place() == SidebarItem::folder(naming.folder()), first);
    same(u"同名の「新規フォルダ」があるときは自動で連番を付ける"_s, open.newFolder(), u"新規フォルダ 2"_s);
    open.name(u"新規フォルダ 2"_s, u"企画メモ"_s);
    report(u"インライン入力の確定でフォルダ名が変わる"_s,
           open.exists(u"企画メモ"_s) && !open.exists(u"新規フォルダ 2"_s) && naming.folder().isEmpty()
               && list.place() == SidebarItem::folder(open.path(u"企画メモ"_s)), naming.folder());
    // The argument makes the folder first, then name gives it its name. That naming counts as part
    // of making the folder and leaves nothing to undo.
    open.name(open.newFolder(), u"作りたて"_s);
    report(u"作ったばかりのフォルダに付けた名前は、取り消しの対象にしない"_s, open.exists(u"作りたて"_s) && !undo.canUndo(), {});
    // Two renames in a row, but one undo goes back to 一度目 and then nothing is left: the step from
    // 作りたて is no longer kept.
    open.name(u"作りたて"_s, u"一度目"_s);
    open.name(u"一度目"_s, u"二度目"_s);
    open.workspace.undoManager().undo();
    open.finish();
    report(u"フォルダ名の変更を取り消すと、1つ前の名前に戻る"_s, open.exists(u"一度目"_s) && !open.exists(u"二度目"_s), {});
    same(u"取り消せるのは直前の1回だけ"_s, undo.canUndo(), false);
    open.workspace.undoManager().redo();
    open.finish();
    report(u"やり直すと、変えた名前に戻る"_s, open.exists(u"二度目"_s) && !open.exists(u"一度目"_s), {});
}

void laterChangesForgetAMove()
{
    Folder open;
    const QString note = u"取り消しの確認.md"_s;
    const QString moved = u"二度目/"_s + note;
    const UndoManager &undo = open.workspace.undoManager();
    ScratchFiles::write(open.path(note), "# 取り消しの確認\n\n本文\n");
    open.name(open.newFolder(), u"二度目"_s);
    open.move(note, u"二度目"_s);
    // Remembers that the move could be undone at first. Without this, the check below would also
    // pass if moves were never undoable.
    const bool couldUndo = undo.canUndo() && open.exists(moved);
    open.name(open.newFolder(), {});
    report(u"メモを移したあとに新規フォルダを作ると、移動は ⌘Z で戻らない"_s, couldUndo && !undo.canUndo() && open.exists(moved), {});
    // Moves the note back to the top, which gives undo a new move for the pin to forget.
    open.move(moved, {});
    open.workspace.togglePin(open.path(note));
    same(u"メモを移したあとにピン留めすると、移動は ⌘Z で戻らない"_s, undo.canUndo(), false);
    // Takes the pin off again before the next move, so that renaming the note is what ends the
    // undo.
    open.workspace.togglePin(open.path(note));
    open.move(note, u"二度目"_s);
    open.workspace.naming().finishNote(open.path(moved), u"別の名前"_s, u"取り消しの確認"_s);
    open.finish();
    report(u"メモを移したあとにメモの名前を変えると、移動は ⌘Z で戻らない"_s, !undo.canUndo() && open.exists(u"二度目/別の名前.md"_s), {});
}

void attachmentInAConflict()
{
    Folder open;
    const QString note = open.path(u"競合メモ.md"_s);
    ScratchFiles::write(open.path(u"_Attachments/old.png"_s), "\x89PNG");
    ScratchFiles::write(note, "# 競合メモ\n![図](_Attachments/old.png)\n何時に");
    open.workspace.openNotes().open(note);
    DocumentSession *const session = open.workspace.openNotes().active();
    // The editor now ends in 何時に5, while the next line writes 何時に15 to the disk. The two texts
    // differ at the end, which tells them apart later.
    open.editor->typeAtEnd(u"5"_s);
    ScratchFiles::write(note, "# 競合メモ\n![図](_Attachments/old.png)\n何時に15");
    // The new name is given without an extension and the links are expected to say renamed.png.
    // The link has to change in both texts, without either taking over the other's ending.
    open.workspace.files().rename(open.path(u"_Attachments/old.png"_s), u"renamed"_s);
    open.finish();
    const QString mine = session->text();
    const QString disk = ScratchFiles::read(note);
    report(u"競合中に添付ファイル名を変えても手元とディスク双方の本文を残しリンクも追従する"_s,
           session->conflict() == DocumentSession::Conflict::ChangedElsewhere && mine.endsWith(u"何時に5") && mine.contains(u"renamed.png")
               && disk.endsWith(u"何時に15") && disk.contains(u"renamed.png"),
           mine + u" / "_s + disk);
    // Taking the disk's text must end the conflict and still bring the renamed link, since the
    // file on disk was updated too.
    session->resolveConflictUsingDisk();
    session->finishWork();
    report(u"競合中の添付名変更後も相手側の本文と新しい添付リンクを選べる"_s,
           !session->conflict() && session->text().endsWith(u"何時に15") && session->text().contains(u"renamed.png"), session->text());
}

} // namespace

void Sections::namedFolders()
{
    names();
    laterChangesForgetAMove();
    attachmentInAConflict();
}
