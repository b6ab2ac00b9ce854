/*
 * Collects cells row by row into a grid and writes it as a Markdown table or as plain contents in
 * sequence. `addRow` and `addCell` keep track of cells that reach over several columns or rows by
 * filling the covered places with empty cells, so a cell's index is its column. A caller can ask
 * `arrangesPage` once the rows are complete and choose between `writeTo` and `writeContentsTo`;
 * none of these three changes the table.
 */
#include "core/interchange/PipeTable.h"

#include "core/interchange/WholeLineBold.h"
#include "core/markdown/TableCellText.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString row(const QStringList &cells) { return u"| "_s + cells.join(u" | "_s) + u" |"_s; }

} // namespace

void PipeTable::addRow()
{
    // What the last row had no cells for is covered one row less, too.
    for (qsizetype column = m_rows.isEmpty() ? 0 : m_rows.last().size(); column < m_coveredRows.size(); ++column)
        m_coveredRows[column] = std::max(0, m_coveredRows[column] - 1);
    m_rows.append(QList<MarkdownFlow>());
}

void PipeTable::addCell(const MarkdownFlow &cell, int columns, int rows)
{
    if (m_rows.isEmpty())
        addRow();
    QList<MarkdownFlow> &row = m_rows.last();
    // Places under a cell from a row above are filled first, and each uses up one of its rows.
    // After a cell of 2 columns and 3 rows, the next row begins with two empty cells, and its
    // first own cell lands in the third column.
    while (row.size() < m_coveredRows.size() && m_coveredRows[row.size()] > 0) {
        --m_coveredRows[row.size()];
        row.append(MarkdownFlow());
    }
    m_coveredRows.resize(std::max(m_coveredRows.size(), row.size() + columns));
    for (int column = 0; column < columns; ++column) {
        m_coveredRows[row.size()] = rows - 1;
        row.append(column == 0 ? cell : MarkdownFlow());
    }
}

qsizetype PipeTable::width() const
{
    return m_rows.isEmpty() ? 0 : std::ranges::max(m_rows, {}, &QList<MarkdownFlow>::size).size();
}

bool PipeTable::arrangesPage() const
{
    bool isForm = true; // short names in the first column, and room beside them to be filled in
    bool hasFullRow = false;
    for (const QList<MarkdownFlow> &row : m_rows) {
        qsizetype texts = 0;
        for (const MarkdownFlow &cell : row) {
            if (cell.hasBlocks())
                return true;
            if (cell.onOneLine().isEmpty())
                continue;
            ++texts;
            // Compares addresses, not contents: the text has to be in the first cell itself.
            isForm &= &cell == &row.first() && cell.lines().size() == 1;
        }
        hasFullRow |= texts > 1;
    }
    // A table without any text still counts as a form here, so the answer for it is no.
    return !hasFullRow && !isForm;
}

void PipeTable::writeTo(MarkdownFlow &flow, bool cleanHeader) const
{
    const qsizetype width = this->width();
    bool isHeader = true;
    for (const QList<MarkdownFlow> &cells : m_rows) {
        if (cells.isEmpty())
            continue;
        QStringList texts;
        for (const MarkdownFlow &cell : cells) {
            const QString text = cell.onOneLine();
            texts.append(TableCellText::escape(isHeader && cleanHeader ? withoutWholeLineBold(text) : text));
        }
        // Taken before the row is filled up, so that the plain text has no blanks for missing
        // cells.
        const QString plain = texts.join(u' ');
        texts.resize(width);
        flow.addMarkup(row(texts), plain);
        // The line of dashes follows the first row that has cells, and no other.
        if (std::exchange(isHeader, false))
            flow.addMarkup(row(QStringList(width, u"---"_s)));
    }
}

void PipeTable::writeContentsTo(MarkdownFlow &flow) const
{
    for (const QList<MarkdownFlow> &cells : m_rows) {
        for (const MarkdownFlow &cell : cells) {
            // Contents of several lines are set apart on both sides, so that they don't run into
            // their neighbours.
            if (cell.lines().size() > 1)
                flow.separate();
            flow.add(cell);
            if (cell.lines().size() > 1)
                flow.separate();
        }
    }
}
