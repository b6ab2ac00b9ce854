#pragma once

#include <QList>

#include <optional>

/// The few steps that turn one list of rows into another. A row that moves is removed and inserted.
struct RowChanges {
    QList<int> removed;  ///< rows of the old list, upwards
    QList<int> inserted; ///< rows of the new list, upwards

    /// As few steps as possible; nothing when that takes more than `limit`.
    static std::optional<RowChanges> between(const QList<qint64> &old, const QList<qint64> &now, int limit);

    /// Where a row of the new list was in the old one; -1 when it wasn't.
    int oldRow(int row) const;

    friend bool operator==(const RowChanges &, const RowChanges &) = default;
};
