/*
 * Finds where a cell has gone by comparing the table's rows before and after a change. If at most
 * one cell differs in a table of the same shape, the place stays; otherwise the column is looked
 * up by its header and the row by its contents. Both tables need a header row. What can't be found
 * keeps its old index, which may lie beyond a smaller table.
 */
#include "ui/writing/table/FollowedCell.h"

#include <cstdlib>

namespace {

/// One cell was written in: nothing has moved.
bool isOneWritten(const QList<QStringList> &before, const QList<QStringList> &now)
{
    if (before.size() != now.size() || before.first().size() != now.first().size())
        return false;
    int written = 0;
    for (qsizetype row = 0; row < now.size(); ++row) {
        for (qsizetype column = 0; column < now[row].size(); ++column)
            written += before[row][column] != now[row][column];
    }
    return written <= 1;
}

/// The place of a column of one header in another; -1 where several have its name, or none.
qsizetype columnIn(const QStringList &now, const QStringList &before, qsizetype column)
{
    const QString &name = before[column];
    return now.value(column) == name ? column : now.count(name) == 1 && before.count(name) == 1 ? now.indexOf(name) : -1;
}

} // namespace

MarkdownTable::Cell followedCell(MarkdownTable::Cell cell, const QList<QStringList> &before, const QList<QStringList> &now)
{
    if (isOneWritten(before, now))
        return cell;
    const auto saysTheSame = [&](qsizetype row) {
        for (qsizetype column = 0; column < before.first().size(); ++column) {
            const qsizetype there = columnIn(now.first(), before.first(), column);
            // Columns without a counterpart don't count, so a row still matches after a column was
            // added or removed.
            if (there >= 0 && now[row][there] != before[cell.row][column])
                return false;
        }
        return true;
    };
    // With the cell in row 3 and five rows grown to six, row 4 is expected.
    const qsizetype expected = cell.row + now.size() - before.size(); // where all that came or went did so above
    MarkdownTable::Cell followed{cell.row, cell.column};
    const auto distance = [expected](qsizetype row) { return std::abs(row - expected); };
    bool isFound = cell.row == 0 || (cell.row < now.size() && saysTheSame(cell.row));
    for (qsizetype row = 1; !isFound && row < now.size(); ++row) {
        // followed.row equals cell.row until a first match, as that row was ruled out above. Of
        // two equally near rows the upper one stays.
        if (saysTheSame(row) && (followed.row == cell.row || distance(row) < distance(followed.row)))
            followed.row = row;
    }
    if (const qsizetype column = columnIn(now.first(), before.first(), cell.column); column >= 0)
        followed.column = column;
    return followed;
}
