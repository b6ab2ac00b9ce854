/*
 * Fills the context menu of the clicked notes, with entries that depend on where they lie. Notes
 * that are all in the trash or all in the archive get a restoring menu; any others go to one of
 * two builders, for a single note or for several. Titles and choices are settled while the menu is
 * filled, whereas most actions hold the notes as FollowedItems and ask for their paths with now()
 * only when they are triggered.
 */
#include "ui/navigation/NoteMenu.h"

#include "base/InterfaceText.h"
#include "core/notes/FollowedItems.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/Workspace.h"
#include "ui/commands/FileClipboard.h"
#include "ui/navigation/FileItems.h"
#include "ui/navigation/MoveMenu.h"

#include <QMenu>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

void addRestoring(QMenu &menu, Workspace &workspace, const QStringList &notes)
{
    // Qt takes a single & in the text of an action as the mark of a shortcut letter, so a folder
    // "R&D" has to be passed as "R&&D" to be shown as it is.
    const QString title = workspace.files().restoreTitle(notes).replace(u'&', u"&&"_s); // it names a folder
    menu.addAction(title, &workspace, [&workspace, notes = FollowedItems(notes)] { workspace.files().restore(notes.now()); });
}

// Every menu ends in the same trashNotes call, also for notes that lie in the trash already; just
// the title differs.
void addDeleting(QMenu &menu, Workspace &workspace, const QStringList &notes, const QString &title)
{
    menu.addAction(title, &workspace, [&workspace, notes = FollowedItems(notes)] { workspace.files().trashNotes(notes.now()); });
}

void fillForOne(QMenu &menu, Workspace &workspace, const QString &note)
{
    const FollowedItems chosen({note});
    const auto &place = workspace.list().place();
    // The place that the list shows decides, not the path of the note. Without a place it counts
    // as outside the templates.
    const bool isInTemplates = place && place->kind == SidebarItem::Kind::Templates;
    if (const NoteSummary *summary = workspace.library().note(note); summary && isInTemplates) {
        // The action takes a copy of the summary, so it doesn't depend on the library's pointer
        // once the menu is filled.
        menu.addAction(interfaceText(u"このテンプレートで新規メモ"), &workspace, [&workspace, from = *summary] { workspace.newNote(from); });
        menu.addSeparator();
    }
    menu.addAction(interfaceText(workspace.isPinned(note) ? u"ピンを外す" : u"ピン留め"), &workspace, [&workspace, chosen] { workspace.togglePin(chosen.now().first()); });
    menu.addSeparator();
    menu.addAction(interfaceText(u"メモの名前を変更"), &workspace, [&workspace, chosen] { workspace.naming().editNote(chosen.now().first()); });
    if (!isInTemplates) {
        addMoveMenu(menu, workspace, {note});
        menu.addAction(interfaceText(u"テンプレートにする"), &workspace, [&workspace, chosen] { workspace.saveAsTemplate(chosen.now().first()); });
    }
    FileItems::add(menu, note);
    menu.addSeparator();
    menu.addAction(interfaceText(u"メモをアーカイブ"), &workspace, [&workspace, chosen] { workspace.files().archive(chosen.now()); });
    addDeleting(menu, workspace, {note}, interfaceText(u"メモを削除"));
}

void fillForSeveral(QMenu &menu, Workspace &workspace, const QStringList &notes)
{
    const FollowedItems chosen(notes);
    const QString count = QString::number(notes.size());
    // One note without a pin is enough for the entry to pin: with two of three pinned, it offers
    // to pin 3. The answer is captured, so that the action does what its title said.
    const bool arePinned = std::ranges::all_of(notes, [&workspace](const QString &note) { return workspace.isPinned(note); });
    menu.addAction(count + interfaceText(arePinned ? u" 件のピンを外す" : u" 件をピン留め"), &workspace,
                   [&workspace, chosen, arePinned] { workspace.setPinned(chosen.now(), !arePinned); });
    menu.addAction(count + interfaceText(u" 件のパス名をコピー"), &workspace, [chosen] { FileClipboard::copyPaths(chosen.now()); });
    addMoveMenu(menu, workspace, notes);
    menu.addSeparator();
    menu.addAction(count + interfaceText(u" 件をアーカイブ"), &workspace, [&workspace, chosen] { workspace.files().archive(chosen.now()); });
    addDeleting(menu, workspace, notes, count + interfaceText(u" 件を削除"));
}

} // namespace

void fillNoteMenu(QMenu &menu, Workspace &workspace, const QStringList &notes)
{
    const auto allLieIn = [&](QLatin1StringView folder) {
        // Both tests need every note to match: one note in the trash and one in the archive lead
        // to the menu for several. An empty list would pass the first test, so callers must give
        // at least one note.
        return std::ranges::all_of(notes, [&](const QString &note) { return SystemFolders::contains(folder, NotePaths::relative(note, workspace.root())); });
    };
    const bool isOne = notes.size() == 1;
    const QString count = QString::number(notes.size());
    if (allLieIn(SystemFolders::trash)) {
        addRestoring(menu, workspace, notes);
        menu.addSeparator();
        addDeleting(menu, workspace, notes, isOne ? interfaceText(u"完全に削除…") : count + interfaceText(u" 件を完全に削除…"));
    } else if (allLieIn(SystemFolders::archive)) {
        addRestoring(menu, workspace, notes);
        if (isOne)
            FileItems::add(menu, notes.first());
        menu.addSeparator();
        addDeleting(menu, workspace, notes, isOne ? interfaceText(u"メモを削除") : count + interfaceText(u" 件を削除"));
    } else if (isOne) {
        fillForOne(menu, workspace, notes.first());
    } else {
        fillForSeveral(menu, workspace, notes);
    }
}
