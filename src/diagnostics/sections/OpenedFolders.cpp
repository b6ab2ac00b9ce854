/*
 * Checks which note comes back at startup, and that a note that cannot be saved blocks a change of
 * folder. Both work on real files in a temporary folder, with an in-memory editor in place of the
 * visible one.
 */
#include "base/AppSettings.h"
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
using SelfTest::same;

namespace {

void lastNote()
{
    const QTemporaryDir folder;
    const auto opened = [&folder](const QString &note) {
        ScratchFiles::write(folder.filePath(note), "# 題\n");
        // Settings come before restore(), which has just these to tell it what to reopen. The
        // folder stays the same while the note varies.
        AppSettings::workspaceFolder.set(folder.filePath(u"メモ置き場"_s));
        AppSettings::lastNote.set(folder.filePath(note));
        NoQuestions nobody;
        MemoryEditor *editor = nullptr;
        Workspace workspace(nobody);
        workspace.openNotes().editorFactory = MemoryEditor::factory(editor);
        workspace.restore();
        return workspace.openNotes().active() != nullptr;
    };
    same(u"起動のとき、置き場の中のメモは開き直す"_s, opened(u"メモ置き場/仕事/中のメモ.md"_s), true);
    // The second path begins with the same characters as the folder's own path, so comparing plain
    // prefixes would wrongly take it for a note inside.
    same(u"起動のとき、置き場の外のメモは開き直さない"_s, opened(u"別の置き場/外のメモ.md"_s) || opened(u"メモ置き場の隣.md"_s), false);
}

void unsavedText()
{
    const QTemporaryDir folder;
    const QString notes = folder.filePath(u"A"_s), other = folder.filePath(u"B"_s);
    ScratchFiles::write(notes + u"/メモ.md"_s, "# メモ\n最初の文");
    QDir().mkpath(other);
    NoQuestions nobody;
    MemoryEditor *editor = nullptr;
    Workspace workspace(nobody);
    workspace.openNotes().editorFactory = MemoryEditor::factory(editor);
    workspace.openFolder(notes, true);
    workspace.openNotes().open(notes + u"/メモ.md"_s);
    // The editor pointer starts as null, so typing has to wait until the note is open.
    editor->typeAtEnd(u"\n大切な追記"_s);
    // Neither the note nor a copy can be written.
    const ScratchFiles::NoRescue nowhereElse;
    // An ordinary file takes the place of the folder, so the path to the note no longer leads
    // anywhere and saving must fail. This has to come after the typing, when there is text to
    // lose.
    QDir().rename(notes, notes + u"2"_s);
    ScratchFiles::write(notes, {});
    const bool switched = workspace.openFolder(other);
    const DocumentSession *session = workspace.openNotes().active();
    report(u"保存失敗＋退避失敗時はフォルダ切り替えを止めて未保存の本文を残す"_s,
           !switched && workspace.root() == notes && session && session->text().contains(u"大切な追記"_s) && !workspace.openNotes().withUnsavedProblem().isEmpty(),
           u"switched=%1 root=%2 text=%3"_s.arg(switched).arg(workspace.root(), session ? session->text() : QString()));
}

} // namespace

void Sections::openedFolders()
{
    lastNote();
    unsavedText();
}
