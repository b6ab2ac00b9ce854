/*
 * Adds two menu actions that hold the file as `FollowedItems` and ask for its present path when
 * they are triggered, not when the menu is filled.
 */
#include "ui/navigation/FileItems.h"

#include "base/InterfaceText.h"
#include "core/notes/FollowedItems.h"
#include "ui/commands/FileClipboard.h"
#include "ui/desktop/FileManager.h"

#include <QMenu>

void FileItems::add(QMenu &menu, const QString &file)
{
    const FollowedItems items({file});
    menu.addAction(interfaceText(u"Finderで表示"), &menu, [items] { FileManager::show(items.now()); });
    menu.addAction(interfaceText(u"パス名をコピー"), &menu, [items] { FileClipboard::copyPaths(items.now()); });
}
