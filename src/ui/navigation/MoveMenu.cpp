/*
 * Builds a submenu of the root and the whole folder tree, where each action carries the path of
 * its target. The items are followed while the menu is open and moved from where they lie when a
 * target is chosen.
 */
#include "ui/navigation/MoveMenu.h"

#include "base/InterfaceText.h"
#include "core/notes/FollowedItems.h"
#include "core/workspace/SidebarDrop.h"
#include "core/workspace/Workspace.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

void addTarget(QMenu &menu, const Workspace &workspace, const QStringList &items, const QString &target, const QString &title)
{
    QAction *const action = menu.addAction(title);
    action->setData(target);
    // Disabled instead of left out, so that the children of a folder still stand below it.
    action->setEnabled(SidebarDrop::canMove(items, target, workspace.root()));
}

void addTargets(QMenu &menu, const Workspace &workspace, const QStringList &items, const QList<FileNode> &targets, int depth = 0)
{
    for (const FileNode &target : targets) {
        // One wide space for each level shows the depth. `&` is doubled because a menu takes a
        // single one as the mark of a shortcut: "R&D" is written "R&&D".
        addTarget(menu, workspace, items, target.path, QString(depth, u'\u3000') + QString(target.name).replace(u'&', u"&&"_s));
        addTargets(menu, workspace, items, target.children, depth + 1);
    }
}

} // namespace

void addMoveMenu(QMenu &menu, Workspace &workspace, const QStringList &items)
{
    QMenu *targets = menu.addMenu(items.size() == 1 ? interfaceText(u"移動") : QString::number(items.size()) + interfaceText(u" 件を移動"));
    // One connection serves all targets, at every depth, since the tree is flattened into this one
    // menu.
    QObject::connect(targets, &QMenu::triggered, &workspace, [&workspace, chosen = FollowedItems(items)](const QAction *target) {
        workspace.files().move(chosen.now(), target->data().toString());
    });
    addTarget(*targets, workspace, items, workspace.root(), interfaceText(u"いちばん上"));
    targets->addSeparator();
    addTargets(*targets, workspace, items, workspace.library().folders());
}
