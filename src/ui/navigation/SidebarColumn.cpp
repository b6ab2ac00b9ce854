/*
 * Lays out the sidebar as a line with one button above the view of places, and paints the
 * background behind both. The button goes to the workspace's naming, the keyboard focus to the
 * view.
 */
#include "ui/navigation/SidebarColumn.h"

#include "core/workspace/Workspace.h"
#include "ui/navigation/SidebarView.h"
#include "ui/theme/HeaderButton.h"

#include <QPainter>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

SidebarColumn::SidebarColumn(Workspace &workspace, QWidget *parent) : QWidget(parent)
{
    QToolButton *newFolder = headerButton(u"folder.badge.plus"_s, CommandTable::title(Command::newFolder), CommandTable::help(Command::newFolder));
    newFolder->setIconSize({18, 18});
    newFolder->setFixedSize(28, 28);
    connect(newFolder, &QToolButton::clicked, this, [&workspace] { workspace.naming().newFolder(); });

    auto *buttons = new QHBoxLayout;
    buttons->setContentsMargins(8, 12, 8, 0); // on one line with the title of the list
    buttons->addStretch();
    buttons->addWidget(newFolder);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addLayout(buttons);
    // Made without a parent: adding it to the layout gives it to this column, which then deletes
    // it.
    auto *places = new SidebarView(workspace);
    layout->addWidget(places, 1);
    setFocusProxy(places);
}

void SidebarColumn::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), Palette::sidebarBackground());
}
