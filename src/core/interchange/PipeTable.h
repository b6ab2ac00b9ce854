#pragma once

#include "core/interchange/MarkdownFlow.h"

/// A table in the making.
class PipeTable {
public:
    void addRow();
    /// In the first free place of the last row. The places that a cell covers besides its own stay empty.
    void addCell(const MarkdownFlow &cell, int columns = 1, int rows = 1);

    qsizetype width() const;
    /// Whether cells hold headings, tables or code, or each row has text in one cell only, as between others that keep it in its
    /// place: the table gives a page its looks and is none to be read.
    bool arrangesPage() const;
    /// A row to a line. With `cleanHeader` the first row loses the bold type that it has as a header anyway.
    void writeTo(MarkdownFlow &flow, bool cleanHeader) const;
    /// The contents one below the other, for a table that only arranges a page.
    void writeContentsTo(MarkdownFlow &flow) const;

private:
    QList<QList<MarkdownFlow>> m_rows;
    QList<int> m_coveredRows; ///< for each column, how many more rows the cell above covers
};
