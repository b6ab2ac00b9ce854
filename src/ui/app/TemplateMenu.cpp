/*
 * Offers an item for each template that makes a new note from it, then one that shows them all;
 * without templates, just one that creates the first.
 */
#include "ui/app/TemplateMenu.h"

#include "base/InterfaceText.h"
#include "core/workspace/Workspace.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

/// A template's title may hold a placeholder, "{{date}}".
QString menuTitle(QString title)
{
    // Only the braces go, the word within stays: "{{date}} A&B" becomes "date A&&B". Qt would take
    // a single & as the mark of a shortcut letter.
    return title.remove(u"{{"_s).remove(u"}}"_s).replace(u'&', u"&&"_s);
}

} // namespace

void TemplateMenu::fill(QMenu &menu, Workspace &workspace)
{
    const QList<NoteSummary> templates = workspace.library().templates();
    if (templates.isEmpty()) {
        menu.addAction(interfaceText(u"新規テンプレート"), &workspace, &Workspace::newTemplate);
        return;
    }
    for (const NoteSummary &note : templates)
        menu.addAction(menuTitle(note->title), &workspace, [&workspace, note] { workspace.newNote(note); });
    menu.addSeparator();
    menu.addAction(interfaceText(u"テンプレートを表示"), &workspace, &Workspace::showTemplates);
}
