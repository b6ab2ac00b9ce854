#include "core/workspace/WorkspaceQuestions.h"

#include "base/FileNames.h"
#include "base/InterfaceText.h"

#include <cerrno>

using namespace Qt::StringLiterals;

void WorkspaceQuestions::tell(const QString &message, const FileError &error)
{
    const QString reason = error.code == ENOENT ? interfaceText(u"メモやフォルダが動かされたか、名前が変わっています。") : error.text();
    const bool isAboutRights = error.code == EACCES || error.code == EPERM; // somebody has to give them, and must know for what
    ask({.message = interfaceText(message), .detail = isAboutRights ? FileNames::display(error.file) + u'\n' + reason : reason, .buttons = {interfaceText(u"OK")}});
}
