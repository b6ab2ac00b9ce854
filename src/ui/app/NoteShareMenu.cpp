#include "ui/app/NoteShareMenu.h"

#include "base/FileWriter.h"
#include "base/InterfaceText.h"
#include "core/session/DocumentSession.h"
#include "ui/app/WindowQuestions.h"
#include "ui/commands/Commands.h"
#include "ui/desktop/MailProgram.h"
#include "ui/theme/SymbolIcon.h"

#include <QApplication>
#include <QDir>
#include <QFileInfo>
#include <QMenu>
#include <QStandardPaths>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

/// The text on the screen under the note's name. The note's own file may still hold another one, while its saving waits for a
/// decision. The copy lasts until the user logs out: who gets it may read it long after this.
FileResult<QString> copyOf(const DocumentSession &note)
{
    QTemporaryDir folder(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + u"/vantu-XXXXXX"_s);
    folder.setAutoRemove(false);
    const auto copy = FileWriter::create(folder.filePath(QFileInfo(note.file()).fileName()), note.text().toUtf8(), NameTaken::Fail, {}, FileWriter::Durable::Later);
    if (!copy)
        return copy.error();
    return copy->file;
}

void tellOfFailure(const QString &why)
{
    WindowQuestions(QApplication::activeWindow()).ask({.message = interfaceText(u"送れませんでした"), .detail = why, .buttons = {interfaceText(u"OK")}});
}

void send(DocumentSession &note)
{
    note.saveNow();
    const auto copy = copyOf(note);
    if (!copy)
        return tellOfFailure(copy.error().text());
    MailProgram::compose(*copy, [folder = QFileInfo(*copy).path()] {
        QDir(folder).removeRecursively();
        tellOfFailure(interfaceText(u"メールのアプリがないか、応答しませんでした。"));
    });
}

} // namespace

void fillNoteShareMenu(QMenu &menu, DocumentSession &note)
{
    menu.addAction(SymbolIcon::icon(u"paperplane"_s), interfaceText(u"送る"), &note, [&note] { send(note); })->setEnabled(MailProgram::canBeAsked());
    menu.addSeparator();
    addExports(menu);
}

void addExports(QMenu &menu)
{
    Commands::addAction(&menu, Command::exportHTML);
    Commands::addAction(&menu, Command::exportPDF);
    menu.addSeparator();
    Commands::addAction(&menu, Command::print);
}
