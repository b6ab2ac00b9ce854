#include "ui/navigation/FileItems.h"

#include "base/InterfaceText.h"
#include "ui/commands/FileManager.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMenu>

void FileItems::add(QMenu &menu, const QString &file)
{
    menu.addAction(interfaceText(u"Finderで表示"), &menu, [file] { FileManager::show({file}); });
    menu.addAction(interfaceText(u"パス名をコピー"), &menu, [file] { copyPaths({file}); });
}

void FileItems::copyPaths(const QStringList &files) { QGuiApplication::clipboard()->setText(files.join(u'\n')); }
