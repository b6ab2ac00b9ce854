#include "ui/writing/table/TableText.h"

#include "ui/text/TextSurface.h"

namespace {

/// The sources of a row's cells, in the note.
QList<TextRange> sources(EditorHost &host, TextRange table, qsizetype row)
{
    const DocumentStructure &structure = host.structure();
    const StructureLine &line = structure.lines[structure.lineIndex(table.location) + row + (row > 0)]; // past the rule
    QList<TextRange> cells = MarkdownTable::cellRanges(host.surface().store().view(line.contentRange()));
    for (TextRange &cell : cells)
        cell = cell.shifted(line.start);
    return cells;
}

/// The part of a range that lies in a cell, as people read it there.
TextRange inCell(EditorHost &host, TextRange source, TextRange range)
{
    const TextRange part = range.intersection(source);
    const auto written = [&](qsizetype offset) {
        return CellLook::written(host.surface().store().view(TextRange::between(source.location, offset)).toString()).size();
    };
    return TextRange::between(written(part.location), written(part.end()));
}

} // namespace

std::optional<TableText::Place> TableText::placeOf(EditorHost &host, TextRange table, TextRange range)
{
    const qsizetype line = host.structure().lineIndex(range.location) - host.structure().lineIndex(table.location);
    if (!table.contains(range) || line == 1)
        return {};
    const qsizetype row = line - (line > 0);
    const QList<TextRange> cells = sources(host, table, row);
    for (qsizetype column = 0; column < cells.size(); ++column) {
        if (cells[column].contains(range))
            return Place{{row, column}, inCell(host, cells[column], range)};
    }
    return {};
}

TableGrid::Highlights TableText::highlights(EditorHost &host, TextRange table)
{
    QList<TextHighlight> all = host.surface().flow().highlights();
    all.removeIf([table](const TextHighlight &highlight) { return !highlight.range.intersects(table); });
    if (all.isEmpty())
        return {};
    return [&host, table, all](MarkdownTable::Cell cell) {
        const TextRange source = sources(host, table, cell.row).value(cell.column);
        QList<TextHighlight> marks;
        for (const TextHighlight &highlight : all) {
            if (highlight.range.intersects(source))
                marks.append({inCell(host, source, highlight.range), highlight.background, highlight.text});
        }
        return marks;
    };
}
