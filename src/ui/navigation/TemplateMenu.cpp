/*
 * Builds a menu with one action for each template of the library; picking one makes a note from
 * it. `fill` adds a way to show the templates, or offers only to make a first one when there are
 * none.
 */
#include "ui/navigation/TemplateMenu.h"

#include "base/InterfaceText.h"
#include "core/notes/FollowedItems.h"
#include "core/workspace/Workspace.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

/// A template's title may hold a placeholder, "{{date}}".
QString menuTitle(QString title)
{
    // "{{date}} A & B" becomes "date A && B": Qt would take a single "&" as the mark of a shortcut
    // letter.
    return title.remove(u"{{"_s).remove(u"}}"_s).replace(u'&', u"&&"_s);
}

} // namespace

void TemplateMenu::addTemplates(QMenu &menu, Workspace &workspace, const QString &folder)
{
    for (const NoteSummary &note : workspace.library().templates()) {
        menu.addAction(menuTitle(note->title), &workspace, [&workspace, note, folder, chosen = FollowedItems({folder})] {
            // The list must go to the folder before the note is made.
            if (!folder.isEmpty())
                workspace.list().setPlace(SidebarItem::folder(chosen.now().first()));
            workspace.newNote(note);
        });
    }
}

void TemplateMenu::fill(QMenu &menu, Workspace &workspace)
{
    if (workspace.library().templates().isEmpty()) {
        menu.addAction(interfaceText(u"新規テンプレート"), &workspace, &Workspace::newTemplate);
        return;
    }
    addTemplates(menu, workspace);
    menu.addSeparator();
    menu.addAction(interfaceText(u"テンプレートを表示"), &workspace, &Workspace::showTemplates);
}
