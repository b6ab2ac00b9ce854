#pragma once

#include <QAbstractItemModel>
#include <QItemSelection>

#include <algorithm>

/// Rows of a list as Qt's selections hold them: in stretches, in any order.
namespace RowSelection {

/// From top to bottom.
inline QList<int> rows(const QItemSelection &selection)
{
    QList<int> rows;
    for (const QItemSelectionRange &range : selection) {
        for (int row = range.top(); row <= range.bottom(); ++row)
            rows.append(row);
    }
    std::sort(rows.begin(), rows.end());
    return rows;
}

/// As few stretches as possible: each one costs at every painting.
inline QItemSelection of(const QAbstractItemModel &model, QList<int> rows)
{
    std::sort(rows.begin(), rows.end());
    QItemSelection selection;
    for (const int row : std::as_const(rows)) {
        if (!selection.isEmpty() && selection.last().bottom() == row - 1)
            selection.last() = QItemSelectionRange(selection.last().topLeft(), model.index(row, 0));
        else
            selection.append(QItemSelectionRange(model.index(row, 0)));
    }
    return selection;
}

} // namespace RowSelection
