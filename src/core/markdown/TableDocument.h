#pragma once

#include "base/TextRange.h"
#include "core/markdown/EditResult.h"
#include "core/markdown/MarkdownTable.h"

#include <QHash>

/// The text of a note whose tables are shown as grids: each table is a block of lines, one for a cell.
///
/// A cell's line begins with a mark. The first one begins with a mark of its own and the columns' alignments. Such a text
/// lives in an editor only; it turns back into the very Markdown that it was made from.
namespace TableDocument {

inline constexpr char16_t tableMark = u'\uE001'; ///< opens a block
inline constexpr char16_t cellMark = u'\uE000';  ///< opens a cell

/// The Markdown that equal tables had, in the note's order.
using Originals = QHash<MarkdownTable, QStringList>;
struct Display {
    QString text;
    Originals originals;
};
Display display(const QString &markdown);
/// A table that is still as it was comes back as it was written, every other one anew.
QString markdown(const QString &display, const Originals &originals);
QString displayText(const MarkdownTable &table);

/// A table that stands in a text as Markdown.
struct TypedTable {
    TextRange range;
    qsizetype contentEnd = 0; ///< without the last line's terminator
    MarkdownTable table;
};
QList<TypedTable> typedTables(QStringView text);

/// The block of a table.
struct Group {
    TextRange range;
    QList<TextRange> cells; ///< their texts, in reading order
    QList<MarkdownTable::Align> aligns;

    qsizetype rowCount() const { return (cells.size() + aligns.size() - 1) / aligns.size(); }
    std::optional<MarkdownTable::Cell> cellAt(qsizetype location) const;
    /// The text of a cell; nothing for one that the block doesn't have.
    std::optional<TextRange> textOf(MarkdownTable::Cell cell) const;
    MarkdownTable table(QStringView text) const;
};
std::optional<Group> groupStartingAt(qsizetype location, QStringView text);
std::optional<Group> groupContaining(qsizetype location, QStringView text);
QList<Group> groups(QStringView text);
/// The length of the marks that begin the line at `lineStart`.
qsizetype prefixLength(qsizetype lineStart, QStringView text);

/// What to do in place of an edit that would damage the blocks, in this order; nothing when the edit is sound.
std::optional<QList<TextReplacement>> safeEdits(TextRange range, const QString &replacement, QStringView text);

MarkdownTable::Insertion insertion(qsizetype position, QStringView text);

} // namespace TableDocument
