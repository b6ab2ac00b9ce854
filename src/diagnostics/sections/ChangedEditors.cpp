/*
 * Opens a note from a temporary folder in a session and flips `AppSettings::usesNextEditor` while
 * text is being typed. After a flip it checks which manner is in use and that the text came along;
 * after a save it reads the file back. The steps build on each other, so each expected text
 * contains what was typed before it. The first check expects the next editor, so the setting has
 * to be on when this starts.
 */
#include "base/AppSettings.h"
#include "core/session/DocumentSession.h"
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"
#include "ui/editor-classic/ClassicManner.h"
#include "ui/note-editor/EditorController.h"
#include "ui/note-editor/EditorTextView.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using SelfTest::same;

/// People change the editor while they write: the note goes on in the other one, and is saved from there.
void Sections::changedEditors()
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(u"メモ.md"_s);
    ScratchFiles::write(path, "# メモ\n本文");
    // The session takes over the controller, so the factory keeps this plain pointer for the
    // checks. It is set only once `open` has called the factory.
    EditorController *editor = nullptr;
    const auto session = DocumentSession::open(path, true, [&editor](const NoteEditorSetup &setup) {
        // A function is handed over, not a manner, so the setting can be asked again after a flip.
        // The written return type keeps it a reference; a deduced one would be a copy.
        auto made = std::make_unique<EditorController>(setup, []() -> const EditorManner & {
            return AppSettings::usesNextEditor.value() ? EditorManner::next() : classicManner();
        });
        editor = made.get();
        return made;
    });
    if (!session)
        throw SelfTest::Missing(session.error().text());
    // Taken once and used across the flips, so these checks rely on the same view object staying
    // while its manner changes.
    auto &view = static_cast<EditorTextView &>(*editor->textSurface());
    const auto shown = [&view] { return (view.context().manner == classicManner() ? u"今: "_s : u"新: "_s) + view.text(); };
    const auto save = [&session] {
        (*session)->saveNow();
        (*session)->finishWork();
    };

    same(u"切り替えを入れて開くと、新しいエディタで開く"_s, shown(), u"新: # メモ\n本文"_s);
    view.setSelectedRange({view.text().size(), 0});
    view.type(u"あと"_s);
    AppSettings::usesNextEditor.setForLaunch(false);
    same(u"切り替えを戻すと、その場で今のエディタに載せ替わり、同じ本文が入る"_s, shown(), u"今: # メモ\n本文あと"_s);
    view.type(u"で"_s);
    save();
    same(u"今のエディタで書いた分も保存する"_s, ScratchFiles::read(path), u"# メモ\n本文あとで"_s);
    AppSettings::usesNextEditor.setForLaunch(true);
    same(u"もう一度切り替えると、新しいエディタに載せ替わり、同じ本文が入る"_s, shown(), u"新: # メモ\n本文あとで"_s);
    // The full stop is typed in one editor and saved after the flip to the other, so text not yet
    // saved has to survive the change.
    view.type(u"。"_s);
    AppSettings::usesNextEditor.setForLaunch(false);
    save();
    // Puts the setting back to the value the first check started from.
    AppSettings::usesNextEditor.setForLaunch(true);
    same(u"戻したあとの保存も、同じ本文"_s, ScratchFiles::read(path), u"# メモ\n本文あとで。"_s);
}
