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
    qsizetype mostInRow = 0;
    for (const QList<MarkdownFlow> &row : m_rows) {
        if (std::ranges::any_of(row, &MarkdownFlow::hasBlocks))
            return true;
        mostInRow = std::max<qsizetype>(mostInRow, std::ranges::count_if(row, [](const MarkdownFlow &cell) { return !cell.onOneLine().isEmpty(); }));
    }
    return mostInRow == 1; // an empty table waits for somebody to fill it in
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
        const QString plain = texts.join(u' ');
        texts.resize(width);
        flow.addMarkup(row(texts), plain);
        if (std::exchange(isHeader, false))
            flow.addMarkup(row(QStringList(width, u"---"_s)));
    }
}

void PipeTable::writeContentsTo(MarkdownFlow &flow) const
{
    for (const QList<MarkdownFlow> &cells : m_rows) {
        for (const MarkdownFlow &cell : cells) {
            if (cell.lines().size() > 1)
                flow.separate();
            flow.add(cell);
            if (cell.lines().size() > 1)
                flow.separate();
        }
    }
}
