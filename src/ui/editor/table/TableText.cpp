/*
 * Maps between table cells and places in the note's text, reading the lines afresh from the
 * document structure and the store on each call, so results hold only until the text changes.
 */
#include "ui/editor/table/TableText.h"

#include "ui/editor/table/CellLook.h"
#include "ui/text/TextSurface.h"

QList<TextRange> TableText::row(EditorHost &host, TextRange table, qsizetype row)
{
    const DocumentStructure &structure = host.structure();
    const StructureLine &line = structure.lines[structure.lineIndex(table.location) + row + (row > 0)]; // past the rule
    QList<TextRange> cells = MarkdownTable::cellRanges(host.surface().store().view(line.contentRange()));
    for (TextRange &cell : cells)
        cell = cell.shifted(line.start);
    return cells;
}

std::optional<TableText::Place> TableText::cellWith(EditorHost &host, TextRange table, TextRange range)
{
    const DocumentStructure &structure = host.structure();
    const qsizetype line = structure.lineIndex(range.location) - structure.lineIndex(table.location);
    if (line < 0 || line == 1)
        return {};
    const qsizetype row = line - (line > 0);
    const QList<TextRange> cells = TableText::row(host, table, row);
    for (qsizetype column = 0; column < cells.size(); ++column) {
        if (cells[column].contains(range))
            return Place{{row, column}, cells[column]};
    }
    return {};
}

TextRange TableText::inCell(EditorHost &host, TextRange source, TextRange range)
{
    // Whatever reaches beyond the cell is cut off first.
    const TextRange part = range.intersection(source);
    const auto written = [&](qsizetype offset) {
        return CellLook::written(host.surface().store().view(TextRange::between(source.location, offset)).toString()).size();
    };
    return TextRange::between(written(part.location), written(part.end()));
}
