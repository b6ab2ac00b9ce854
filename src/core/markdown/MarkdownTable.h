#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QStringList>

#include <optional>

/// A pipe table: its cells as written in Markdown, and how its columns are aligned.
///
/// There is always a header row and a column, and every row has a cell for each column.
struct MarkdownTable {
    enum class Align : quint8 { None, Left, Center, Right };
    struct Cell {
        qsizetype row = 0; ///< 0 is the header
        qsizetype column = 0;
        friend bool operator==(Cell, Cell) = default;
    };

    QList<QStringList> rows;
    QList<Align> aligns;

    /// Nothing for a text that is no table.
    static std::optional<MarkdownTable> parse(QStringView text);
    /// The cells of one line, trimmed; a pipe behind a backslash belongs to its cell.
    static QStringList cells(QStringView line);
    /// Where they stand in it.
    static QList<TextRange> cellRanges(QStringView line);
    /// Whether a cell reads like the rule below a header: hyphens, with a colon at either end or none. A row of such cells would
    /// be one.
    static bool isRule(QStringView cell);
    /// Whether it does so below a row within a table, too, which would end there.
    static bool isLongRule(QStringView cell) { return isRule(cell) && cell.count(u'-') >= 3; }
    static MarkdownTable empty(qsizetype rows, qsizetype columns);

    /// The lines of the table with its columns made even, without a line break at the end.
    QString markdown() const;

    /// A row of empty cells; never above the header.
    void insertRow(qsizetype index);
    void removeRow(qsizetype index);
    void insertColumn(qsizetype index);
    void removeColumn(qsizetype index);
    /// The next cell in reading order; behind the last one, a row is added.
    Cell cellAfter(Cell cell);
    /// The cell in the next row; below the last one, a row is added.
    Cell cellBelow(Cell cell);

    friend bool operator==(const MarkdownTable &, const MarkdownTable &) = default;

    /// How many columns a text takes where wide characters take two.
    static qsizetype displayWidth(QStringView text);

    /// What makes a new table in a note.
    struct Insertion {
        qsizetype location = 0;
        QString text;
        qsizetype tableStart = 0; ///< after the insertion
    };
    static Insertion insertion(qsizetype position, QStringView note);
};
