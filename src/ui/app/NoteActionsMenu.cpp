/*
 * Fills a menu with actions for one note, and lets the folder that the note lies in decide which
 * of them are offered.
 */
#include "ui/app/NoteActionsMenu.h"

#include "base/InterfaceText.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "ui/commands/Commands.h"
#include "ui/navigation/FileItems.h"

#include <QMenu>

using namespace Qt::StringLiterals;

void fillNoteActionsMenu(QMenu &menu, Workspace &workspace, DocumentSession &note)
{
    // The note may get another name while the menu is open: the items ask for it when they are chosen.
    const auto add = [&](const QString &title, std::function<void()> act) { menu.addAction(title, &note, std::move(act)); };
    const QString place = NotePaths::relative(note.file(), workspace.root());
    const bool hasLeft = SystemFolders::contains(SystemFolders::archive, place) || SystemFolders::contains(SystemFolders::trash, place);

    // These functions run later and hold references. The note is their context, so they are
    // dropped when it is destroyed; the workspace must outlive the menu.
    add(interfaceText(workspace.isPinned(note.file()) ? u"ピンを外す" : u"ピン留め"), [&] { workspace.togglePin(note.file()); });
    // A note in the archive or the trash can be restored, any other can be archived. A single & in
    // the title would mark a shortcut key, so it is doubled.
    if (hasLeft)
        add(workspace.files().restoreTitle({note.file()}).replace(u'&', u"&&"_s), [&] { workspace.files().restore({note.file()}); });
    else
        add(interfaceText(u"メモをアーカイブ"), [] { Commands::send(Command::archive); });
    add(interfaceText(u"このメモ内を検索…"), [&] { note.editor().find(FindAction::Show); });
    if (!SystemFolders::hide(place))
        add(interfaceText(u"テンプレートにする"), [&] { workspace.saveAsTemplate(note.file()); });
    menu.addSeparator();
    FileItems::add(menu, note.file());
    menu.addSeparator();
    add(interfaceText(u"メモを削除"), [] { Commands::send(Command::moveToTrash); });
}
