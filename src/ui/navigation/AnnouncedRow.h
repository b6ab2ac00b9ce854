#pragma once

#include <QAccessible>
#include <QModelIndex>
#include <QWidget>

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
