#pragma once

#include <QAbstractItemView>
#include <QAccessible>
#include <QModelIndex>

/// Tells screen readers which row of a list has the keyboard. `QListView` does so by the numbers of its own layout, which lists
/// that know themselves where their rows are don't have: call what `QAbstractItemView` does, and then this.
inline void announceRow(QWidget &list, const QModelIndex &row)
{
    if (!QAccessible::isActive() || !row.isValid() || !list.hasFocus())
        return;
    QAccessibleEvent focused(&list, QAccessible::Focus);
    focused.setChild(row.row());
    QAccessible::updateAccessibility(&focused);
}

/// The same for a list that is just getting the keyboard. Qt names the list itself when that is over; the row has the last word.
inline void announceFocusedRow(QAbstractItemView &list)
{
    QMetaObject::invokeMethod(&list, [&list] { announceRow(list, list.currentIndex()); }, Qt::QueuedConnection);
}
