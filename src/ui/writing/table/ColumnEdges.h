#pragma once

#include <QList>

/// Where the columns of a table begin and end, from the widths of their texts on one line. Each has 24 pixels beside its text.
/// There is one edge more than columns; the first is 0.
namespace ColumnEdges {

/// Narrow columns keep their width, and the wide ones divide the rest by theirs. Many columns may still end beyond the room.
QList<qreal> fitted(const QList<qreal> &texts, qreal room);
/// The same, but no column gets narrower than `least`, the width of its longest word, and all together they fill the room. Where the words
/// don't fit, the longest break, but into no parts narrower than `part`. Where that doesn't help, all stay whole, and end beyond the room.
QList<qreal> filling(const QList<qreal> &texts, QList<qreal> least, qreal part, qreal room);

} // namespace ColumnEdges
