/*
 * Rebuilds a menu from the present state of the list and the settings, with choices that write
 * straight back to them. Sort key, direction and thumbnail size are groups in which one choice
 * excludes the others; the remaining ones are switches. A list of files ends after the thumbnail
 * sizes, a list of notes goes on with its own switches.
 */
#include "ui/navigation/ListOptionsMenu.h"

#include "base/AppSettings.h"
#include "base/InterfaceText.h"
#include "core/workspace/NoteList.h"
#include "ui/navigation/NoteThumbnails.h"

#include <QActionGroup>
#include <QMenu>

#include <functional>

namespace {

QAction *addChoice(QMenu &menu, const QString &title, bool isChosen, std::function<void(bool)> choose)
{
    QAction *action = menu.addAction(title);
    action->setCheckable(true);
    action->setChecked(isChosen);
    // `triggered` comes from the user's choice and not from `setChecked`, so filling the menu
    // changes no setting.
    QObject::connect(action, &QAction::triggered, &menu, std::move(choose));
    return action;
}

QActionGroup *addGroup(QMenu &menu, const QString &title)
{
    // A disabled action serves as the heading of the group.
    menu.addAction(title)->setEnabled(false);
    return new QActionGroup(&menu);
}

} // namespace

void fillListOptionsMenu(QMenu &menu, NoteList &list)
{
    menu.clear();
    // The marks below all come from this one copy; they are right again when the menu is filled
    // anew.
    const ViewOptions order = list.order();
    QActionGroup *keys = addGroup(menu, interfaceText(u"並べ替え"));
    for (const SortKey key : SortKeys::all)
        keys->addAction(addChoice(menu, SortKeys::label(key), key == order.key, [&list, key](bool) { list.setSortKey(key); }));
    menu.addSeparator();
    QActionGroup *directions = addGroup(menu, interfaceText(u"順序"));
    directions->addAction(addChoice(menu, interfaceText(u"昇順"), order.ascending, [&list](bool) { list.setSortAscending(true); }));
    directions->addAction(addChoice(menu, interfaceText(u"降順"), !order.ascending, [&list](bool) { list.setSortAscending(false); }));
    menu.addSeparator();
    if (list.isAboutFiles()) {
        QActionGroup *sizes = addGroup(menu, interfaceText(u"サムネイルの大きさ"));
        for (const Choice<TileSize> &size : choices<TileSize>) {
            const auto choose = [&size](bool) { AppSettings::thumbnailSize.set(size.value); };
            sizes->addAction(addChoice(menu, interfaceText(size.label), size.value == AppSettings::thumbnailSize.value(), choose));
        }
        return;
    }
    addChoice(menu, interfaceText(u"サブフォルダのメモを表示"), list.includesSubfolders(), [&list](bool on) { list.setIncludesSubfolders(on); });
    // Sorted by title, the switch is disabled but keeps its mark, so the setting is still there
    // when another key is chosen.
    addChoice(menu, interfaceText(u"日付で分ける"), list.groupsByDate(), [&list](bool on) { list.setGroupsByDate(on); })
        ->setEnabled(order.key != SortKey::Title);
    addChoice(menu, interfaceText(u"添付ファイルを表示"), NoteThumbnails::areShown(), NoteThumbnails::setShown);
}
