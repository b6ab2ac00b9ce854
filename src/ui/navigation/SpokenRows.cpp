#include "ui/navigation/SpokenRows.h"

#include <QAccessible>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QTreeView>

using namespace Qt::StringLiterals;

void announceOpen(const QTreeView &tree, const QModelIndex &row)
{
    if (!QAccessible::isActive())
        return;
    const QAccessibleInterface *const all = QAccessible::queryAccessibleInterface(const_cast<QTreeView *>(&tree));
    const QPoint place = tree.viewport()->mapToGlobal(tree.visualRect(row).center());
    QAccessibleInterface *const accessible = all ? all->childAt(place.x(), place.y()) : nullptr;
    if (!accessible)
        return;
    // Qt has an event for this, but doesn't pass it on to the bus of the screen readers, which it calls so.
    const QString path = u"/org/a11y/atspi/accessible/%1"_s.arg(QAccessible::uniqueId(accessible));
    QDBusMessage change = QDBusMessage::createSignal(path, u"org.a11y.atspi.Event.Object"_s, u"StateChanged"_s);
    change << u"expanded"_s << int(tree.isExpanded(row)) << 0 << QVariant::fromValue(QDBusVariant(0)) << QVariantMap();
    QDBusConnection(u"a11y"_s).send(change);
}
