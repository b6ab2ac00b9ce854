/*
 * Checks where a new note is put and what it is called. OpenFolder gives each check a workspace in
 * a temporary folder, with editors that live in memory and can be typed into. One check writes a
 * note without a title and leaves it, the other makes notes from a template while different places
 * are selected in the sidebar.
 */
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/MemoryEditor.h"
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <QDir>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using SelfTest::report;

namespace {

/// A workspace in a folder of its own, whose editors need no window.
struct OpenFolder {
    OpenFolder()
    {
        workspace.openNotes().editorFactory = MemoryEditor::factory(editor);
        workspace.openFolder(folder.path());
    }
    void write(const QString &name, const QString &text) const { ScratchFiles::write(folder.filePath(name), text.toUtf8()); }
    QString read(const QString &name) const { return ScratchFiles::read(folder.filePath(name)); }
    /// The folder of the open note, below the workspace.
    QString place() const
    {
        // A note directly in the workspace gives a single dot, and no open note gives a word that
        // cannot be mistaken for a path.
        const DocumentSession *const session = workspace.openNotes().active();
        return session ? QDir(folder.path()).relativeFilePath(QFileInfo(session->file()).path()) : u"(なし)"_s;
    }

    QTemporaryDir folder;
    NoQuestions nobody;
    MemoryEditor *editor = nullptr;
    // Mutable because place is const and still has to ask the workspace for its open notes. Being
    // last, it is destroyed before the members it was given.
    mutable Workspace workspace{nobody};
};

void untitledNote()
{
    OpenFolder open;
    open.write(u"別のメモ.md"_s, u"# 別のメモ\n本文"_s);
    open.workspace.newNote();
    // The pointer is filled when the workspace makes an editor. If none was made, the check below
    // fails with a message and nothing is dereferenced.
    if (open.editor)
        open.editor->typeAtEnd(u"\n牛乳を買う"_s);
    open.workspace.openNotes().open(open.folder.filePath(u"別のメモ.md"_s));
    // Writes open notes to disk, so that the file list and the text read next show the final
    // state.
    open.workspace.openNotes().saveOrPreserveAll();
    // Sorted by name, because the list is compared in order. A leftover file under an untitled
    // name would make it longer and fail the check.
    const QStringList files = QDir(open.folder.path()).entryList({u"*.md"_s}, QDir::Files, QDir::Name);
    const QString text = open.read(u"牛乳を買う.md"_s);
    report(u"新規メモに本文だけ書いて別のメモへ移ると、最初の文が題とファイル名になる"_s,
           files == QStringList{u"別のメモ.md"_s, u"牛乳を買う.md"_s} && text.startsWith(u"# 牛乳を買う"),
           files.join(u' ') + u" 中身 "_s + text);
}

void templates()
{
    using Kind = SidebarItem::Kind;
    const QString text = u"# 議事録 {{日付}}\n\n- 議題\n"_s;
    OpenFolder open;
    Workspace &workspace = open.workspace;
    // Set by the signal, which is how the workspace asks for the list to be shown when just the
    // editor is visible.
    bool isListAskedFor = false;
    QObject::connect(&workspace, &Workspace::listRequested, &workspace, [&isListAskedFor] { isListAskedFor = true; });
    workspace.newTemplate();
    report(u"新規テンプレートは _Templates 内に作られ、エディタのみ表示からは一覧も開く"_s,
           workspace.list().place() == SidebarItem{Kind::Templates} && open.place() == u"_Templates" && isListAskedFor,
           u"parent="_s + open.place());

    const QString file = open.folder.filePath(u"_Templates/議事録テンプレ.md"_s);
    open.write(u"_Templates/議事録テンプレ.md"_s, text);
    QDir(open.folder.path()).mkpath(u"プロジェクト"_s);
    // The summary is made by hand from the same text and path, so the check need not wait until
    // the workspace has found the template.
    const NoteSummary note = NoteSummary::make(file, text, {}, {}, open.folder.path());
    // The selected folder decides where the note goes, although the template itself lies in
    // _Templates.
    workspace.list().setPlace(SidebarItem::folder(open.folder.filePath(u"プロジェクト"_s)));
    workspace.newNote(note);
    report(u"フォルダを選んでテンプレートから作ると、そのフォルダ内に作られる"_s,
           open.place() == u"プロジェクト" && open.editor->displayedText().contains(u"- 議題"), open.place());
    // A note made from the template list must not land among the templates. It goes to the top
    // folder, and the sidebar moves to Unfiled, where it can be seen.
    workspace.list().setPlace(SidebarItem{Kind::Templates});
    workspace.newNote(note);
    report(u"テンプレート一覧から作るとルート直下に作られ未分類へ切り替わる"_s,
           open.place() == u"." && workspace.list().place() == SidebarItem{Kind::Unfiled}, open.place());
}

} // namespace

void Sections::newNotes()
{
    untitledNote();
    templates();
}
