#include "ui/writing/table/CellLinks.h"

#include "base/InterfaceText.h"
#include "ui/writing/LinkFollowing.h"

#include <QMenu>

std::function<void()> CellLinks::clickAction(const Click &click)
{
    const auto link = click.count == 1 && click.modifiers == Qt::ControlModifier ? m_cell.linkUnder(click.point) : std::nullopt;
    return link ? [this, link = *link] { LinkFollowing::follow(m_note, link); } : std::function<void()>();
}

void CellLinks::addTo(QMenu &menu, QPointF point)
{
    const auto link = LinkFollowing::linkBeside(m_cell, point);
    if (!link)
        return;
    QAction *const first = menu.actions().value(0);
    auto *open = new QAction(interfaceText(u"リンクを開く"), &menu);
    QObject::connect(open, &QAction::triggered, &menu, [this, link = *link] { LinkFollowing::follow(m_note, link); });
    menu.insertAction(first, open);
    menu.insertSeparator(first);
}
