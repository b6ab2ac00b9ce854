#include "ui/navigation/FileItems.h"

#include "base/InterfaceText.h"
#include "ui/commands/FileClipboard.h"
#include "ui/commands/FileManager.h"

#include <QMenu>

void FileItems::add(QMenu &menu, const QString &file)
{
    menu.addAction(interfaceText(u"Finderで表示"), &menu, [file] { FileManager::show({file}); });
    menu.addAction(interfaceText(u"パス名をコピー"), &menu, [file] { FileClipboard::copyPaths({file}); });
}
