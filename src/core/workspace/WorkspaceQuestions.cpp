#include "core/workspace/WorkspaceQuestions.h"

#include "base/InterfaceText.h"

#include <QFileInfo>

#include <cerrno>

using namespace Qt::StringLiterals;

void WorkspaceQuestions::tell(const QString &message, const FileError &error)
{
    const QString reason = error.code == ENOENT ? interfaceText(u"メモやフォルダが動かされたか、名前が変わっています。") : error.text();
    const QString name = QFileInfo(error.file).fileName();
    ask({.message = interfaceText(message),
         .detail = name.isEmpty() ? reason : u"「%1」\n%2"_s.arg(name, reason),
         .buttons = {interfaceText(u"OK")}});
}
