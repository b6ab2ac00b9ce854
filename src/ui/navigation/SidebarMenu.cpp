/*
 * Fills the context menu for one sidebar row, choosing the actions by the kind of row and, for
 * folders, by whether they are put away. Actions made here for a path hold a FollowedItems and ask
 * it for now() when they are triggered, not while the menu is built. The work itself is left to
 * the workspace, which is also the context of these connections.
 */
#include "ui/navigation/SidebarMenu.h"

#include "base/AskDrive.h"
#include "base/InterfaceText.h"
#include "core/notes/AttachmentStore.h"
#include "core/notes/FollowedItems.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/Workspace.h"
#include "ui/navigation/FileItems.h"
#include "ui/navigation/MoveMenu.h"
#include "ui/navigation/SidebarBranch.h"
#include "ui/navigation/TemplateMenu.h"
#include "ui/navigation/TrashBar.h"

#include <QFileInfo>
#include <QMenu>

#include <memory>

using namespace Qt::StringLiterals;

namespace {

/// The note is made in that place, and the list shows it there.
void addNewNote(QMenu &menu, Workspace &workspace, const SidebarItem &place)
{
    // The kind is fixed when the menu is built, the value is looked up on triggering. The place
    // has to be set before newNote(), which is given none of its own.
    menu.addAction(interfaceText(u"新規メモ"), &workspace, [&workspace, place, value = FollowedItems({place.value})] {
        workspace.list().setPlace(SidebarItem{place.kind, value.now().first()});
        workspace.newNote();
    });
}

void addNewFolder(QMenu &menu, Workspace &workspace, const QString &parent)
{
    menu.addAction(interfaceText(u"新規フォルダ"), &workspace, [&workspace, chosen = FollowedItems({parent})] { workspace.naming().newFolder(chosen.now().first()); });
}

void addDeleting(QMenu &menu, Workspace &workspace, const QString &folder)
{
    menu.addAction(interfaceText(u"フォルダを削除"), &workspace, [&workspace, chosen = FollowedItems({folder})] { workspace.files().trashFolder(chosen.now().first()); });
}

void fillFolderMenu(QMenu &menu, Workspace &workspace, const QString &folder)
{
    const FollowedItems chosen({folder});
    addNewNote(menu, workspace, SidebarItem::folder(folder));
    // Without templates the submenu would be empty, so it is left out.
    if (!workspace.library().templates().isEmpty())
        TemplateMenu::addTemplates(*menu.addMenu(interfaceText(u"テンプレートから新規メモ")), workspace, folder);
    addNewFolder(menu, workspace, folder);
    menu.addSeparator();
    menu.addAction(interfaceText(u"フォルダの名前を変更…"), &workspace, [&workspace, chosen] { workspace.naming().editFolder(chosen.now().first()); });
    addMoveMenu(menu, workspace, {folder});
    FileItems::add(menu, folder);
    menu.addSeparator();
    menu.addAction(interfaceText(u"フォルダをアーカイブ"), &workspace, [&workspace, chosen] { workspace.files().archive(chosen.now()); });
    addDeleting(menu, workspace, folder);
}

/// For a folder in the archive or the trash.
void fillPutAwayMenu(QMenu &menu, Workspace &workspace, const QString &folder)
{
    menu.addAction(workspace.files().restoreTitle({folder}), &workspace, [&workspace, chosen = FollowedItems({folder})] { workspace.files().restore(chosen.now()); });
    FileItems::add(menu, folder);
    menu.addSeparator();
    // Deleting goes through trashFolder() here too, with the same action as for a folder in use.
    addDeleting(menu, workspace, folder);
}

/// For a folder that is made when something comes into it first. No menu waits for a silent drive to say whether it is there.
void addFolderItems(QMenu &menu, const QString &folder)
{
    // The flag starts as true, so a drive that has not answered yet leaves the items in the menu,
    // and an answer of false in time keeps them out. The callback shares the flag because the
    // answer may come after this function has returned, when a plain local variable would be gone.
    const auto isThere = std::make_shared<bool>(true);
    askDrive([folder] { return QFileInfo::exists(folder); }, &menu, [isThere](bool exists) { *isThere = exists; }).isThere();
    if (*isThere)
        FileItems::add(menu, folder);
}

} // namespace

void fillSidebarMenu(QMenu &menu, Workspace &workspace, const SidebarRow &row)
{
    // Has to come before the test for headers, as this row is one too. The header of the tags gets
    // nothing.
    if (row.kind == SidebarRow::Kind::FoldersHeader)
        return addNewFolder(menu, workspace, workspace.root());
    if (row.isHeader())
        return;
    using Kind = SidebarItem::Kind;
    switch (row.place.kind) {
    case Kind::Folder:
        // A folder that is put away has the same kind as one in use, so its path decides between
        // the two menus.
        if (SystemFolders::isPutAway(row.place.value, workspace.root()))
            return fillPutAwayMenu(menu, workspace, row.place.value);
        return fillFolderMenu(menu, workspace, row.place.value);
    case Kind::AllNotes:
        addNewNote(menu, workspace, row.place);
        return FileItems::add(menu, workspace.root());
    case Kind::Unfiled:
    case Kind::Tasks:
        return addNewNote(menu, workspace, row.place);
    case Kind::Files:
        return addFolderItems(menu, AttachmentStore::of(workspace.root()).folder());
    case Kind::Archive:
        return addFolderItems(menu, SystemFolders::path(workspace.root(), SystemFolders::archive));
    case Kind::Trash:
        // Stays in the menu, greyed out, when the trash cannot be emptied.
        menu.addAction(interfaceText(u"ゴミ箱を空にする…"), &workspace, [&workspace] { workspace.files().emptyTrash(); })
            ->setEnabled(canEmptyTrash(workspace));
        return;
    case Kind::Pinned:
    case Kind::Templates:
    case Kind::Tag:
        return;
    }
}
