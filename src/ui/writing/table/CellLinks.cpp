/*
 * Tells which clicks in a cell are for a link, and follows it for the note, not for the cell.
 */
#include "ui/writing/table/CellLinks.h"

#include "base/InterfaceText.h"
#include "ui/text/TextSurface.h"
#include "ui/writing/LinkFollowing.h"

#include <QMenu>

bool CellLinks::opensLinks(const Click &click, const EditorHost &note)
{
    // The modifiers must match exactly: Ctrl together with Shift is not for links.
    return click.count == 1 && (click.modifiers == Qt::ControlModifier || (note.cellsAreText() && click.modifiers == Qt::NoModifier));
}

std::function<void()> CellLinks::clickAction(const Click &click)
{
    const auto link = opensLinks(click, m_note) ? m_cell.linkUnder(click.point) : std::nullopt;
    // A plain click into the link that holds the caret is left to the text, so that the link can
    // be edited; Ctrl still follows it.
    const bool isWrittenIn = link && click.modifiers == Qt::NoModifier && link->range.contains(m_cell.surface().selectedRange());
    return link && !isWrittenIn ? [this, link = *link] { LinkFollowing::follow(m_note, link); } : std::function<void()>();
}

void CellLinks::addTo(QMenu &menu, QPointF point)
{
    const auto link = LinkFollowing::linkBeside(m_cell, point);
    if (!link)
        return;
    // Null for an empty menu, where Qt then appends the new items.
    QAction *const first = menu.actions().value(0);
    auto *open = new QAction(interfaceText(u"リンクを開く"), &menu);
    QObject::connect(open, &QAction::triggered, &menu, [this, link = *link] { LinkFollowing::follow(m_note, link); });
    menu.insertAction(first, open);
    menu.insertSeparator(first);
}
