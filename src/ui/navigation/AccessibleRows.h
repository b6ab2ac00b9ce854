#pragma once

#include <QAbstractItemView>
#include <QAccessibleWidget>
#include <QHash>
#include <QPersistentModelIndex>

/// What a screen reader sees of a list that may be long: rows, each made when it is asked for.
///
/// Qt calls a list by a role whose items readers count one by one whenever the keyboard comes in: with ten thousand notes they
/// were silent for seconds, and every key waited for them.
class AccessibleRows : public QAccessibleWidget {
public:
    /// Once a process: from then on these lists are seen so.
    static void install();
    /// Tells which row has the keyboard. `QListView` does so by the numbers of its own layout, which lists that know themselves
    /// where their rows are don't have: call what `QAbstractItemView` does, and then this.
    static void announce(QWidget &list, const QModelIndex &row);
    /// The same for a list that is just getting the keyboard. Qt names the list itself when that is over; the row has the last word.
    static void announceFocused(QAbstractItemView &list);

    explicit AccessibleRows(QAbstractItemView *list) : QAccessibleWidget(list, QAccessible::Tree) {}

    int childCount() const override;
    QAccessibleInterface *child(int row) const override;
    QAccessibleInterface *childAt(int x, int y) const override;
    int indexOfChild(const QAccessibleInterface *child) const override;

protected:
    ~AccessibleRows() override;

private:
    const QAbstractItemView &list() const { return *static_cast<const QAbstractItemView *>(widget()); }

    mutable QHash<QPersistentModelIndex, QAccessible::Id> m_rows;
};
