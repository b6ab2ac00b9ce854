/*
 * Compares two lists by the greedy search for the shortest edit: with each further step, every
 * diagonal gets as far as equal rows carry it. The state after each step is kept, and wayBack
 * walks through these from the end to collect the changes.
 */
#include "base/RowChanges.h"

#include <algorithm>
#include <vector>

namespace {

/// How far each diagonal (old row minus new row) of the comparison gets with a number of steps.
class Reach {
public:
    // One diagonal more on either side than the limit, so that looking at both neighbours stays
    // inside.
    explicit Reach(int limit) : m_middle(limit + 1), m_rows(size_t(2 * limit + 3), 0) {}
    int &operator[](int diagonal) { return m_rows[size_t(m_middle + diagonal)]; }
    int operator[](int diagonal) const { return m_rows[size_t(m_middle + diagonal)]; }

    /// Whether the last of `steps` steps to the diagonal inserts a row; else it removes one.
    bool comesByInsertion(int diagonal, int steps) const
    {
        return diagonal == -steps || (diagonal != steps && (*this)[diagonal - 1] < (*this)[diagonal + 1]);
    }

private:
    int m_middle;
    std::vector<int> m_rows;
};

RowChanges wayBack(const std::vector<Reach> &reached, int diagonal)
{
    RowChanges changes;
    for (int steps = int(reached.size()) - 1; steps > 0; --steps) {
        const Reach &before = reached[size_t(steps - 1)];
        if (before.comesByInsertion(diagonal, steps)) {
            ++diagonal;
            // An insertion keeps the old row, so the new row is that minus the diagonal. Going
            // backwards, prepending leaves both lists ascending.
            changes.inserted.prepend(before[diagonal] - diagonal);
        } else {
            --diagonal;
            changes.removed.prepend(before[diagonal]);
        }
    }
    return changes;
}

} // namespace

std::optional<RowChanges> RowChanges::between(const QList<qint64> &old, const QList<qint64> &now, int limit)
{
    const int oldCount = int(old.size()), newCount = int(now.size());
    // One step changes the length by one, so a larger difference can't be bridged.
    if (std::abs(oldCount - newCount) > limit)
        return {};
    std::vector<Reach> reached;
    Reach reach(limit);
    for (int steps = 0; steps <= limit; ++steps) {
        const Reach before = reach;
        for (int diagonal = -steps; diagonal <= steps; diagonal += 2) {
            int row = steps == 0 ? 0
                : before.comesByInsertion(diagonal, steps) ? before[diagonal + 1] : before[diagonal - 1] + 1;
            // From {1, 2, 3} to {1, 3}, step 0 stops at old row 1; removing that leads to diagonal
            // 1, where the 3s match and both lists end.
            while (row < oldCount && row - diagonal < newCount && old[row] == now[row - diagonal])
                ++row;
            reach[diagonal] = row;
            if (row >= oldCount && row - diagonal >= newCount) {
                reached.push_back(reach);
                return wayBack(reached, diagonal);
            }
        }
        reached.push_back(reach);
    }
    return {};
}

int RowChanges::oldRow(int row) const
{
    if (inserted.contains(row))
        return -1;
    row -= int(std::count_if(inserted.begin(), inserted.end(), [row](int other) { return other < row; }));
    // Needs ascending order: each removed row at or before the position reached so far shifts it
    // by one.
    for (const int gone : removed)
        row += gone <= row;
    return row;
}
