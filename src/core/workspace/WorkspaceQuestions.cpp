/*
 * Words a failure notice and a warning about unsaved notes, and puts both through the ask() that
 * waits, so the caller goes on only once there is an answer; NoQuestions gives it at once.
 */
#include "core/workspace/WorkspaceQuestions.h"

#include "base/FolderBounds.h"
#include "base/InterfaceText.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"

#include <QFileInfo>

#include <cerrno>

using namespace Qt::StringLiterals;

void WorkspaceQuestions::tell(const QString &message, const FileError &error)
{
    const QString reason = error.code == ENOENT ? interfaceText(u"メモやフォルダが動かされたか、名前が変わっています。") : error.text();
    const QString item = error.code == FileError::LeadsOutside ? FolderBounds::linkIn(error.file) : error.file;
    const QString name = QFileInfo(item).fileName();
    // An error without a file name shows the bare reason, without empty brackets.
    ask({.message = interfaceText(message),
         .detail = name.isEmpty() ? reason : u"「%1」\n%2"_s.arg(name, reason),
         .buttons = {interfaceText(u"OK")}});
}

bool WorkspaceQuestions::mayLose(const QStringList &files, const QString &consequence, const QStringList &buttons)
{
    QStringList names;
    for (const QString &file : files)
        names.append(u"「"_s + NotePaths::baseName(file) + u"」"_s);
    // One reason stands for all the files: the last matching session's, or nothing when none of
    // them is open.
    QString reason;
    for (const DocumentSession *session : DocumentSession::all()) {
        if (files.contains(session->file()))
            reason = session->whyUnsafe().text();
    }
    // Buttons count from 0, so only the second one agrees to the loss; closing the question
    // answers 0 and refuses.
    return ask({.message = interfaceText(u"保存できていないメモがあります"),
                .detail = names.join(u"、"_s) + interfaceText(u" を保存できませんでした。") + reason + interfaceText(consequence),
                .buttons = buttons,
                .destructive = 1,
                .onDismissal = 0})
        == 1;
}
