#include "core/workspace/WorkspaceQuestions.h"

#include "base/InterfaceText.h"

#include <cerrno>

using namespace Qt::StringLiterals;

void WorkspaceQuestions::tell(const QString &message, const FileError &error)
{
    const QString reason = error.code == ENOENT ? interfaceText(u"メモやフォルダが動かされたか、名前が変わっています。") : error.text();
    ask({.message = interfaceText(message), .detail = reason, .buttons = {interfaceText(u"OK")}});
}
